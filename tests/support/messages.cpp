/*
 * Forms one sample RSVP packet per type in the packet buffer of a router's instance and sends it
 * over the link between A and B. SendMessage works out the addresses and keys for the chosen
 * direction, calls the form function from the table and passes the finished buffer to the socket
 * side. Most form functions fill a message record and let the packet encoder write it; ResvConf is
 * built from LSP state, and Notify and Bundle are assembled from encoded pieces. They share that
 * one buffer, so a packet must be sent or copied before the next is formed.
 */
#include "tests/support/messages.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "basic/codec/rsvp_bas_encode_obj.h"
#include "basic/codec/rsvp_bas_encode_resv.h"
#include "core/intake/rsvp_cor_proc_send.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_packet.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_route.h"
#include "include/rsvp_type_session.h"
#include "lab/lab.h"
#include "platform/bytes.h"
#include "platform/number.h"

// What a form function knows of its surroundings. The link addresses and the interface follow the
// sending router, while ingress, egress, session and lsp stay the same in both directions. For a
// Resv, own is B's address on the link, yet ingress is still A.
struct LabSender {
    RSVP_LOCAL_DATA_S *local;
    uint32_t own; // addresses on the link
    uint32_t other;
    uint32_t outIfIndex;
    uint32_t ingress; // identifiers of A and B: the ends of the LSP
    uint32_t egress;
    RSVP_SESSION_KEY_S session;
    RSVP_SENDER_TEMPLATE_KEY_S lsp;
};

