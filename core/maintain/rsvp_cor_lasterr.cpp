// The ten most recent errors of each kind, their names, and the maps from a down reason to such a kind. The tunnel
// manager interface takes the down reason of a tunnel from the latest record.
#include "core/maintain/rsvp_cor_lasterr.h"

#include <algorithm>
#include <cstring>

#include "basic/maintain/rsvp_bas_ring.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_key.h"
#include "platform/text.h"

// Keeps a list of records for each kind of error, created when the first error of that kind
// arrives, beside a table of names for the same kinds. RSVP_InitLastError has to run before
// anything is recorded, since it sets up the lists and pointers in local->maintain that the rest
// shares. The recording functions all end in RSVP_RecordLspLastError, which takes a record from
// AddRecord, fills it in and then makes it the latest. The lookup by down reason stands apart: it
// reads constant maps and touches no record.
static constexpr RSVP_SOURCE_S kSource{1241, "rsvp_cor_lasterr"};

// Names

void RSVP_InitLastErrorForPathErr(RSVP_LOCAL_DATA_S *local)
{
    // The table only points at string literals, so no name is copied or has to be freed.
    const char **name = local->maintain.lastErrName;
    name[RSVP_LASTERR_UNKNOWN_ERROR] = "UNKNOWN ERROR";
    name[RSVP_LASTERR_WRONG_L3PID] = "WRONG L3PID";
    name[RSVP_LASTERR_WRONG_ERO] = "WRONG ERO";
    name[RSVP_LASTERR_PATH_LOOP] = "PATH LOOP";
    name[RSVP_LASTERR_ADMIN_CTRL_FAIL] = "ADMIN CTRL FAIL";
    name[RSVP_LASTERR_QUERY_ROUTE_FAIL] = "QUERY ROUTE FAIL";
    name[RSVP_LASTERR_CSPF_FAIL] = "CSPF FAIL";
    name[RSVP_LASTERR_WRONG_CLASSTYPE] = "WRONG CLASSTYPE";
    name[RSVP_LASTERR_WRONG_XRO] = "WRONG XRO";
}

