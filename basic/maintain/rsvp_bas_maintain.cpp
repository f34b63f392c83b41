// Counts the messages of each interface and each cache, on the path of every packet, and keeps the last traces of
// caches that have gone. rsvp_bas_maintain_stat writes the instance's own counters to the log.
#include "basic/maintain/rsvp_bas_maintain.h"

#include <algorithm>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/maintain/rsvp_bas_black_box.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/maintain/rsvp_bas_fm.h"
#include "basic/maintain/rsvp_bas_ring.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/maintain/rsvp_cor_msg.h"
#include "include/rsvp_count.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_log.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_if_stat.h"
#include "include/rsvp_type_instance.h"
#include "platform/channel.h"

// Keeps the traffic counters of interfaces and caches, a ring of traces of released caches, and
// the routines that reset or free the instance's maintenance data. Interface counting finds the
// statistics block by interface index, adds to a total and then picks the counter for the message
// type: Path and Resv go straight to named fields, other types through kCounters. The cache
// routines write into the cache itself until RSVP_RecordCacheLastRecord copies its identity and
// update times to local->maintain, so that call must come while the cache is still readable. With
// a null pointer or a missing entry nothing is counted.
static constexpr RSVP_SOURCE_S kSource{1030, "rsvp_bas_maintain"};

// Interfaces

using STAT = RSVP_IFENTRY_STAT_INFO_S;

// Pointers to members let one table serve any statistics block. A null pointer means that the type
// has no such counter, so it must be tested before use.
struct COUNTER_ROW_S {
    uint32_t msgType;
    RSVP_IF_MSG_COUNT_S STAT::*messages; // Path and Resv have counters of another shape
    RSVP_IF_RETRANS_COUNT_S STAT::*retrans;
};
// clang-format off
static constexpr COUNTER_ROW_S kCounters[] = {
    {RSVP_MSG_PATH,          nullptr,          &STAT::retransPath},
    {RSVP_MSG_RESV,          nullptr,          &STAT::retransResv},
    {RSVP_MSG_SREFRESH,      &STAT::srefresh,  &STAT::retransSrefresh},
    {RSVP_MSG_ACK,           &STAT::ack,       nullptr},
    {RSVP_MSG_PATHERR,       &STAT::pathErr,   &STAT::retransPathErr},
    {RSVP_MSG_RESVERR,       &STAT::resvErr,   &STAT::retransResvErr},
    {RSVP_MSG_PATHTEAR,      &STAT::pathTear,  &STAT::retransPathTear},
    {RSVP_MSG_RESVTEAR,      &STAT::resvTear,  &STAT::retransResvTear},
    {RSVP_MSG_RESVCONF,      &STAT::resvConf,  &STAT::retransResvConf},
    {RSVP_MSG_NOTIFY,        &STAT::notify,    &STAT::retransNotify},
    {RSVP_MSG_CHALLENGE,     &STAT::challenge, nullptr},
    {RSVP_MSG_RESPONSE,      &STAT::response,  nullptr},
    {RSVP_MSG_RECOVERY_PATH, nullptr,          &STAT::retransRecoveryPath},
};
// clang-format on

static COUNTER_ROW_S CountersOf(uint32_t msgType)
{
    // A type without a row, 255 for instance, yields an empty row with both pointers null. Callers
    // can then treat it like a type that has a row but lacks the counter they want.
    const COUNTER_ROW_S *row = std::ranges::find(kCounters, msgType, &COUNTER_ROW_S::msgType);
    return row != std::end(kCounters) ? *row : COUNTER_ROW_S{};
}

void RSVP_RecodeInterfaceRecvPacket(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    STAT *stat = RSVP_GetIfentryStatInfoByIfIndex(ifIndex, local);
    if (!stat)
        return;
    // The total goes up before the type is looked at, so it includes hello and unknown types as
    // well. A received RSVP_MSG_RECOVERY_PATH has a row, but with null messages, and therefore
    // ends in otherReceived.
    RSVP_CountUp(stat->all.received);
    if (msgType == RSVP_MSG_PATH)
        RSVP_CountUp(stat->pathReceived);
    else if (msgType == RSVP_MSG_RESV)
        RSVP_CountUp(stat->resvReceived);
    else if (auto messages = CountersOf(msgType).messages)
        RSVP_CountUp((stat->*messages).received);
    else if (msgType != RSVP_MSG_HELLO) // hello tells requests from acknowledgements, and counts them itself
        RSVP_CountUp(stat->otherReceived);
}

void RSVP_RecodeInterfaceSendPacket(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    STAT *stat = RSVP_GetIfentryStatInfoByIfIndex(ifIndex, local);
    if (!stat)
        return;
    // Unlike the receiving side, this one has no counter for the rest: a sent hello,
    // RSVP_MSG_RECOVERY_PATH or unknown type shows up in the total alone.
    RSVP_CountUp(stat->all.sent);
    if (msgType == RSVP_MSG_PATH)
        RSVP_CountUp(stat->pathSent);
    else if (msgType == RSVP_MSG_RESV)
        RSVP_CountUp(stat->resvSent);
    else if (auto messages = CountersOf(msgType).messages)
        RSVP_CountUp((stat->*messages).sent);
}