namespace
{
constexpr uint16_t kTunnel = 5;
constexpr uint16_t kLspId = 1;
constexpr uint32_t kLabel = 17;
constexpr uint32_t kMessageId = 7; // a message that was sent before
constexpr uint32_t kEpoch = 0xABCDE;
constexpr uint8_t kTtl = 255;
constexpr uint8_t kSenderService = 1;
constexpr uint8_t kControlledLoad = 5;
constexpr uint32_t kRefreshPeriod = 30000; // ms

// Gives the same traffic for sender and reservation; only the service number differs. The lengths
// 7, 6 and 5 are in words of 32 bits and nest: five words of figures, one more for the parameter's
// header, and another for the service's header. A change to the set of figures has to change all
// three.
RSVP_TOKEN_BUCKET_S Traffic(uint8_t service)
{
    constexpr float kRate = 125000; // bytes per second: 1 Mbit/s
    return {{0, 0, 7}, {service, 0, 6}, {127, 0, 5}, kRate, 1000, kRate, 64, 1500};
}

// A record as its feature would fill it, up to the message's own objects.
RSVP_MSG_OWNER Start(const LabSender &sender, uint8_t type)
{
    // The addresses are those of the link, which suits messages that go from hop to hop; Path and
    // PathTear replace them afterwards. The upper half of 0x10 is protocol version 1, the lower
    // half holds no flags. The TTL stands in the IP header and in the RSVP header alike, since a
    // receiver that finds them different concludes that a router without RSVP lies between.
    RSVP_MSG_OWNER msg = RSVP_NewMsg(type, sender.local);
    msg->srcAddr = sender.own;
    msg->dstAddr = sender.other;
    msg->ipTtl = kTtl;
    msg->head.versionFlags = 0x10;
    msg->head.sendTtl = kTtl;
    return msg;
}

// Filling a field does not announce it: optional objects are also marked as present, for the
// encoder to go by.
void Mark(RSVP_COMM_MSG_S *msg, std::initializer_list<uint32_t> objects)
{
    for (uint32_t object : objects)
        RSVP_MarkPresent(msg, object);
}

RSVP_HOP_S HopOf(const LabSender &sender)
{
    return {.cType = 1, .address = sender.own, .lih = sender.outIfIndex};
}

// Downstream

uint32_t FormPathOf(uint8_t type, LabSender &sender, uint16_t *length)
{
    bool isRecovery = type == RSVP_MSG_RECOVERY_PATH; // goes to the neighbour itself
    RSVP_MSG_OWNER msg = Start(sender, type);
    // A Path is addressed to the end of the LSP, B's identifier, and not to the next hop; the link
    // is chosen later by the hop address in SendMessage. A RecoveryPath goes from B's link address
    // to A's.
    msg->srcAddr = isRecovery ? sender.own : sender.ingress;
    msg->dstAddr = isRecovery ? sender.other : sender.egress;
    RSVP_PATH_PART_S &path = msg->path;
    // This assignment replaces the whole word, so it has to come before the calls of Mark, whose
    // bits it could wipe out.
    msg->mask.words[0] = RSVP_PATH_MANDATORY;
    path.session = sender.session;
    path.hop = HopOf(sender);
    path.refreshPeriod = kRefreshPeriod;
    path.senderTemplate = sender.lsp;
    path.senderTspec.cType = RSVP_TSPEC_INTSERV;
    path.senderTspec.bucket = Traffic(kSenderService);
    path.labelRequest = {.cType = RSVP_LABEL_REQUEST_PLAIN, .protocol = 0x0800};
    path.sessionAttr.head = {.cType = RSVP_ATTRIBUTE_PLAIN, .setupPriority = 7, .holdingPriority = 7, .nameLength = 8};
    // Copies the eight characters without the terminating zero, in step with nameLength. Another
    // name needs both numbers changed.
    std::memcpy(path.sessionAttr.name, "Tunnel-5", 8);

    // One leaf is enough for a point-to-point LSP: its destination is the egress. For a Path, the
    // explicit route names B twice, first by its address on the link and then by its identifier.
    // Both are whole addresses, hence the prefix length of 32.
    auto *leaf = RSVP_New<RSVP_S2L_DESC_NODE_S>(RSVP_MEM_SIGNAL, sender.local);
    leaf->destination = sender.egress;
    leaf->ero = RSVP_NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_SIGNAL, 2, sender.local);
    leaf->ero->entries[0] = {.type = RSVP_SUBOBJ_IPV4, .address = sender.other, .prefixLength = 32};
    leaf->ero->entries[1] = {.type = RSVP_SUBOBJ_IPV4, .address = sender.egress, .prefixLength = 32};
    RSVP_ListPushBack(path.s2lList, leaf);
    // Kept in a variable of its own besides path.rro, because the recovery case has to free it
    // after encoding.
    auto *rro = RSVP_NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_SIGNAL, 1, sender.local);
    rro->entries[0] = {.type = RSVP_SUBOBJ_IPV4, .address = sender.own, .prefixLength = 32};
    path.rro = rro;
    Mark(msg.get(), {RSVP_HAS_SESSION_ATTRIBUTE, RSVP_HAS_ERO, RSVP_HAS_RRO});

    if (isRecovery) {
        // The same label that B's Resv hands out, so the neighbour is told of the label its LSP
        // really had.
        path.recoveryLabel = kLabel;
        Mark(msg.get(), {RSVP_HAS_RECOVERY_LABEL});
    }
    uint32_t ret = RSVP_EncodePacket(msg.get(), length, sender.local);
    // Must wait until the encoder has read the route. It runs whether or not the encoding
    // succeeded, which is why ret is returned only afterwards.
    if (isRecovery) // the encoder only borrows the recorded route
        RSVP_Free(&rro, sender.local);
    return ret;
}

uint32_t FormPath(LabSender &sender, uint16_t *length)
{
    return FormPathOf(RSVP_MSG_PATH, sender, length);
}

uint32_t FormRecoveryPath(LabSender &sender, uint16_t *length)
{
    return FormPathOf(RSVP_MSG_RECOVERY_PATH, sender, length);
}

uint32_t FormPathTear(LabSender &sender, uint16_t *length)
{
    RSVP_MSG_OWNER msg = Start(sender, RSVP_MSG_PATHTEAR);
    // Takes the way of the Path, from end to end. Session, hop and sender template repeat those of
    // the Path because they name the state to be removed; the routes and the session attribute are
    // not needed for that.
    msg->srcAddr = sender.ingress;
    msg->dstAddr = sender.egress;
    RSVP_PATHTEAR_PART_S &tear = msg->pathTear;
    tear.session = sender.session;
    tear.hop = HopOf(sender);
    tear.senderTemplate = sender.lsp;
    tear.senderTspec.cType = RSVP_TSPEC_INTSERV;
    tear.senderTspec.bucket = Traffic(kSenderService);
    return RSVP_EncodePacket(msg.get(), length, sender.local);
}

