// Inspection: records of the instance as they stand, in lines of text. It only reads.
#include "basic/maintain/rsvp_bas_smp_inspect.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <span>

#include "basic/display/rsvp_bas_display.h"
#include "basic/model/rsvp_bas_data_wl.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_maintain.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_slot.h"

static constexpr uint32_t kApplication = 26;

// Output

RSVP_INSPECT_OUT_S RSVP_InspectOpen(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, RSVP_LOCAL_DATA_S *local)
{
    return {.rsp = rsp,
            .output = param->output,
            .ctx = {.application = kApplication, .cid = local->RsvpCid, .batch = 1, .one = 1},
            .local = local};
}

uint32_t RSVP_InspectClose(RSVP_INSPECT_OUT_S &out)
{
    APP_CMF_FillOver(out.rsp, out.output, &out.ctx, out.local);
    return RSVP_OK;
}

void RSVP_InspectLine(RSVP_INSPECT_OUT_S &out, const char *format, ...)
{
    if (out.isFull)
        return;
    char text[256] = {};
    va_list args;
    va_start(args, format);
    const int length = std::vsnprintf(text, sizeof(text), format, args);
    va_end(args);
    if (length < 0)
        RSVP_ASSERT("snprintf error, ret is %d", length);
    const uint32_t ret = APP_CMF_FillOneLine(out.rsp, out.output, &out.ctx, text, out.local);
    out.isFull = ret == CMF_INSPECT_FULL || ret == CMF_INSPECT_CLOSED;
}

void RSVP_InspectOne(RSVP_INSPECT_OUT_S &out, const char *label, uint32_t value)
{
    RSVP_InspectLine(out, "%-25s: 0x%-10x\n", label, value);
}

void RSVP_InspectPair(RSVP_INSPECT_OUT_S &out, const char *label, uint32_t value, const char *label2, uint32_t value2)
{
    RSVP_InspectLine(out, "%-25s: 0x%-10x %-25s: 0x%-10x\n", label, value, label2, value2);
}

void RSVP_InspectTimer(RSVP_INSPECT_OUT_S &out, const char *label, TimerId timer)
{
    if (timer != 0)
        RSVP_InspectLine(out, "%-15s: %u\n", label, APPTMR_GetRemainTime(out.local->frame.timerInst, timer));
    else
        RSVP_InspectLine(out, "%-15s: %s\n", label, "-");
}

static void AddTime(RSVP_INSPECT_OUT_S &out, const char *label, const Systime &time)
{
    const uint8_t *at = time.bytes;
    RSVP_InspectLine(out, "%-15s: %u-%u-%u %u:%u:%u\n", label, at[0] << 8 | at[1], at[2], at[3], at[4], at[5], at[6]);
}

static void AddSize(RSVP_INSPECT_OUT_S &out, size_t size)
{
    RSVP_InspectLine(out, "Struct(Len:0x%x)\n", static_cast<uint32_t>(size));
}

static void AddSeparator(RSVP_INSPECT_OUT_S &out)
{
    RSVP_InspectLine(out, "--------------------------------------------------------------------------------\n");
}

// Items

// clang-format off
constinit const RSVP_INSPECT_PROC_S g_astRsvpInspectProcTbl[RSVP_INSPECT_ITEMS] = {
    {0, RSVP_InspectGetHelp,              "HelpInfo               param"},
    {1, RSVP_InspectGetPThis,             "pThisInfo              [ number ]"},
    {2, RSVP_InspectGetInetSession,       "INET Session           [ LocalAddr(ingress-lsr-id) PeerAddr(egress-lsr-id) ]"},
    {3, RSVP_InspectGetRsvpPathSrcWlCb,   "Rsvp Path Src Wl Cb    [ PeerAddr(egress-lsr-id) ]"},
    {4, RSVP_InspectGetNbrInfo,           "Rsvp Nbr Info          [ LocalAddr(ingress-lsr-id) PeerAddr(egress-lsr-id) ]"},
    {5, RSVP_InspectGetIfSlotInfo,        "Rsvp If Slot Info      [ number ]"},
    {6, RSVP_InspectGetJobInfo,           "Rsvp Job Info          [ number ]"},
    {7, RSVP_InspectGetP2pPsbInfo,        "Rsvp P2P PSB Info      ingress-lsr-id egress-lsr-id tnnlID lspID"},
    {8, RSVP_InspectGetIpAddrInfo,        "Rsvp Adress            [ ipAddr ]"},
    {9, RSVP_InspectGetConflictAlarmInfo, "AlarmNode(ConficitNode)[ ipAddr ]"},
};
// clang-format on