void RSVP_InitLastErrorForOtherErr(RSVP_LOCAL_DATA_S *local)
{
    const char **name = local->maintain.lastErrName;
    name[RSVP_LASTERR_NO_MATCH_PSB] = "NO MATCH PSB";
    name[RSVP_LASTERR_CONFLICT_STYLE] = "CONFLICT STYLE";
    name[RSVP_LASTERR_RESV_LOOP] = "RESV LOOP";
    name[RSVP_LASTERR_CONNECT_FAIL] = "CONNECT FAIL";
    name[RSVP_LASTERR_CONFLICT_LABEL] = "CONFLICT LABEL";
    name[RSVP_LASTERR_DIST_SMOOTH_AGING] = "DIST SMOOTH AGING";
    name[RSVP_LASTERR_TEM_SMOOTH_AGING] = "TEM SMOOTH AGING";
    name[RSVP_LASTERR_GR_AGING] = "GR AGING";
    name[RSVP_LASTERR_INGRESS_LSP_TIME_OUT] = "INGRESS LSP TIME OUT";
    name[RSVP_LASTERR_PATH_TIME_OUT] = "PATH TIME OUT";
    name[RSVP_LASTERR_RESV_TIME_OUT] = "RESV TIME OUT";
    name[RSVP_LASTERR_DETOUR_LSP_TIME_OUT] = "DETOUR LSP TIME OUT";
    name[RSVP_LASTERR_PREEMPT] = "PREEMPT";
    name[RSVP_LASTERR_LSC_SMOOTH_ERR] = "LSC SMOOTH ERR";
    name[RSVP_LASTERR_FRR_INUSE_UNBIND] = "FRR INUSE UNBIND";
    name[RSVP_LASTERR_NO_AVAILABLE_BYPASS] = "NO AVAILABLE BYPASS";
    name[RSVP_LASTERR_NO_MATCHED_BYPASS] = "NO MATCHED BYPASS";
    name[RSVP_LASTERR_CSPF_FLOODING] = "CSPF FLOODING";
    name[RSVP_LASTERR_REQUEST_BIND_FAIL] = "REQUEST BIND FAIL";
    name[RSVP_LASTERR_FRR_SWITCH_OK] = "FRR SWITCH OK";
    name[RSVP_LASTERR_FRR_SWITCH_FAIL] = "FRR SWITCH FAIL";
    name[RSVP_LASTERR_TEM_MSG_MISORDER] = "TEM MSG MISORDER";
    name[RSVP_LASTERR_HAI_MSG_MISORDER] = "HAI MSG MISORDER";
    name[RSVP_LASTERR_DI_MSG_MISORDER] = "DI MSG MISORDER";
    name[RSVP_LASTERR_LSC_MSG_MISORDER] = "LSC MSG MISORDER";
    name[RSVP_LASTERR_AUTH_ERR] = "AUTH ERR";
    name[RSVP_LASTERR_INTERFACE_DOWN] = "INTERFACE DOWN";
    name[RSVP_LASTERR_INTERFACE_DISABLED] = "INTERFACE DISABLED";
    name[RSVP_LASTERR_BACKUP_RESTART_ABNORMAL] = "BACKUP RESTART ABNORMAL";
    name[RSVP_LASTERR_LSRIDADDR_CONFILICT] = "LSRIDADDR CONFILICT";
    name[RSVP_LASTERR_SOCKET_CREATE_FAIL] = "SOCKET CREATE FAIL";
    name[RSVP_LASTERR_SOCKET_REGISTER_FAIL] = "SOCKET REGISTER FAIL";
    name[RSVP_LASTERR_CREATE_HELLO_JOB_FAIL] = "CREATE HELLO JOB FAIL";
    name[RSVP_LASTERR_IMPLICIT_TEARDOWN] = "IMPLICIT TEARDOWN";
    name[RSVP_LASTERR_PROC_FAIL] = "RSVP PROC FAIL";
    name[RSVP_LASTERR_TEAR_ALL] = "RSVP TEAR ALL";
    name[RSVP_LASTERR_BKG_DSTE_DELETE] = "RSVP BKG DSTE DELETE";
    name[RSVP_LASTERR_BKG_P2MP_DELETE] = "RSVP BKG P2MP DELETE";
    name[RSVP_LASTERR_NBR_DELETE] = "RSVP NBR DELETE";
    name[RSVP_LASTERR_MBUF_ALLOC_FAIL] = "MBUF ALLOC FAIL";
    name[RSVP_LASTERR_COPY_DATA_TO_MBUF_FAIL] = "COPY DATA TO MBUF FAIL";
    name[RSVP_LASTERR_MBUF_TOKEN_ALLOC_FAIL] = "MBUF TOKEN ALLOC FAIL";
    name[RSVP_LASTERR_TOKEN_MBUF_ECONGESTION] = "TOKEN_MBUF ECONGESTION";
    name[RSVP_LASTERR_SOCK_SET_MBUF_CTLINFO_FAIL] = "SOCK SET MBUF CTLINFO FAIL";
    name[RSVP_LASTERR_MBUF_SEND_FAIL] = "MBUF SEND FAIL";
    name[RSVP_LASTERR_ERR_RRO_MTU] = "RSVP ERR RRO MTU";
    name[RSVP_LASTERR_PSB_OUT_IF_GRACEFUL_SHUTDOWN] = "PSB OUT IF GRACEFUL SHUTDOWN";
    name[RSVP_LASTERR_GRACEFUL_SHUTDOWN_TIMER_DELETE] = "GRACEFUL SHUTDOWN TIMER DELETE";
    name[RSVP_LASTERR_TC_ACTION_ERR_DEL_LSP] = "TC ACTION ERR DEL LSP";
    name[RSVP_LASTERR_BAD_NODE] = "BAD NODE";
    name[RSVP_LASTERR_NON_RSVP_CAPABLE_IN_PATH] = "NON-RSVP-CAPABLE IN PATH";
    name[RSVP_LASTERR_LABEL_FAIL] = "LABEL FAIL";
    name[RSVP_LASTERR_ERO_LOOPBACK] = "RSVP ERO contains a loopback address";
}