// Built from the state of the LSP, not from a record.
uint32_t FormResvConf(LabSender &sender, uint16_t *length)
{
    // Three records on the stack, linked by pointers from the block to the LSP and on to the
    // session. They hold only what is set here, are in no tree of the model, and end with this
    // call.
    RSVP_SESSIONENTRY_S session{};
    session.key = sender.session;
    session.style.style = RSVP_STYLE_SE;
    RSVP_LSP_NODE_S lsp{};
    lsp.session = &session;
    lsp.lspId = kLspId;
    lsp.flowSpec.cType = RSVP_TSPEC_INTSERV;
    lsp.flowSpec.bucket = Traffic(kControlledLoad);
    RSVP_PSB_S psb{};
    psb.lsp = &lsp;
    psb.leafKey = {.cType = RSVP_SESSION_P2P,
                   .tunnelId = kTunnel,
                   .lspId = kLspId,
                   .destination = sender.egress,
                   .sender = sender.ingress,
                   .tunnelExtId = sender.ingress,
                   .subLsp = {.leafDest = sender.egress}};
    psb.OutIfAddr = sender.own;
    // The confirmation goes to the egress, the same address that FormResv names as its
    // confirmReceiver. The encoder writes straight to the packet buffer, as there is no message
    // record.
    return RSVP_EncResvConfMsg(&sender.egress, &psb, sender.local->frame.packetBuffer, length, sender.local);
}

// Upstream, and errors both ways

void AddReservation(RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> &flowList, const LabSender &sender)
{
    // One flow descriptor with one filter in it: the flow spec tells how much is reserved, the
    // filter tells for which sender and under which label. The flow is linked into the message's
    // list first and then receives its filter.
    auto *flow = RSVP_New<RSVP_FLOW_DESC_NODE_S>(RSVP_MEM_SIGNAL, sender.local);
    flow->flowSpec.cType = RSVP_TSPEC_INTSERV;
    flow->flowSpec.bucket = Traffic(kControlledLoad);
    RSVP_ListPushBack(flowList, flow);
    auto *filter = RSVP_New<RSVP_FILTER_SPEC_NODE_S>(RSVP_MEM_SIGNAL, sender.local);
    filter->filterSpec = sender.lsp;
    filter->label = {RSVP_LABEL_MPLS, kLabel};
    RSVP_ListPushBack(flow->filterList, filter);
}

// Serves Resv and ResvErr, which both use the resv part of the record: an error repeats the
// reservation it is about and adds an error spec. The hop is that of whoever sends, so B in a Resv
// and A in a ResvErr.
RSVP_MSG_OWNER StartResv(const LabSender &sender, uint8_t type)
{
    RSVP_MSG_OWNER msg = Start(sender, type);
    // Set here as a whole; the callers add their own objects with Mark after this function has
    // returned.
    msg->mask.words[0] = RSVP_RESV_MANDATORY;
    msg->resv.session = sender.session;
    msg->resv.hop = HopOf(sender);
    msg->resv.refreshPeriod = kRefreshPeriod;
    msg->resv.style.style = RSVP_STYLE_SE;
    AddReservation(msg->resv.flowList, sender);
    return msg;
}

uint32_t FormResv(LabSender &sender, uint16_t *length)
{
    RSVP_MSG_OWNER msg = StartResv(sender, RSVP_MSG_RESV);
    // Naming a receiver is what asks for a confirmation. It is B itself, and FormResvConf answers
    // to this address.
    msg->resv.confirmReceiver = sender.egress;
    Mark(msg.get(), {RSVP_HAS_RESV_CONFIRM});
    return RSVP_EncodePacket(msg.get(), length, sender.local);
}

uint32_t FormResvErr(LabSender &sender, uint16_t *length)
{
    constexpr uint8_t kAdmissionControl = 1;
    constexpr uint16_t kNoBandwidth = 2;
    RSVP_MSG_OWNER msg = StartResv(sender, RSVP_MSG_RESVERR);
    // The first field is the node that found the error, here the sender of the message. Code and
    // value belong together: the value 2 means a lack of bandwidth only under code 1.
    msg->resv.errorSpec = {sender.own, 0, kAdmissionControl, kNoBandwidth};
    Mark(msg.get(), {RSVP_HAS_ERROR_SPEC});
    return RSVP_EncodePacket(msg.get(), length, sender.local);
}