struct HELP_POSITION_S { // host order, as the service keeps it
    uint32_t row;
    uint32_t batch;
};

void RSVP_DisplayInspectInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local)
{
    const size_t position = RSVP_Left(display.resume);
    if (position != 0 && position != sizeof(HELP_POSITION_S))
        return;
    std::fill_n(display.isKnownField + 1, 5, true); // the item and its parameters: the service reads them
    const RSVP_INSPECT_TBL_DESC_S table{kApplication, RSVP_INSPECT_ITEMS, g_astRsvpInspectProcTbl};
    APP_CMF_InspectQuery(display.atom, display.request, display.response, &table, local);
}

uint32_t RSVP_InspectGetHelp(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *continuation,
                             RSVP_LOCAL_DATA_S *local)
{
    HELP_POSITION_S position{.row = 0, .batch = 1};
    if (continuation)
        std::memcpy(&position, continuation, sizeof(position));
    RSVP_INSPECT_OUT_S out = RSVP_InspectOpen(rsp, param, local);
    out.ctx.batch = position.batch;
    if (position.row >= RSVP_INSPECT_ITEMS)
        return RSVP_InspectClose(out);
    for (; position.row < RSVP_INSPECT_ITEMS && !out.isFull; position.row++) {
        const RSVP_INSPECT_PROC_S &item = g_astRsvpInspectProcTbl[position.row];
        if (item.index != position.row)
            RSVP_ASSERT("inspection item %u stands at %u", item.index, position.row);
        if (position.row == 0)
            RSVP_InspectLine(out, "%-15s %s\n", "ParaIndex", item.help);
        else
            RSVP_InspectLine(out, "%-15u %s\n", item.index, item.help);
    }
    RSVP_InspectClose(out);
    if (position.row < RSVP_INSPECT_ITEMS) {
        position.batch++;
        CMF_AddOptionData(rsp, &position, sizeof(position));
        CMF_SetRetCode(*rsp, 0, CMF_MORE);
    }
    return RSVP_OK;
}

// Until the answer is full.
static void ShowAll(RSVP_INSPECT_OUT_S &out, const auto &tree)
{
    for (auto *record = RSVP_TreeFirst(tree); record && !out.isFull; record = RSVP_TreeNext(tree, record))
        Show(out, *record);
}

static void Show(RSVP_INSPECT_OUT_S &out, const RSVP_INET_SESSION_S &session)
{
    AddSize(out, sizeof(session));
    RSVP_InspectPair(out, "LocalAddr", session.key.localAddr, "PeerAddr", session.key.peerAddr);
    RSVP_InspectPair(out, "SocketId", session.key.socketId, "OriginalLocalAddr", session.key.originalLocalAddr);
    RSVP_InspectPair(out, "MsgSn", session.optSn, "IsDeleting", session.isDeleted);
    RSVP_InspectOne(out, "CurrentCIR", session.curCir);
    RSVP_InspectTimer(out, "DelayDeleteTimerRemainTime", session.delayDelTimer);
    RSVP_InspectTimer(out, "ChangeDelayTimerRemainTime", session.delayTimer);
}

uint32_t RSVP_InspectGetInetSession(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *,
                                    RSVP_LOCAL_DATA_S *local)
{
    RSVP_INSPECT_OUT_S out = RSVP_InspectOpen(rsp, param, local);
    const auto &tree = local->reliable.inetSessionTree;
    if (APP_CMF_IsExistQueryParam(param, local) != 1) {
        ShowAll(out, tree);
        return RSVP_InspectClose(out);
    }
    // The sessions of neighbours have no local address in their key.
    const uint32_t asked = param->first;
    const uint32_t peer = param->second;
    const uint32_t keyAddrs[] = {asked, 0};
    for (const uint32_t keyAddr : std::span(keyAddrs).first(asked != 0 ? 2 : 1)) {
        RSVP_INET_SESSION_S *session =
            RSVP_TreeFindOrNext(tree, RSVP_INET_SESSION_KEY_S{.localAddr = keyAddr, .peerAddr = peer});
        for (; session && session->key.localAddr == keyAddr && session->key.peerAddr == peer && !out.isFull;
             session = RSVP_TreeNext(tree, session))
            if (keyAddr == asked || session->key.originalLocalAddr == asked)
                Show(out, *session);
    }
    return RSVP_InspectClose(out);
}

