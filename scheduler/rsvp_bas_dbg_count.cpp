/*
 * Counts RSVP messages by type, counts the blocks tied to a neighbour, and turns backup and
 * smoothing states into display codes and texts. Each message operation picks one group inside
 * local->intake, by P2P or P2MP and by direction or retransmission, and passes it to CountMsg with
 * the table that fits the group's struct. CountMsg raises the total and searches the table; its
 * answer lets the P2P operations treat types without a row further. Operations that get a null
 * pointer return without touching counters or outputs, so callers set their outputs beforehand.
 */
#include "scheduler/rsvp_bas_dbg_count.h"

#include <iterator>

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_local.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "platform/text.h"

// Message types with a counter of their own in every group. Of the others a Bundle and a Hello raise the total alone.
template <class Count> struct COUNTER_S {
    // A row ties a type to a pointer to member, so one table serves each group of the same struct,
    // whichever instance is passed in.
    uint8_t msgType;
    uint32_t Count::*counter;
};
// Notify has no row here although the struct has a counter for it. The P2P operations raise that
// counter themselves, while in the P2MP groups a Notify shows in the total alone. A row added here
// would change the P2MP counts too.
static constexpr COUNTER_S<RSVP_PKT_COUNT_S> kPktCounters[] = {
    {RSVP_MSG_PATH, &RSVP_PKT_COUNT_S::path},         {RSVP_MSG_RESV, &RSVP_PKT_COUNT_S::resv},
    {RSVP_MSG_PATHERR, &RSVP_PKT_COUNT_S::pathErr},   {RSVP_MSG_RESVERR, &RSVP_PKT_COUNT_S::resvErr},
    {RSVP_MSG_PATHTEAR, &RSVP_PKT_COUNT_S::pathTear}, {RSVP_MSG_RESVTEAR, &RSVP_PKT_COUNT_S::resvTear},
    {RSVP_MSG_RESVCONF, &RSVP_PKT_COUNT_S::resvConf}, {RSVP_MSG_ACK, &RSVP_PKT_COUNT_S::ack},
    {RSVP_MSG_SREFRESH, &RSVP_PKT_COUNT_S::srefresh}, {RSVP_MSG_CHALLENGE, &RSVP_PKT_COUNT_S::challenge},
    {RSVP_MSG_RESPONSE, &RSVP_PKT_COUNT_S::response}, {RSVP_MSG_RECOVERY_PATH, &RSVP_PKT_COUNT_S::recoveryPath},
};
// Here Notify has a row, so P2P and P2MP retransmissions treat it alike. A type without a row,
// such as Ack, would raise the total alone.
static constexpr COUNTER_S<RSVP_RETRANS_COUNT_S> kRetransCounters[] = {
    {RSVP_MSG_PATH, &RSVP_RETRANS_COUNT_S::path},
    {RSVP_MSG_RESV, &RSVP_RETRANS_COUNT_S::resv},
    {RSVP_MSG_RESVCONF, &RSVP_RETRANS_COUNT_S::resvConf},
    {RSVP_MSG_PATHERR, &RSVP_RETRANS_COUNT_S::pathErr},
    {RSVP_MSG_RESVERR, &RSVP_RETRANS_COUNT_S::resvErr},
    {RSVP_MSG_PATHTEAR, &RSVP_RETRANS_COUNT_S::pathTear},
    {RSVP_MSG_RESVTEAR, &RSVP_RETRANS_COUNT_S::resvTear},
    {RSVP_MSG_SREFRESH, &RSVP_RETRANS_COUNT_S::srefresh},
    {RSVP_MSG_RECOVERY_PATH, &RSVP_RETRANS_COUNT_S::recoveryPath},
    {RSVP_MSG_NOTIFY, &RSVP_RETRANS_COUNT_S::notify},
};

// Raises the total and, when the type has one, its counter. True when it has.
template <class Count, size_t Rows>
static bool CountMsg(Count &count, const COUNTER_S<Count> (&rows)[Rows], uint32_t msgType)
{
    // The total goes up before the search, so it also covers types that no row names. It can
    // therefore exceed the sum of the single counters.
    RSVP_CountUp(count.total);
    for (const COUNTER_S<Count> &row : rows) {
        if (row.msgType != msgType)
            continue;
        RSVP_CountUp(count.*row.counter);
        return true;
    }
    return false;
}

void RSVP_IncrP2pPktRcvNo(uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_PKT_COUNT_S &count = local->intake.p2pCount.received;
    // CountMsg has raised the total by now, so the branches below add only the counter of the
    // type. A Notify gives total +1 and notify +1, a Hello total +1 alone, and an unknown type
    // total +1 and other +1.
    if (CountMsg(count, kPktCounters, msgType))
        return;
    if (msgType == RSVP_MSG_NOTIFY)
        RSVP_CountUp(count.notify);
    else if (msgType != RSVP_MSG_BUNDLE && msgType != RSVP_MSG_HELLO)
        RSVP_CountUp(count.other);
}

void RSVP_IncrP2mpPktRcvNo(uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    // The answer is dropped on purpose: in this group a type without a row leaves its trace in the
    // total only.
    if (!RSVP_AnyNull({local}))
        CountMsg(local->intake.p2mpCount.received, kPktCounters, msgType);
}

// A Path for a neighbour that restarts counts on its own.
static bool CountSent(RSVP_PKT_COUNT_S &count, uint32_t msgType, const RSVP_CACHE_S *cache)
{
    // Without a cache, or with one that is not marked, a Path counts like the other types. A
    // marked one raises grPath instead of path, so path and grPath together give the Paths sent,
    // and the total still rises by one.
    if (msgType != RSVP_MSG_PATH || !cache || cache->isMarked == 0)
        return CountMsg(count, kPktCounters, msgType);
    RSVP_CountUp(count.total);
    RSVP_CountUp(count.grPath);
    return true;
}

