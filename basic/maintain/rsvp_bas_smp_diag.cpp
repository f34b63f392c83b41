// Last errors, errors and tears that were sent, refused packets, health errors, and the black box.
#include "basic/maintain/rsvp_bas_smp_diag.h"

#include "basic/display/rsvp_bas_display.h"
#include "basic/maintain/rsvp_bas_black_box.h"
#include "basic/maintain/rsvp_bas_healtherr.h"
#include "basic/maintain/rsvp_bas_maintain_errpkt.h"
#include "core/config/rsvp_cor_cfg.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/maintain/rsvp_cor_msg.h"
#include "include/rsvp_log.h"
#include "include/rsvp_show_diagnosis.h"
#include "include/rsvp_type_maintain.h"
#include "platform/ifm.h"

static constexpr RSVP_SOURCE_S kSource{1250, "rsvp_bas_smp_diag"};

static_assert(RSVP_SizeOf<RSVP_SHW_LASTERR_S>() == 141 && RSVP_SizeOf<RSVP_SHW_MSG_S>() == 122);
static_assert(RSVP_SizeOf<RSVP_SHW_ERRPKT_S>() == 5022 && RSVP_SizeOf<RSVP_SHW_HEALTH_S>() == 532);
static_assert(RSVP_SizeOf<RSVP_SHW_BLACK_BOX_S>() == 8208);

// Last errors

static RSVP_SHW_LASTERR_S RecordOf(uint32_t id, const RSVP_LASTERR_NODE_S &error, const RSVP_LOCAL_DATA_S *local)
{
    RSVP_SHW_LASTERR_S record{.time = error.time,
                              .kind = RSVP_GetMainErrType(id),
                              .interface = error.ifIndex,
                              .sender = error.sender,
                              .tunnel = error.tunnelId,
                              .lsp = error.lspId,
                              .destination = error.destination};
    if (const char *name = local->maintain.lastErrName[id])
        RSVP_SetText(record.name, name);
    RSVP_SetText(record.text, error.text);
    if (error.cType == RSVP_SESSION_P2MP) {
        record.isTree = 1;
        record.tree = error.destination;
        record.subGroup = error.subGroupId;
        record.leaf = error.leafDest;
    }
    return record;
}

void RSVP_DisplayLastErr(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc query command: display mpls rsvp-te last-error.\r\n");
    uint32_t ifIndex = 0;
    uint16_t tunnelId = 0;
    uint32_t isTree = 0;
    RSVP_GetCondition(display, 1, ifIndex);
    RSVP_GetCondition(display, 6, tunnelId);
    RSVP_GetCondition(display, 11, isTree);
    const auto isAskedFor = [&](const RSVP_LASTERR_NODE_S &error) {
        return (error.cType == RSVP_SESSION_P2MP) == (isTree == 1) && (ifIndex == 0 || ifIndex == error.ifIndex) &&
               (tunnelId == 0 || (error.cType != 0 && tunnelId == error.tunnelId));
    };
    for (uint32_t id = 0; id < RSVP_LASTERR_COUNT; id++) {
        const RSVP_LASTERR_LIST_S *list = local->maintain.lastErrList[id];
        if (!list)
            continue;
        for (const RSVP_LASTERR_NODE_S &error : list->records)
            if (isAskedFor(error))
                RSVP_AddRecord(display, RecordOf(id, error, local));
    }
}

// Errors and tears that were sent

static void RSVP_WireKey(auto &io, RSVP_MSG_SESSION_KEY_S &key)
{
    WIRE_U8(key.cType);
    WIRE_U32(key.ingress);
    WIRE_U32(key.egress);
    WIRE_U16(key.tunnelId);
}

static const char *ReasonOf(const RSVP_MSG_RECORD_NODE_S &message, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t id =
        RSVP_GetLastErrorIdByDownReason(message.downReason >> 16 & 0xFF, message.downReason & 0xFF, local);
    const char *name = id != 0 && id < RSVP_LASTERR_COUNT ? local->maintain.lastErrName[id] : nullptr;
    return name ? name : "--";
}

static RSVP_SHW_MSG_S RecordOf(const RSVP_MSG_SESSION_S &session, const RSVP_MSG_RECORD_NODE_S &message,
                               uint32_t number, RSVP_LOCAL_DATA_S *local)
{
    RSVP_SHW_MSG_S record{.ingress = session.key.ingress,
                          .tunnel = session.key.tunnelId,
                          .egress = session.key.egress,
                          .isTree = session.key.cType == RSVP_SESSION_P2MP,
                          .isOwn = message.direction == RSVP_MSG_RECORD_ACTIVE,
                          .number = number,
                          .time = message.time,
                          .message = message.msgType,
                          .lsp = message.lspId,
                          .subGroup = message.subGroupId,
                          .leaf = message.leafDest,
                          .hop = message.hopAddr,
                          .errorCode = message.errorCode,
                          .errorValue = message.errorValue,
                          .errorNode = message.errorNode};
    RSVP_SetText(record.reason, ReasonOf(message, local));
    return record;
}