static void Show(RSVP_INSPECT_OUT_S &out, const RSVP_PATH_SRC_WL_CB_S &source)
{
    AddSize(out, sizeof(source));
    RSVP_InspectPair(out, "SrcAddr", source.srcAddr, "Version", source.wlVer);
    RSVP_InspectPair(out, "InetSessFlag", source.ucInetSessFlag, "MsgSn", source.optSn);
    RSVP_InspectOne(out, "lspNum", source.lspNum);
}

uint32_t RSVP_InspectGetRsvpPathSrcWlCb(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *,
                                        RSVP_LOCAL_DATA_S *local)
{
    RSVP_INSPECT_OUT_S out = RSVP_InspectOpen(rsp, param, local);
    if (APP_CMF_IsExistQueryParam(param, local) == 1) {
        const uint32_t source = param->second;
        if (const RSVP_PATH_SRC_WL_CB_S *found = RSVP_GetPathSrcWlCb(&source, local))
            Show(out, *found);
        else
            RSVP_ASSERT("no path source 0x%x", source);
        return RSVP_InspectClose(out);
    }
    ShowAll(out, local->model.pathWlTree);
    return RSVP_InspectClose(out);
}

static void Show(RSVP_INSPECT_OUT_S &out, const RSVP_NBR_S &nbr)
{
    AddSize(out, sizeof(nbr));
    RSVP_InspectPair(out, "LocalAddr", nbr.key.localAddr, "NbrAddr", nbr.key.nbrAddr);
    RSVP_InspectPair(out, "UpPsbNum", nbr.upPsbNum, "DownPsbNum", nbr.downPsbNum);
    RSVP_InspectPair(out, "IfIndex", nbr.ifIndex, "NbrNodeId", nbr.NbrNodeId);
    RSVP_InspectPair(out, "NbrType", nbr.nbrType, "NbrState", nbr.nbrState);
    RSVP_InspectPair(out, "InetSessFlag", nbr.inetSessFlag, "NbrRefCount", nbr.refCount);
    RSVP_InspectPair(out, "SmoothVer", nbr.smoothVer, "BatchUpdateVer", nbr.BatchUpdateVer);
    RSVP_InspectPair(out, "VRsvpNbrConfigVer", nbr.cfgVer, "VRsvpNbrKeyChnVer", nbr.keychainCfgVer);
    RSVP_InspectPair(out, "IsLspNbr", nbr.ucLspNbrFlag, "AgingState", nbr.agingState);
    RSVP_InspectTimer(out, "NbrDelayDelTimerRemainTime", nbr.delayDelTimer);
}

uint32_t RSVP_InspectGetNbrInfo(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *,
                                RSVP_LOCAL_DATA_S *local)
{
    RSVP_INSPECT_OUT_S out = RSVP_InspectOpen(rsp, param, local);
    const auto &tree = local->model.nbrTree;
    if (APP_CMF_IsExistQueryParam(param, local) == 1) {
        if (const RSVP_NBR_S *nbr = RSVP_TreeFind(tree, RSVP_NBR_KEY_S{param->first, param->second}))
            Show(out, *nbr);
        return RSVP_InspectClose(out);
    }
    ShowAll(out, tree);
    return RSVP_InspectClose(out);
}

static void Show(RSVP_INSPECT_OUT_S &out, const RSVP_IF_SLOT_S &slot)
{
    AddSize(out, sizeof(slot));
    RSVP_InspectPair(out, "Slot", slot.Slot, "LspCount", slot.LspCount);
    RSVP_InspectOne(out, "ExceedAlrmFlag", slot.ExceedAlrmFlag);
}

