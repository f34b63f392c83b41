// The neighbour side of router A between its link to B and a core that stands still: what the core is handed stays in
// its queues. A test plays B with packets and the core with trans messages. Every LSP runs from 9.9.9.9 to 8.8.8.8, and
// B is both its previous and its next hop.
#pragma once
#include <cstdio>
#include <utility>

#include "basic/model/rsvp_bas_data_nbr.h"
#include "core/distributed/rsvp_cor_di_trans.h"
#include "core/intake/rsvp_cor_cache.h"
#include "core/intake/rsvp_cor_proc.h"
#include "core/lsp/rsvp_cor_act.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_packet.h"
#include "include/rsvp_type_session.h"
#include "tests/platform/talker.h"
#include "tests/support/hex.h"
#include "tests/support/sockets.h"

using namespace std::chrono_literals;

class NeighbourSide : public SocketTest
{
  protected:
    static constexpr uint32_t kNbr = 0x0A000002;
    static constexpr uint32_t kSender = 0x09090909;
    static constexpr uint32_t kDest = 0x08080808;

    struct Msg {
        uint16_t tunnel = 1;
        uint16_t lspId = 1;
        bool isTree = false;
        uint32_t sender = kSender;
        uint32_t hop = kNbr;
        uint32_t refreshMs = 30000;
        uint8_t timeCType = 1; // of TIME_VALUES
        uint32_t mtu = 1500;
        uint32_t style = RSVP_STYLE_SE;
        uint8_t ipTtl = 254;
        uint8_t sendTtl = 254;
        uint32_t ifIndex = kIfIndex;
        std::string leading; // objects in front of SESSION
        std::string more;    // and at the end
    };

    NeighbourSide()
    {
        Enable(ifEntry);
        ifEntry->MainIpAddr = kOwnAddr;
        local->config.P2mpTeState = 1;
        ab.OnPacket([this](const PacketEvent &event) {
            sent.emplace_back(event.bytes.begin(), event.bytes.end());
            return kDrop;
        });
        Register();
    }
    void Enable(RSVP_IFENTRY_S *entry) const
    {
        entry->ownerPid = local->RsvpPid;
        entry->rsvpEnable = entry->teLinkEnable = entry->IfState = entry->p2mpState = 1;
    }

    // Objects, as hexadecimal text

    static std::string Hex(uint32_t value, int digits = 8)
    {
        char text[16];
        snprintf(text, sizeof(text), "%0*x", digits, value);
        return text;
    }
    static std::string Session(const Msg &m)
    {
        return (m.isTree ? "0010010d" : "00100107") + Hex(kDest) + Hex(m.tunnel) + Hex(kSender);
    }
    static std::string Hop(const Msg &m) { return "000c0301" + Hex(m.hop) + "00000002"; }
    static std::string Sender(const Msg &m, const std::string &classNum = "0b")
    {
        const std::string lsp = Hex(m.sender) + Hex(m.lspId);
        return m.isTree ? "0014" + classNum + "0c" + lsp + Hex(kSender) + "00000001" : "000c" + classNum + "07" + lsp;
    }
    static std::string Bucket(const Msg &m) { return "7f00000500000000447a00000000000000000000" + Hex(m.mtu); }
    static std::string Tspec(const Msg &m) { return "00240c020000000701000006" + Bucket(m); }
    static std::string Flow(const Msg &m)
    {
        return "00080801" + Hex(m.style) + "002409020000000705000006" + Bucket(m) + Sender(m, "0a");
    }
    static std::string Leaf(uint32_t address) { return "00083201" + Hex(address); }
    static std::string MessageId(uint32_t id) { return "000c170100000007" + Hex(id); } // of epoch 7
    static std::string Objects(uint8_t type, const Msg &m)
    {
        const std::string error = "000c0601" + Hex(kNbr) + "00180005";
        const std::string time = "000805" + Hex(m.timeCType, 2) + Hex(m.refreshMs);
        switch (type) {
        case RSVP_MSG_PATH:
            return Session(m) + Hop(m) + time + "0008130100000800" + Sender(m) + Tspec(m);
        case RSVP_MSG_RESV:
            return Session(m) + Hop(m) + time + Flow(m) + "0008100100000011";
        case RSVP_MSG_PATHERR:
            return Session(m) + error + Sender(m) + Tspec(m);
        case RSVP_MSG_RESVERR:
            return Session(m) + Hop(m) + error + Flow(m);
        case RSVP_MSG_PATHTEAR:
            return Session(m) + Hop(m) + Sender(m) + Tspec(m);
        case RSVP_MSG_RESVTEAR:
            return Session(m) + Hop(m) + Flow(m);
        case RSVP_MSG_RESVCONF:
            return Session(m) + error + "00080f01" + Hex(kDest) + Flow(m);
        default:
            return error + Session(m) + Sender(m) + Tspec(m); // Notify
        }
    }
    static Bytes PacketOf(uint8_t type, const Msg &m, uint32_t source, uint32_t destination)
    {
        const std::string objects = m.leading + Objects(type, m) + m.more;
        const auto length = static_cast<uint32_t>(8 + objects.size() / 2);
        const bool isEndToEnd = type == RSVP_MSG_PATH || type == RSVP_MSG_PATHTEAR || type == RSVP_MSG_RESVCONF;
        return MakePacket(
            {.source = isEndToEnd ? m.sender : source,
             .destination = isEndToEnd ? kDest : destination,
             .hasRouterAlert = isEndToEnd,
             .ttl = m.ipTtl,
             .payload = FromHex("10" + Hex(type, 2) + "0000" + Hex(m.sendTtl, 2) + "00" + Hex(length, 4) + objects)});
    }