// A kind that none of the three functions names keeps the null pointer from RSVP_InitLastError, so
// code that prints a name has to allow for null.
void RSVP_InitLastErrorForOrlu(RSVP_LOCAL_DATA_S *local)
{
    const char **name = local->maintain.lastErrName;
    name[RSVP_LASTERR_RECEIEVE_PATHTEAR] = "RSVP RECEIEVE PATHTEAR";
    name[RSVP_LASTERR_TOKEN_EXCEED] = "RSVP TOKEN EXCEED";
    name[RSVP_LASTERR_PSB_REACH_MAX] = "RSVP PSB REACH MAX";
    name[RSVP_LASTERR_HELLO_LOST] = "RSVP HELLO LOST";
    name[RSVP_LASTERR_OUTIF_NON_RSVP_ABILITY] = "OUTIF NON RSVP ABILITY";
    name[RSVP_LASTERR_CHECK_ROUTE_TO_NEXTHOP_FAIL] = "CHECK ROUTE TO NEXTHOP FAIL";
    name[RSVP_LASTERR_IF_NOT_SUPPORT_P2MP] = "RSVP_IF_NOT_SUPPORT_P2MP";
}

// Overwrites the list pointers without freeing what they point at, so it belongs on fresh data or
// after RSVP_FREELastError; otherwise the old records leak.
void RSVP_InitLastError(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_LOCAL_MAINTAIN_S &own = local->maintain;
    std::fill_n(own.lastErrList, RSVP_LASTERR_COUNT, nullptr);
    // Has to come before the three calls below, since it would wipe the names they fill in.
    std::fill_n(own.lastErrName, RSVP_LASTERR_COUNT, nullptr);
    own.lastErrId = RSVP_LASTERR_UNKNOWN_ERROR;
    own.lastErrNode = nullptr;
    RSVP_InitLastErrorForPathErr(local);
    RSVP_InitLastErrorForOtherErr(local);
    RSVP_InitLastErrorForOrlu(local);
}

// Counts the class starts that are not above lastError, and that count is the class.
// RSVP_LASTERR_NO_MATCH_PSB itself gives 1 and a value below it 0; RSVP_LASTERR_PREEMPT is the
// fourth start and gives 4; RSVP_LASTERR_AUTH_ERR and the values above it give 7.
uint32_t RSVP_GetMainErrType(uint32_t lastError)
{
    // The first error of each class but the first: Resv, aging, time-out, label controller, bypass, misorder, other.
    static constexpr uint32_t kClassStarts[] = {
        RSVP_LASTERR_NO_MATCH_PSB, RSVP_LASTERR_DIST_SMOOTH_AGING,   RSVP_LASTERR_INGRESS_LSP_TIME_OUT,
        RSVP_LASTERR_PREEMPT,      RSVP_LASTERR_NO_AVAILABLE_BYPASS, RSVP_LASTERR_TEM_MSG_MISORDER,
        RSVP_LASTERR_AUTH_ERR,
    };
    // A binary search, so kClassStarts has to stay in ascending order of the RSVP_LASTERR_ values.
    // It is upper_bound rather than lower_bound because an error equal to a start belongs to the
    // class it opens.
    return static_cast<uint32_t>(std::ranges::upper_bound(kClassStarts, lastError) - kClassStarts);
}

// Records

static RSVP_LASTERR_NODE_S *AddRecord(uint32_t lastError, RSVP_LOCAL_DATA_S *local)
{
    constexpr RSVP_RING_S kRing{.capacity = 10, .isNewestFirst = true};
    // Indexes the array unchecked; RSVP_RecordLspLastError has already refused values from
    // RSVP_LASTERR_COUNT up. The reference lets a new list be stored straight into its slot.
    RSVP_LASTERR_LIST_S *&list = local->maintain.lastErrList[lastError];
    if (!list) {
        list = RSVP_New<RSVP_LASTERR_LIST_S>(RSVP_MEM_LOG, local);
        if (!list)
            return nullptr;
        RSVP_LIST_INIT(list->records, listNode);
    }
    return RSVP_RingAdd(list->records, kRing, local);
}