uint32_t RSVP_InspectGetIfSlotInfo(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *,
                                   RSVP_LOCAL_DATA_S *local)
{
    RSVP_INSPECT_OUT_S out = RSVP_InspectOpen(rsp, param, local);
    ShowAll(out, local->interface.slotTree);
    return RSVP_InspectClose(out);
}

uint32_t RSVP_InspectGetJobInfo(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *,
                                RSVP_LOCAL_DATA_S *local)
{
    RSVP_INSPECT_OUT_S out = RSVP_InspectOpen(rsp, param, local);
    uint32_t kind = 0;
    for (const RSVP_JOB_COUNT_S &jobs : local->frame.jobCounts) {
        RSVP_InspectPair(out, "JobType", kind++, "JobInstCnt", jobs.active);
        RSVP_InspectPair(out, "JobScheduleCnt", jobs.runs, "JobInstTotalCnt", jobs.created);
    }
    return RSVP_InspectClose(out);
}

uint32_t RSVP_InspectGetIpAddrInfo(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *,
                                   RSVP_LOCAL_DATA_S *local)
{
    const uint32_t address = param->third;
    const RSVP_ADDR_S *addr =
        APP_CMF_IsExistQueryParam(param, local) == 1 ? RSVP_TreeFind(local->interface.addrTree, address) : nullptr;
    if (!addr)
        return RSVP_OK; // the service closes the output
    RSVP_INSPECT_OUT_S out = RSVP_InspectOpen(rsp, param, local);
    const uint8_t *id = addr->authKeyId;
    AddSeparator(out);
    RSVP_InspectPair(out, "uiIpv4Addr", addr->address, "uiPrefixLen", addr->prefixLen);
    RSVP_InspectPair(out, "ucAddrType", 0, "uiIfIndex", addr->ifIndex);
    RSVP_InspectPair(out, "TStampSequenceNo", addr->authSeqHigh, "SequenceNum", addr->authSeqLow);
    RSVP_InspectPair(out, "auth Id1", uint32_t{id[0]} << 24 | uint32_t{id[1]} << 16 | uint32_t{id[2]} << 8 | id[3],
                     "auth Id2", uint32_t{id[4]} << 8 | id[5]);
    RSVP_InspectOne(out, "resumeConflictAddrAlrmFlag", addr->resumeConflictAlarm);
    AddTime(out, "updateAlmTime", addr->conflictTime);
    RSVP_InspectTimer(out, "conflictAddrTimerRemainTime", addr->conflictTimer);
    return RSVP_InspectClose(out);
}

uint32_t RSVP_InspectGetConflictAlarmInfo(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *,
                                          RSVP_LOCAL_DATA_S *local)
{
    const RSVP_ALARM_KEY_S key{RSVP_ALARMKEY_CONFLICT, param->third, RSVP_ALARM_CONFLICT_ADDR};
    const RSVP_ALARM_NODE_S *alarm =
        APP_CMF_IsExistQueryParam(param, local) == 1 ? RSVP_TreeFind(local->maintain.alarmTree, key) : nullptr;
    if (!alarm)
        return RSVP_OK;
    RSVP_INSPECT_OUT_S out = RSVP_InspectOpen(rsp, param, local);
    const uint32_t *series = alarm->uiSeriIPAddrList;
    AddSeparator(out);
    RSVP_InspectPair(out, "KeyType", alarm->key.KeyType, "AlarmId", alarm->key.AlarmId);
    RSVP_InspectPair(out, "ConflictAddr", alarm->key.ConflictAddr, "Severity", alarm->Severity);
    RSVP_InspectPair(out, "uiSeriIPAddrList1", series[0], "uiSeriIPAddrList2", series[1]);
    RSVP_InspectPair(out, "uiSeriIPAddrList3", series[2], "uiSeriIPAddrList4", series[3]);
    RSVP_InspectPair(out, "uiSeriIPAddrList5", series[4], "uiSeriIPAddrList6", series[5]);
    RSVP_InspectPair(out, "uiSeriIPAddrList7", series[6], "uiSeriIPAddrList8", series[7]);
    AddTime(out, "Systime", alarm->raiseTime);
    return RSVP_InspectClose(out);
}