uint32_t FormPathErr(LabSender &sender, uint16_t *length)
{
    constexpr uint8_t kRouting = 24;
    constexpr uint16_t kNoRoute = 5;
    // Keeps the link addresses from Start, since a PathErr travels back hop by hop and not
    // directly to the ingress.
    RSVP_MSG_OWNER msg = Start(sender, RSVP_MSG_PATHERR);
    RSVP_PATHERR_PART_S &error = msg->pathErr;
    error.session = sender.session;
    error.errorSpec = {sender.own, 0, kRouting, kNoRoute};
    error.senderTemplate = sender.lsp;
    error.senderTspec.cType = RSVP_TSPEC_INTSERV;
    error.senderTspec.bucket = Traffic(kSenderService);
    Mark(msg.get(), {RSVP_HAS_SENDER_TSPEC});
    return RSVP_EncodePacket(msg.get(), length, sender.local);
}

uint32_t FormResvTear(LabSender &sender, uint16_t *length)
{
    RSVP_MSG_OWNER msg = Start(sender, RSVP_MSG_RESVTEAR);
    RSVP_RESVTEAR_PART_S &tear = msg->resvTear;
    tear.session = sender.session;
    tear.hop = HopOf(sender);
    tear.style.style = RSVP_STYLE_SE;
    AddReservation(tear.flowList, sender);
    // Names its objects one by one instead of taking the mandatory set of a Resv, because a tear
    // has no refresh period. AddReservation fills a flow spec as well, but only the filter spec is
    // marked.
    Mark(msg.get(), {RSVP_HAS_SESSION, RSVP_HAS_HOP, RSVP_HAS_STYLE, RSVP_HAS_FILTER_SPEC});
    return RSVP_EncodePacket(msg.get(), length, sender.local);
}

// Between neighbours

uint32_t FormHello(LabSender &sender, uint16_t *length)
{
    RSVP_MSG_OWNER msg = Start(sender, RSVP_MSG_HELLO);
    // A Hello is for the direct neighbour only, and a TTL of 1 keeps it from being forwarded. Both
    // TTL fields change together, to remain equal as in Start.
    msg->ipTtl = 1;
    msg->head.sendTtl = 1;
    msg->hello.cType = RSVP_HELLO_REQUEST;
    msg->hello.srcInstance = 0x1001;
    Mark(msg.get(), {RSVP_HAS_HELLO});
    return RSVP_EncodePacket(msg.get(), length, sender.local);
}

uint32_t FormAck(LabSender &sender, uint16_t *length)
{
    RSVP_MSG_OWNER msg = Start(sender, RSVP_MSG_ACK);
    auto *ack = RSVP_New<RSVP_MSGID_ACK_NODE_S>(RSVP_MEM_SREFRESH, sender.local);
    // Epoch and identifier together name the acknowledged message: an identifier counts only
    // within its epoch. FormSrefresh uses the same epoch.
    ack->epoch = kEpoch;
    ack->id = kMessageId;
    RSVP_SListPushBack(msg->ack.ackList, ack);
    Mark(msg.get(), {RSVP_HAS_MESSAGE_ID_ACK});
    return RSVP_EncodePacket(msg.get(), length, sender.local);
}

uint32_t FormSrefresh(LabSender &sender, uint16_t *length)
{
    constexpr uint32_t kCount = 3;
    RSVP_MSG_OWNER msg = Start(sender, RSVP_MSG_SREFRESH);
    // The identifiers lie directly behind the node, so the space for them is added by hand: three
    // of four bytes each, 12 bytes in all. The count has to match what was allocated, as the loop
    // below writes that many. It gives 7, 8 and 9.
    auto *list = static_cast<RSVP_MSGID_LIST_NODE_S *>(
        RSVP_AllocZeroed(RSVP_MEM_SREFRESH, sizeof(RSVP_MSGID_LIST_NODE_S) + kCount * sizeof(uint32_t), sender.local));
    list->epoch = kEpoch;
    list->count = kCount;
    for (uint32_t i = 0; i < kCount; i++)
        list->ids[i] = kMessageId + i;
    RSVP_SListPushBack(msg->srefresh.idList, list);
    Mark(msg.get(), {RSVP_HAS_MESSAGE_ID_LIST});
    return RSVP_EncodePacket(msg.get(), length, sender.local);
}

// One constant for both messages, so that the Response returns exactly what the Challenge carried.
constexpr RSVP_CHALLENGE_S kChallenge{{1, 2, 3, 4, 5, 6}, {11, 12, 13, 14, 15, 16, 17, 18}, 0};