void RSVP_RecodeInterfaceSendPacketFailed(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    STAT *stat = RSVP_GetIfentryStatInfoByIfIndex(ifIndex, local);
    if (!stat)
        return;
    RSVP_CountUp(stat->all.sent);
    // Failures are told apart for Path and Resv alone. The table is not consulted, so a failed
    // PathTear leaves no mark by type.
    if (msgType == RSVP_MSG_PATH)
        RSVP_CountUp(stat->pathSendFail);
    else if (msgType == RSVP_MSG_RESV)
        RSVP_CountUp(stat->resvSendFail);
}

// 'which' picks sent or acknowledged inside the block that the table gives, so both public
// counters share the checks and the lookup.
static void CountRetrans(uint32_t msgType, RSVP_IFENTRY_S *ifEntry, uint32_t RSVP_IF_RETRANS_COUNT_S::*which)
{
    // Two calls are needed: the list of a single call would read ifEntry->statInfo before ifEntry
    // had been tested, while || stops at the first null.
    if (RSVP_AnyNull({ifEntry}) || RSVP_AnyNull({ifEntry->statInfo}))
        return;
    // The operators group from the left: ->* selects the block of the type and .* the field in it.
    // For RSVP_MSG_SREFRESH and 'sent' this is statInfo->retransSrefresh.sent.
    if (auto retrans = CountersOf(msgType).retrans)
        RSVP_CountUp(ifEntry->statInfo->*retrans.*which);
}

void RSVP_IncreaseInterfaceRetransPktSendNum(uint32_t msgType, RSVP_IFENTRY_S *ifEntry)
{
    CountRetrans(msgType, ifEntry, &RSVP_IF_RETRANS_COUNT_S::sent);
}

void RSVP_IncreaseInterfaceRetransAckPktNum(uint32_t msgType, RSVP_IFENTRY_S *ifEntry)
{
    CountRetrans(msgType, ifEntry, &RSVP_IF_RETRANS_COUNT_S::acknowledged);
}

void RSVP_RecodeInterfaceRetransPacket(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    // The total sits in the statistics block, while the share by type is reached through the
    // interface entry, hence two lookups with the same index. A type without a retransmission
    // counter, such as RSVP_MSG_ACK, adds to the total alone.
    if (STAT *stat = RSVP_GetIfentryStatInfoByIfIndex(ifIndex, local)) {
        RSVP_CountUp(stat->retransAll.sent);
        RSVP_IncreaseInterfaceRetransPktSendNum(msgType, RSVP_FindIfEntry(ifIndex, local));
    }
}

void RSVP_RecodeInterfaceRetransAckPacket(uint32_t ifIndex, uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    if (STAT *stat = RSVP_GetIfentryStatInfoByIfIndex(ifIndex, local)) {
        RSVP_CountUp(stat->retransAll.acknowledged);
        RSVP_IncreaseInterfaceRetransAckPktNum(msgType, RSVP_FindIfEntry(ifIndex, local));
    }
}

// Caches

static bool IsSendCache(const RSVP_CACHE_S *cache)
{
    return cache->type == RSVP_CACHE_PATH_SEND || cache->type == RSVP_CACHE_RESV_SEND;
}

void RSVP_RecodeLspPacketInfo(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    // The type must be checked first: below, what is neither a sending cache nor
    // RSVP_CACHE_PATH_RECV counts as a received Resv, and an unknown type would end up there.
    if (RSVP_AnyNull({cache, local}) || !RSVP_IsCacheType(cache->type))
        return;
    RSVP_CACHE_COUNT_S &count = cache->count;
    if (IsSendCache(cache)) {
        RSVP_CountUp(count.sent);
        RSVP_CountUp(cache->type == RSVP_CACHE_PATH_SEND ? count.pathSent : count.resvSent);
    } else {
        RSVP_CountUp(count.received);
        RSVP_CountUp(cache->type == RSVP_CACHE_PATH_RECV ? count.pathReceived : count.resvReceived);
    }
}

void RSVP_RecordCacheUpdateTime(RSVP_CACHE_S *cache)
{
    // Uses the type of the array without reading through the pointer, so it may stand before the
    // null check.
    constexpr uint32_t kSlots = std::extent_v<decltype(cache->updateTimes)>;
    if (RSVP_AnyNull({cache}))
        return;
    // nextUpdate names the slot to overwrite, which holds the oldest time once the ring has
    // filled. With six slots, 5 is followed by (5 + 1) % 6 = 0. It must stay below kSlots, as it
    // serves as an index before it is wrapped.
    cache->updateTimes[cache->nextUpdate] = QOD_MsSince1970();
    cache->nextUpdate = static_cast<uint8_t>((cache->nextUpdate + 1) % kSlots);
}