    // B

    uint32_t FromB(uint8_t type, const Msg &m)
    {
        Bytes packet = PacketOf(type, m, m.hop, kOwnAddr);
        RSVP_PKT_INFO_S pkt{.uiInIfIndex = m.ifIndex,
                            .uiOutIfIndex = RSVP_NO_IF,
                            .uiDstAddr = LoadBe32(&packet[16]),
                            .uiSrcAddr = LoadBe32(&packet[12]),
                            .usPktLen = static_cast<uint16_t>(packet.size()),
                            .usIpHdrLen = static_cast<uint16_t>(HeadLength(packet)),
                            .ucMsgType = type,
                            .ucTtl = m.ipTtl,
                            .pucPkt = packet.data()};
        uint32_t ret = RSVP_NmCommProcessMsg(&pkt, local);
        for (RSVP_SESSIONENTRY_S &session : local->lsp.unblockedList)
            RSVP_UnlistSession(&session, local);
        return ret;
    }
    static size_t HeadLength(const Bytes &packet) { return (packet[0] & 15u) * 4; }
    static std::string ObjectsOf(const Bytes &packet)
    {
        return ToHex(&packet[HeadLength(packet) + 8], packet.size() - HeadLength(packet) - 8);
    }
    // The packets that have left since the last call.
    std::vector<Bytes> ToB()
    {
        RunFor(5ms);
        return std::exchange(sent, {});
    }

    // The core

    static RSVP_S2L_LEAF_KEY_S KeyOf(const Msg &m, uint32_t leafDest = kDest)
    {
        return {.cType = m.isTree ? RSVP_SESSION_P2MP : RSVP_SESSION_P2P,
                .tunnelId = m.tunnel,
                .lspId = m.lspId,
                .destination = kDest,
                .sender = m.sender,
                .tunnelExtId = kSender,
                .subLsp = {.subGroupId = m.isTree, .subGroupOrigId = m.isTree ? kSender : 0, .leafDest = leafDest}};
    }
    // 'm.hop' is where it goes; 'adjust' may change the header.
    uint32_t FromCore(uint16_t transType, const Msg &m, const std::function<void(RSVP_DI_TRANS_MSG_S &)> &adjust = {})
    {
        const bool isPath = transType == RSVP_TRANS_PATH_CACHE || transType == RSVP_TRANS_MARKED_PATH;
        const auto type = static_cast<uint8_t>(isPath ? 1 : transType == RSVP_TRANS_RESV_CACHE ? 2 : transType);
        Bytes packet = PacketOf(type, m, kOwnAddr, m.hop);
        RSVP_DI_TRANS_MSG_S trans{.ifIndex = kIfIndex,
                                  .corePid = local->RsvpPid,
                                  .hopAddr = m.hop,
                                  .localAddr = kOwnAddr,
                                  .key = KeyOf(m),
                                  .resvSubGroupId = m.lspId,
                                  .resvSubGroupOrigId = local->RsvpPid,
                                  .transType = transType,
                                  .packetLength = static_cast<uint16_t>(packet.size()),
                                  .packet = packet.data()};
        RSVP_SetTransLeaf(&trans, kDest, local);
        if (adjust)
            adjust(trans);
        return RSVP_SendTransMsgToNm(&trans, local);
    }
    uint32_t Answer(uint32_t kind, const Msg &m, uint32_t counter, uint32_t leafDest = kDest)
    {
        const RSVP_S2L_LEAF_KEY_S key = KeyOf(m, leafDest);
        return RSVP_DI_SendNotifyRsp(kind, &key, m.hop, counter, local->RsvpPid, local);
    }
    // What the core was handed since the last call: "Path, same Path, Resv time-out".
    std::string ToCore()
    {
        static const std::map<uint32_t, std::string> kNames{{1, "Path"},     {2, "Resv"},     {3, "PathErr"},
                                                            {4, "ResvErr"},  {5, "PathTear"}, {6, "ResvTear"},
                                                            {7, "ResvConf"}, {18, "Notify"}};
        std::string text;
        for (const std::string &line : world.log.TextsWith("Core")) {
            uint32_t type = 0;
            uint32_t isSame = 0;
            const char *at = strstr(line.c_str(), "Trans Msg(msg type");
            if (at && sscanf(at, "Trans Msg(msg type = %u, sameflag = %u", &type, &isSame) == 2)
                text += (isSame ? ", same " : ", ") + kNames.at(type);
            at = strstr(line.c_str(), "TimeOut Message(");
            if (at && sscanf(at, "TimeOut Message(type = %u", &type) == 1)
                text += ", " + kNames.at(type) + " time-out";
        }
        world.log.Clear();
        return text.empty() ? text : text.substr(2);
    }

    // The caches

    RSVP_CACHE_S *Cache(uint32_t type, const Msg &m) { return RSVP_NmFindCacheOfLsp(type, KeyOf(m), m.hop, local); }
    RSVP_NBR_S *Nbr(uint32_t address = kNbr) { return RSVP_GetNbr(&kOwnAddr, &address, local); }

    std::vector<Bytes> sent;
};