uint32_t FormChallenge(LabSender &sender, uint16_t *length)
{
    RSVP_MSG_OWNER msg = Start(sender, RSVP_MSG_CHALLENGE);
    msg->challenge = kChallenge;
    Mark(msg.get(), {RSVP_HAS_CHALLENGE});
    return RSVP_EncodePacket(msg.get(), length, sender.local);
}

uint32_t FormResponse(LabSender &sender, uint16_t *length)
{
    RSVP_MSG_OWNER msg = Start(sender, RSVP_MSG_RESPONSE);
    msg->response = kChallenge;
    Mark(msg.get(), {RSVP_HAS_CHALLENGE});
    return RSVP_EncodePacket(msg.get(), length, sender.local);
}

// An instance takes Notify and Bundle but never sends them. The lab puts them together, as another router would.

uint32_t Finish(const LabSender &sender, uint8_t type, uint16_t *length)
{
    // This record has no objects; it lends only its addresses, TTL and type to the headers. The
    // caller has already put the contents behind the space for both headers, and length holds
    // their size without the headers.
    RSVP_COMM_MSG_S msg{};
    msg.srcAddr = sender.own;
    msg.dstAddr = sender.other;
    msg.ipTtl = kTtl;
    msg.head = {.versionFlags = 0x10, .msgType = type, .sendTtl = kTtl};
    return RSVP_FinishPacket(&msg, sender.local->frame.packetBuffer, length, sender.local);
}

uint32_t FormNotify(LabSender &sender, uint16_t *length)
{
    constexpr uint8_t kNotify = 25;
    constexpr uint16_t kTunnelRepaired = 3;
    const RSVP_ERROR_SPEC_S error{sender.own, 0, kNotify, kTunnelRepaired};
    RSVP_LOCAL_DATA_S *local = sender.local;
    uint8_t *objects = local->frame.packetBuffer + RSVP_IP_HEAD + RSVP_COMMON_HEAD;
    // The encoders add their size to length, which also serves as the offset of the next object,
    // so it has to be 0 on entry. With objects of 12, 16 and 12 bytes they begin at 0, 12 and 28,
    // and length ends at 40. After a failure the remaining steps are skipped and its code is
    // returned.
    uint32_t ret = RSVP_EncErrorSpecObjProc(&error, objects, length, local);
    ret = ret != RSVP_OK ? ret : RSVP_EncSessionObjProc(&sender.session, objects + *length, length, local);
    ret = ret != RSVP_OK ? ret : RSVP_EncSenderTemplateObjProc(&sender.lsp, objects + *length, length, local);
    return ret != RSVP_OK ? ret : Finish(sender, RSVP_MSG_NOTIFY, length);
}

uint32_t FormBundle(LabSender &sender, uint16_t *length)
{
    uint8_t *packet = sender.local->frame.packetBuffer;
    std::vector<uint8_t> messages;
    // Both functions write to the start of the same packet buffer. Each message is therefore
    // copied out before the next is formed, and the bundle is put together only after the loop. A
    // failure ends it before anything is assembled.
    for (auto *form : {FormAck, FormSrefresh}) {
        uint16_t size = 0;
        uint32_t ret = form(sender, &size);
        if (ret != RSVP_OK)
            return ret;
        uint8_t *message = packet + RSVP_IP_HEAD;
        // A message inside a bundle carries a checksum of its own, in bytes 2 and 3 of its RSVP
        // header. It covers the message from that header on; the IP header is left out here and in
        // the copy, since the bundle has just one.
        StoreBe16(message + 2, QOD_INET_Cksum(message, size - RSVP_IP_HEAD));
        messages.insert(messages.end(), message, packet + size);
    }
    // Leaves room at the front for the bundle's own two headers, which Finish adds. The length is
    // that of the two messages including their RSVP headers.
    std::copy(messages.begin(), messages.end(), packet + RSVP_IP_HEAD + RSVP_COMMON_HEAD);
    *length = static_cast<uint16_t>(messages.size());
    return Finish(sender, RSVP_MSG_BUNDLE, length);
}