void RSVP_RecordLspLastError(uint32_t lastError, uint32_t ifIndex, const RSVP_S2L_LEAF_KEY_S *key, const char *text,
                             RSVP_LOCAL_DATA_S *local)
{
    // An unknown kind is dropped without a trace, since it would index past the end of
    // lastErrList.
    if (RSVP_AnyNull({key, local}) || lastError >= RSVP_LASTERR_COUNT)
        return;
    RSVP_LASTERR_NODE_S *record = AddRecord(lastError, local);
    // Leaving here keeps lastErrId and lastErrNode as they were, so the two still describe the
    // same earlier error.
    if (!record) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to allocate memory.");
        return;
    }
    ZIB_GMT_SystimeGet(&record->time);
    record->ifIndex = ifIndex;
    record->tunnelId = key->tunnelId;
    record->lspId = key->lspId;
    record->sender = key->sender;
    record->destination = key->destination;
    record->cType = key->cType;
    record->subGroupId = key->subLsp.subGroupId;
    record->leafDest = key->subLsp.leafDest;
    // The text is copied without its terminator, which therefore has to come from a buffer zeroed
    // beforehand. Of the 64 bytes, 63 characters may be used; a text of 64 is already too long.
    if (size_t length = text ? std::strlen(text) : 0; length != 0 && length < sizeof(record->text))
        std::memcpy(record->text, text, length);

    // Set once the record is complete. The list discards its oldest records, yet the pointer stays
    // good: it refers to the newest of its list, and the next record added there takes over
    // lastErrNode as well.
    local->maintain.lastErrId = lastError;
    local->maintain.lastErrNode = record;
}

void RSVP_RecordLastError(uint32_t lastError, const char *text, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    // The address of a key is passed and not null, because RSVP_RecordLspLastError ignores a call
    // without a key.
    constexpr RSVP_S2L_LEAF_KEY_S kNoLsp{};
    RSVP_RecordLspLastError(lastError, ifIndex, &kNoLsp, text, local);
}

void RSVP_RecordP2mpError(uint32_t lastError, const RSVP_S2L_LEAF_KEY_S *key, uint32_t ifIndex,
                          RSVP_LOCAL_DATA_S *local)
{
    // With a ten-digit ifIndex the text has 50 characters, so it fits both this buffer and the
    // record uncut.
    char text[RSVP_LASTERR_TEXT_SIZE];
    snprintf_truncated_s(text, sizeof(text), "IfIndex: %u. P2MPTE capability is disabled", ifIndex);
    RSVP_RecordLspLastError(lastError, ifIndex, key, text, local);
}

void RSVP_FREELastError(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    // Taken by reference, so that RSVP_Free gets the address of the slot in the array and not that
    // of a loop copy.
    for (RSVP_LASTERR_LIST_S *&list : local->maintain.lastErrList) {
        if (!list)
            continue;
        RSVP_FreeAll(list->records, local);
        RSVP_Free(&list, local);
    }
    // The latest record was in one of the lists just freed, so the pointer has to go too.
    // lastErrId keeps its value.
    local->maintain.lastErrNode = nullptr;
}

// Down reasons