void RSVP_IncrP2pPktSndNo(uint32_t msgType, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_PKT_COUNT_S &count = local->intake.p2pCount.sent;
    // Unlike on the receiving side, an unknown type does not raise 'other' here; it stays visible
    // as a total above the sum of the counters.
    if (!CountSent(count, msgType, cache) && msgType == RSVP_MSG_NOTIFY)
        RSVP_CountUp(count.notify);
}

void RSVP_IncrP2mpPktSndNo(uint32_t msgType, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}))
        CountSent(local->intake.p2mpCount.sent, msgType, cache);
}

void RSVP_IncrP2pRetransSndNo(uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}))
        CountMsg(local->intake.p2pCount.retransSent, kRetransCounters, msgType);
}

void RSVP_IncrP2mpRetransSndNo(uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}))
        CountMsg(local->intake.p2mpCount.retransSent, kRetransCounters, msgType);
}

void RSVP_IncrP2pRetransAckNo(uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}))
        CountMsg(local->intake.p2pCount.retransAcked, kRetransCounters, msgType);
}

void RSVP_IncrP2mpRetransAckNo(uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}))
        CountMsg(local->intake.p2mpCount.retransAcked, kRetransCounters, msgType);
}

// Blocks of a neighbour

void RSVP_GetPsbNumber(const RSVP_NBR_S *nbr, uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, count, local}))
        return;
    *count = nbr->upPsbNum; // a block that goes leaves its neighbours first
}

void RSVP_GetRsbNumber(const RSVP_NBR_S *nbr, uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, count, local}))
        return;
    *count = 0;
    // The tree holds keys, not blocks, so each key is looked up. A key without a block adds 0, as
    // does a block that is not connected: three nodes, one without a block and one not connected,
    // give 1.
    for (const RSVP_PSB_NBR_NODE_S &node : nbr->downPsbTree) {
        const RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&node.psbKey, local);
        *count += psb && RSVP_IsPsbConnectSuccess(psb) != 0;
    }
}

// States

void RSVP_GetBackupCommState(uint32_t nsrState, uint32_t *code, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({code, local}))
        return;
    switch (nsrState) {
    // The code keeps what the caller put there, both for state 0 and for a state that ends in the
    // assertion below.
    case 0:
        return;
    case RSVP_NSR_NOT_PROTECT:
        *code = RSVP_BACKUP_NOT_PROTECT;
        return;
    case RSVP_NSR_WAIT_BEGIN_ACK:
        *code = RSVP_BACKUP_WAIT_BATCH_BAK_ACK;
        return;
    // One internal state has two display codes: a batch that runs while isVerifying is 1 shows as
    // verification, otherwise as batch backup.
    case RSVP_NSR_BATCH:
        *code = local->backup.isVerifying == 1 ? RSVP_BACKUP_VERIFY : RSVP_BACKUP_BATCH_BAK;
        return;
    case RSVP_NSR_WAIT_END_ACK:
        *code = RSVP_BACKUP_WAIT_END_ACK;
        return;
    case RSVP_NSR_PROTECT:
        *code = RSVP_BACKUP_PROTECT;
        return;
    case RSVP_NSR_REQ_VERIFY:
        *code = RSVP_BACKUP_REQ_VERIFY;
        return;
    default:
        RSVP_ASSERT("unknown backup state %u", nsrState);
    }
}

static const char *BackupText(uint32_t code)
{
    // NORMAL, INIT and STALE are named here though RSVP_GetBackupCommState does not yield them.
    // The codes have gaps, hence a switch and not an array; 0 and the values in the gaps give
    // INVALID.
    switch (code) {
    case RSVP_BACKUP_NORMAL:
        return "NORMAL";
    case RSVP_BACKUP_INIT:
        return "INIT";
    case RSVP_BACKUP_STALE:
        return "STALE";
    case RSVP_BACKUP_WAIT_BATCH_BAK_ACK:
        return "WAIT_BATCH_BAK_ACK";
    case RSVP_BACKUP_WAIT_END_ACK:
        return "WAIT_END_ACK";
    case RSVP_BACKUP_BATCH_BAK:
        return "BATCH_BAK";
    case RSVP_BACKUP_REQ_VERIFY:
        return "REQ_VERIFY";
    case RSVP_BACKUP_VERIFY:
        return "VERIFY";
    case RSVP_BACKUP_PROTECT:
        return "PROTECT";
    case RSVP_BACKUP_NOT_PROTECT:
        return "NOT_PROTECT";
    default:
        return "INVALID";
    }
}

void RSVP_ParseHaNsrSmthStateString(uint32_t code, char *text)
{
    if (!RSVP_AnyNull({text}))
        snprintf_truncated_s(text, RSVP_STATE_TEXT_SIZE, "%s", BackupText(code));
}

void RSVP_ParseActiveSmthStateString(uint32_t state, char *text)
{
    static constexpr const char *kTexts[] = {
        "STATE_INVALID", // there is no state 0
        "INIT",          "SMOOTH_BEGINING",     "SMOOTHING", "SMOOTH_ENDING", "VERIFICATION_BEGINING",
        "VERIFING",      "VERIFICATION_ENDING", "NORMAL",
    };
    // The state is the index, so the order of the texts must follow the state numbers. With nine
    // entries, 8 gives NORMAL, while 9 and above fall back to entry 0. The caller's buffer must
    // hold RSVP_STATE_TEXT_SIZE bytes.
    if (!RSVP_AnyNull({text}))
        snprintf_truncated_s(text, RSVP_STATE_TEXT_SIZE, "%s", kTexts[state < std::size(kTexts) ? state : 0]);
}