// clang-format off
constexpr LabMessage kMessages[] = {
    {RSVP_MSG_HELLO,         "Hello",        true,  "A asks whether B is there.", FormHello},
    {RSVP_MSG_PATH,          "Path",         true,  "A wants an LSP for tunnel 5 to B: 1 Mbit/s.", FormPath},
    {RSVP_MSG_RESV,          "Resv",         false, "B reserves, gives label 17 (0x11) for the traffic, and wants to hear that it worked.", FormResv},
    {RSVP_MSG_RESVCONF,      "ResvConf",     true,  "A confirms the reservation.", FormResvConf},
    {RSVP_MSG_ACK,           "Ack",          false, "B acknowledges message 7 of A.", FormAck},
    {RSVP_MSG_SREFRESH,      "Srefresh",     true,  "A refreshes the state of messages 7, 8 and 9 without repeating them.", FormSrefresh},
    {RSVP_MSG_BUNDLE,        "Bundle",       false, "B sends two messages in one: an Ack and an Srefresh.", FormBundle},
    {RSVP_MSG_CHALLENGE,     "Challenge",    false, "B asks A to prove that its sequence numbers are fresh.", FormChallenge},
    {RSVP_MSG_RESPONSE,      "Response",     true,  "A returns what it was challenged with.", FormResponse},
    {RSVP_MSG_NOTIFY,        "Notify",       false, "B tells A that the LSP now runs over its bypass.", FormNotify},
    {RSVP_MSG_RECOVERY_PATH, "RecoveryPath", false, "B tells A, as if A had restarted, which label its LSP had. A takes no such messages.", FormRecoveryPath},
    {RSVP_MSG_PATHERR,       "PathErr",      false, "B has no route for another Path of A.", FormPathErr},
    {RSVP_MSG_RESVERR,       "ResvErr",      true,  "A lacks the bandwidth for a reservation of B.", FormResvErr},
    {RSVP_MSG_RESVTEAR,      "ResvTear",     false, "B gives the reservation up.", FormResvTear},
    {RSVP_MSG_PATHTEAR,      "PathTear",     true,  "A takes the LSP down.", FormPathTear},
};
// clang-format on
} // namespace

// Being initialised at compile time, the span can be read by initialisers in other files, whatever
// their order, for example when tests are registered for the single messages.
constinit const std::span<const LabMessage> kEveryMessage = kMessages;

// Takes the first end of the link as A and the second as B, and swaps own and other when B sends.
// Needs exactly these router names in the lab. A form function's error is returned before anything
// reaches the socket side.
uint32_t SendMessage(Lab &lab, const LabMessage &message)
{
    const std::vector<Interface *> &ends = lab.Between("A", "B").Ends();
    const Interface &own = *ends[message.isFromA ? 0 : 1];
    const Interface &other = *ends[message.isFromA ? 1 : 0];
    Component &instance = lab[message.isFromA ? "A" : "B"].Master();
    // Held until the return, so that forming and sending both run within the instance whose buffer
    // and memory they use.
    Component::Scope scope(instance);

    const uint32_t a = ends[0]->node->routerId;
    const uint32_t b = ends[1]->node->routerId;
    LabSender sender{
        .local = instance.Local(),
        .own = own.addresses.front().ip,
        .other = other.addresses.front().ip,
        .outIfIndex = own.index,
        .ingress = a,
        .egress = b,
        .session = {.cType = RSVP_SESSION_P2P, .destination = b, .tunnelId = kTunnel, .tunnelExtId = a},
        .lsp = {.cType = RSVP_SENDER_P2P, .sender = a, .lspId = kLspId},
    };
    // Has to start at 0, as FormNotify uses it as a running offset.
    uint16_t length = 0;
    uint32_t ret = message.form(sender, &length);
    if (ret != RSVP_OK)
        return ret;
    RSVP_PKT_INFO_S pkt{};
    pkt.uiOutIfIndex = sender.outIfIndex;
    pkt.uiSrcAddr = sender.own;
    // The next hop is the neighbour's link address even if the packet itself is addressed to the
    // egress, as with a Path.
    pkt.uiHopAddr = sender.other;
    pkt.uiLocalAddr = sender.own;
    pkt.usPktLen = length;
    pkt.ucMsgType = message.type;
    pkt.pucPkt = sender.local->frame.packetBuffer;
    pkt.stSessionKey = sender.session;
    pkt.stSenderKey = sender.lsp;
    return RSVP_NmSendSockPkt(&pkt, nullptr, sender.local);
}