void RSVP_ProcQueryRsvpMsg(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local)
{
    uint32_t isTree = 0;
    if (!RSVP_GetCondition(display, 4, isTree))
        return;
    RSVP_MSG_SESSION_KEY_S first{.cType = static_cast<uint8_t>(isTree == 1 ? RSVP_SESSION_P2MP : RSVP_SESSION_P2P)};
    RSVP_MSG_SESSION_KEY_S last{.cType = first.cType, .egress = RSVP_NONE, .tunnelId = 0xFFFF, .ingress = RSVP_NONE};
    uint32_t kind = 0;
    uint32_t leaf = 0;
    const bool hasIngress = RSVP_GetCondition(display, 1, first.ingress) && RSVP_GetCondition(display, 1, last.ingress);
    const bool hasTunnel =
        RSVP_GetCondition(display, 2, first.tunnelId) && RSVP_GetCondition(display, 2, last.tunnelId);
    const bool hasEgress = RSVP_GetCondition(display, 3, first.egress) && RSVP_GetCondition(display, 3, last.egress);
    RSVP_GetCondition(display, 6, kind);
    const bool hasLeaf = RSVP_GetCondition(display, 12, leaf) && isTree == 1;
    RSVP_ShowRange(display, local->maintain.msgSessionTree, first, last, [&](const RSVP_MSG_SESSION_S &session) {
        if ((hasIngress && session.key.ingress != first.ingress) ||
            (hasTunnel && session.key.tunnelId != first.tunnelId) || (hasEgress && session.key.egress != first.egress))
            return;
        uint32_t number = 0;
        for (const RSVP_MSG_RECORD_NODE_S &message :
             session.records[kind == 1 ? RSVP_MSG_RECORD_ACTIVE : RSVP_MSG_RECORD_PASSIVE])
            if (!hasLeaf || message.leafDest == leaf)
                RSVP_AddRecord(display, RecordOf(session, message, ++number, local));
    });
}

// Refused packets

void RSVP_DisplayErrPkt(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc query command: display mpls rsvp-te error-packet.\r\n");
    for (const RSVP_ERR_PKT_NODE_S &refused : local->maintain.errPktList) {
        RSVP_SHW_ERRPKT_S record{.time = refused.time,
                                 .fault = refused.kind,
                                 .destination = refused.destination,
                                 .source = refused.source,
                                 .msgType = refused.msgType};
        static_assert(sizeof(record.dump) == RSVP_ERRPKT_TEXT_SIZE);
        RSVP_EncodeErrPktData(record.dump, refused.packet, RSVP_ERRPKT_BYTES, local); // its own length cuts it
        RSVP_AddRecord(display, record);
    }
}

// Health errors

void RSVP_DisplayTeHealthInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kHealth = 33;
    uint32_t information = 0;
    RSVP_GetCondition(display, 1, information);
    if (information != kHealth || RSVP_ORLU_HealthCmdIsOpen(local) != 1)
        return;
    RSVP_ShowTree(display, local->maintain.healthErrorTree, [&](const RSVP_ORLU_HEALTH_ERROR_NODE_S &node) {
        for (const RSVP_ORLU_HEALTH_ERROR_DETAIL_NODE_S &detail : node.detailList) {
            RSVP_SHW_HEALTH_S record{.information = kHealth, .fault = node.kind, .time = detail.time};
            RSVP_GetOrluHealthExceptionInfo(&node, &detail, record.text, sizeof(record.text), local);
            RSVP_AddRecord(display, record);
        }
    });
}

// Black box

static void ShowEvents(RSVP_DISPLAY_S &display, const RSVP_LOCAL_MAINTAIN_S &own)
{
    const auto after = [&](uint32_t sequence) {
        const RSVP_BLACK_BOX_RECORD_S *next = RSVP_TreeFindOrNext(own.blackBoxTree, sequence + 1);
        return next ? next : RSVP_TreeFirst(own.blackBoxTree);
    };
    const RSVP_BLACK_BOX_RECORD_S *event = after(own.blackBoxLast); // the oldest
    for (uint32_t i = 0; i < own.blackBoxCount && event && !display.isFull; i++) {
        RSVP_SHW_BLACK_BOX_S record{.time = event->time};
        RSVP_SetText(record.text, event->text);
        display.step = event->number; // slots are used again while a client reads
        RSVP_AddRecord(display, record);
        event = after(event->sequence);
    }
}

// All of it anew for each batch: the library goes on where any client has stopped.
static void ShowInterfaceLibrary(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local)
{
    enum : uint32_t { MORE = 0, FAILED = 1 };
    uint32_t ret = MORE;
    for (uint32_t first = 1; ret == MORE && !display.isFull; first = 0) {
        RSVP_SHW_BLACK_BOX_S record{};
        ret = IFM_LIB_GetDiagnoseInfo(local->interface.ifmLib, record.text, sizeof(record.text), first);
        if (ret != FAILED)
            RSVP_AddRecord(display, record);
    }
    if (ret == FAILED)
        RSVP_TRACE(RSVP_DBG_ERROR, "[BLACKBOX]<ERR>[IFMLIB]:Get diagnose info failed.");
}

void RSVP_DisplayRsvpBlackBoxInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local)
{
    enum : uint8_t { EVENTS = 1, INTERFACE_LIBRARY = 2 };
    RSVP_TRACE(RSVP_DBG_ERROR, "[BLACKBOX]<INFO>:display Rsvp Blackbox begin.");
    uint8_t kind = 0;
    uint32_t tunnelName = 0;
    RSVP_GetCondition(display, 1, kind);
    RSVP_GetCondition(display, 3, tunnelName);
    RSVP_TRACE(RSVP_DBG_EVENT, "[BLACKBOX]<INFO>Rsvp blackbox filter: eventType:%u, tnlNameIndex:%u", kind, tunnelName);
    if (kind == EVENTS)
        ShowEvents(display, local->maintain);
    else if (kind == INTERFACE_LIBRARY)
        ShowInterfaceLibrary(display, local);
}