// clang-format off
#define ERR(name) RSVP_LASTERR_##name
// In each of these maps the position is the index of a down reason within its category and the
// value is the last error, with 0 for an index that has none. Index 4 here gives CSPF_FAIL, for
// example, and index 7 gives 0. A new entry must therefore go at the position of its down reason.
// The sizes are spelled out: an entry left off the end silently becomes 0, while one too many does
// not compile.
const uint32_t g_RsvpPathErrMap[19] = {
    0, ERR(WRONG_L3PID), ERR(WRONG_ERO), ERR(PATH_LOOP), ERR(CSPF_FAIL), ERR(ADMIN_CTRL_FAIL), ERR(QUERY_ROUTE_FAIL),
    0, ERR(NON_RSVP_CAPABLE_IN_PATH), 0, ERR(PSB_REACH_MAX), ERR(TOKEN_REFUSED), ERR(WRONG_XRO),
    ERR(OUTIF_NON_RSVP_ABILITY), ERR(CHECK_ROUTE_TO_NEXTHOP_FAIL), ERR(IF_NOT_SUPPORT_P2MP),
    ERR(PSB_OUT_IF_GRACEFUL_SHUTDOWN), ERR(BAD_NODE), ERR(LABEL_FAIL),
};
const uint32_t g_RsvpResvErrMap[11] = {
    0, 0, ERR(NO_MATCH_PSB), ERR(CONFLICT_STYLE), ERR(RESV_LOOP), ERR(CONNECT_FAIL), 0, ERR(CONFLICT_LABEL), 0,
    ERR(TOKEN_EXCEED), ERR(GRACEFUL_SHUTDOWN_TIMER_DELETE),
};
const uint32_t g_RsvpNbrErrMap[6] = {0, ERR(GR_AGING), 0, 0, ERR(NBR_DELETE), ERR(HELLO_LOST)};
const uint32_t g_RsvpTimerErrMap[5] = {
    0, ERR(PATH_TIME_OUT), ERR(RESV_TIME_OUT), ERR(INGRESS_LSP_TIME_OUT), ERR(DETOUR_LSP_TIME_OUT),
};
// The seven indexes are valid but have no last error, so a lookup passes the range check and
// returns 0.
const uint32_t g_RsvpHaErrMap[7] = {};
const uint32_t g_RsvpLspmErrMap[8] = {0, 0, ERR(FRR_INUSE_UNBIND), ERR(PREEMPT), 0, 0, 0, ERR(LSC_SMOOTH_ERR)};
const uint32_t g_RsvpAuthErrMap[3] = {0, ERR(AUTH_ERR), 0};
const uint32_t g_RsvpDsteErrMap[2] = {0, ERR(WRONG_CLASSTYPE)};
const uint32_t g_RsvpBkgdErrMap[15] = {
    0, 0, ERR(TEAR_ALL), 0, 0, 0, 0, ERR(INTERFACE_DOWN), 0, ERR(INTERFACE_DISABLED), ERR(BKG_DSTE_DELETE), 0, 0, 0,
    ERR(BKG_P2MP_DELETE),
};
const uint32_t g_RsvpAgingErrMap[4] = {0, ERR(DIST_SMOOTH_AGING), ERR(TEM_SMOOTH_AGING), 0};
const uint32_t g_RsvpFrrErrMap[7] = {
    0, ERR(NO_AVAILABLE_BYPASS), ERR(NO_MATCHED_BYPASS), ERR(CSPF_FLOODING), ERR(REQUEST_BIND_FAIL),
    ERR(FRR_SWITCH_OK), ERR(FRR_SWITCH_FAIL),
};
const uint32_t g_RsvpMsgErrMap[5] = {
    0, ERR(TEM_MSG_MISORDER), ERR(HAI_MSG_MISORDER), ERR(DI_MSG_MISORDER), ERR(LSC_MSG_MISORDER),
};
const uint32_t g_RsvpOtherErrMap[11] = {
    0, 0, 0, ERR(BACKUP_RESTART_ABNORMAL), ERR(LSRIDADDR_CONFILICT), ERR(SOCKET_CREATE_FAIL),
    ERR(SOCKET_REGISTER_FAIL), ERR(CREATE_HELLO_JOB_FAIL), ERR(IMPLICIT_TEARDOWN), ERR(RESERVED_63),
    ERR(TC_ACTION_ERR_DEL_LSP),
};
#undef ERR
// clang-format on

const std::span<const uint32_t> g_RsvpLastErrTable[RSVP_DOWN_CATEGORIES] = {
    g_RsvpPathErrMap, g_RsvpResvErrMap, g_RsvpNbrErrMap,   g_RsvpTimerErrMap, g_RsvpHaErrMap,
    g_RsvpLspmErrMap, g_RsvpAuthErrMap, g_RsvpDsteErrMap,  g_RsvpBkgdErrMap,  g_RsvpAgingErrMap,
    g_RsvpFrrErrMap,  g_RsvpMsgErrMap,  g_RsvpOtherErrMap,
};

// The caller has to split the down reason first. For 0x00030002 the category is 3 and the index 2,
// which selects g_RsvpTimerErrMap and in it RSVP_LASTERR_RESV_TIME_OUT.
uint32_t RSVP_GetLastErrorIdByDownReason(uint32_t category, uint32_t index, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_LASTERR_UNKNOWN_ERROR;
    // The category is tested first, since the size of a map can be read only once the category is
    // known to lie within the table.
    if (category >= RSVP_DOWN_CATEGORIES || index >= g_RsvpLastErrTable[category].size()) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Get last error ID, invalid type = %u, index = %u.", category, index);
        return RSVP_LASTERR_UNKNOWN_ERROR;
    }
    uint32_t lastError = g_RsvpLastErrTable[category][index];
    RSVP_TRACE(RSVP_DBG_EVENT, "Get last error ID, type = %u, index = %u, lastErrId = %u.", category, index, lastError);
    return lastError;
}