void RSVP_RecordCacheLastRecord(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    constexpr RSVP_RING_S kRing{.capacity = 1024, .isNewestFirst = true};
    if (RSVP_AnyNull({cache, local}))
        return;
    // The number has to be read before RSVP_RingAdd changes the list. The newest record is at the
    // front, and numbering goes on past the capacity: 1024 is followed by 1025, though the ring is
    // limited to 1024 records. An empty list starts at 1, also after RSVP_FreeCacheLastRecord.
    const RSVP_CACHE_LAST_RECORD_S *newest = RSVP_ListFirst(local->maintain.cacheLastList);
    const uint32_t number = newest ? newest->number + 1 : 1;
    RSVP_CACHE_LAST_RECORD_S *record = RSVP_RingAdd(local->maintain.cacheLastList, kRing, local);
    if (!record) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to allocate memory.");
        return;
    }
    record->number = number;
    record->tunnelId = cache->sessionKey.tunnelId;
    record->lspId = cache->key.sender.lspId;
    record->tunnelExtId = cache->sessionKey.tunnelExtId;
    record->destination = cache->sessionKey.destination;
    record->type = cache->type;
    record->ifIndex = IsSendCache(cache) ? cache->outIfIndex : cache->inIfIndex;
    ZIB_GMT_SystimeGet(&record->releaseTime);
    // The position nextUpdate is not copied, so the order of the slots does not tell which time is
    // the latest; the values do. The assertion stops the build if one array is resized without the
    // other, which could let the copy run past the record or leave slots unset.
    static_assert(sizeof(record->updateTimes) == sizeof(cache->updateTimes));
    std::ranges::copy(cache->updateTimes, record->updateTimes);
}

void RSVP_FreeCacheLastRecord(RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}))
        RSVP_FreeAll(local->maintain.cacheLastList, local);
}

// The instance

void RSVP_InitFlowStat(RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kStart = 0xFAFAFAFA;
    constexpr uint32_t kEnd = 0xFBFBFBFB;
    constexpr uint32_t kFirstSeparator = 0xFFFFFF01; // the others count up from it
    static constexpr uint32_t kSeparatorWords[] = {34,  58,  77,  94,  114, 145, 156, 160, 165, 171,
                                                   175, 177, 190, 196, 200, 244, 246, 259, 274};
    if (RSVP_AnyNull({local}))
        return;
    // Clearing comes first, since it covers the marker words too and would wipe them if it came
    // later.
    std::ranges::fill(local->maintain.flowStat, 0);
    uint32_t *words = local->maintain.flowStat;
    words[0] = kStart;
    uint32_t separator = kFirstSeparator;
    // The nineteen separators run from 0xFFFFFF01 at word 34 to 0xFFFFFF13 at word 274. Their
    // positions are tied to the layout of flowStat: a counter stored at one of these words would
    // overwrite its marker.
    for (uint32_t word : kSeparatorWords)
        words[word] = separator++;
    words[RSVP_FLOW_STAT_WORDS - 1] = kEnd;
}

static void ResetChannelStatistics(MmgrInst *inst, RSVP_LOCAL_DATA_S *local)
{
    if (inst)
        APPMMGR_ResetStatisticInfo(inst, local);
}

uint32_t RSVP_ClearTeStatistics(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    local->backup.masterCnt = {};
    local->backup.slaveCnt = {};
    ResetChannelStatistics(local->backup.haiInst, local);
    // The message counters of a peer and the statistics of its channel are separate, and both are
    // reset. A peer without a channel still has its message counters cleared.
    for (RSVP_PEER_S *peer : {&local->peers.tem, &local->peers.lsc, &local->peers.cspf, &local->peers.rm}) {
        peer->msgCnt = {};
        ResetChannelStatistics(peer->inst, local);
    }
    ResetChannelStatistics(local->bfd.bfdInst, local);
    ResetChannelStatistics(local->peers.gfd.inst, local);
    for (RSVP_DI_RSVP_CB_S &instance : local->peers.rsvpList) {
        instance.msgCnt = {};
        ResetChannelStatistics(instance.inst, local);
    }
    return RSVP_OK;
}

void RSVP_FreeMaintainRecords(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_DestroyEvtLogTree(local);
    RSVP_DeInitBlackBoxInfo(local);
    RSVP_AlarmDeinit(local);
    RSVP_HistoryAlarmDestroy(local);
    RSVP_FREELastError(local);
    // The two plain record lists are emptied by RSVP_FreeAll, this one directly and that of the
    // caches through RSVP_FreeCacheLastRecord. The other stores have release calls of their own.
    RSVP_FreeAll(local->maintain.errPktList, local);
    RSVP_DeinitMsgRecord(local);
    RSVP_FreeCacheLastRecord(local);
}
