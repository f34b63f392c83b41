// The records of the instance that the generic debug library shows byte for byte: how it walks, finds and names them.
// Secrets lie behind pointers, which it does not follow; the one that does not is wiped from a copy.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <iterator>

#include "basic/display_lsp/rsvp_bas_smp_cache.h"
#include "basic/maintain/rsvp_bas_gendbg_state.h"
#include "basic/maintain/rsvp_bas_maintain.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_auth.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_session.h"
#include "include/rsvp_type_srefresh.h"
#include "platform/channel.h"
#include "platform/maintenance.h"

static constexpr RSVP_SOURCE_S kSource{1254, "rsvp_bas_gendbg"};

template <class T> static uint32_t Answer(void **elem, uint32_t *len, const T *found)
{
    *elem = const_cast<T *>(found);
    *len = found ? sizeof(T) : 0;
    return RSVP_OK;
}

// Trees, which are walked alike

static auto &Sessions(RSVP_LOCAL_DATA_S *local)
{
    return local->model.sessionTree;
}
static auto &Neighbours(RSVP_LOCAL_DATA_S *local)
{
    return local->model.nbrTree;
}
static auto &Interfaces(RSVP_LOCAL_DATA_S *local)
{
    return local->interface.ifTree;
}
static auto &Addresses(RSVP_LOCAL_DATA_S *local)
{
    return local->interface.addrTree;
}
static auto &ProtectedInterfaces(RSVP_LOCAL_DATA_S *local)
{
    return local->bypass.protIfTree;
}
static auto &Bypasses(RSVP_LOCAL_DATA_S *local)
{
    return local->bypass.bypassTree;
}

// The one after the element, or after the key of one that may have gone.
template <class Elem, class Key>
static Elem *Following(const RSVP_TREE_S<Elem, Key> &tree, void *elem, const void *key, uint32_t byKey)
{
    if (!byKey)
        return elem ? RSVP_TreeNext(tree, static_cast<Elem *>(elem)) : nullptr;
    Key last;
    std::memcpy(&last, key, sizeof(last));
    Elem *next = RSVP_TreeFindOrNext(tree, last);
    return next && tree.info->compare(&RSVP_TreeKey(tree, next), &last) == 0 ? RSVP_TreeNext(tree, next) : next;
}

template <auto Tree> static uint32_t First(void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *local)
{
    return Answer(elem, len, RSVP_TreeFirst(Tree(local)));
}
template <auto Tree>
static uint32_t Next(void **elem, uint32_t *len, const void *key, uint32_t byKey, RSVP_LOCAL_DATA_S *local)
{
    return Answer(elem, len, Following(Tree(local), *elem, key, byKey));
}
template <class Elem, auto Member> static uint32_t KeyOf(const void *elem, void *key, uint16_t *len, const void *)
{
    const auto &own = static_cast<const Elem *>(elem)->*Member;
    std::memcpy(key, &own, sizeof(own));
    *len = sizeof(own);
    return RSVP_OK;
}

// Elements that the request names by words

static const uint32_t *WordsOf(const void *params)
{
    return static_cast<const uint32_t *>(params);
}

template <auto Tree>
static uint32_t ByNumber(const void *params, uint32_t, void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *local)
{
    return Answer(elem, len, RSVP_TreeFind(Tree(local), *WordsOf(params)));
}

static RSVP_SESSION_KEY_S SessionKeyOf(const void *params)
{
    const uint32_t *words = WordsOf(params);
    return {.cType = RSVP_SESSION_P2P,
            .destination = words[0],
            .tunnelId = static_cast<uint16_t>(words[1]),
            .tunnelExtId = words[2]};
}
template <auto Tree>
static uint32_t BySession(const void *params, uint32_t, void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *local)
{
    return Answer(elem, len, RSVP_TreeFind(Tree(local), SessionKeyOf(params)));
}

static const RSVP_PSB_S *FindPsb(const void *params, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t *words = WordsOf(params);
    const RSVP_SESSIONENTRY_S *session = RSVP_TreeFind(Sessions(local), SessionKeyOf(params));
    const RSVP_LSP_NODE_S *lsp = session ? RSVP_TreeFind(session->lspTree, static_cast<uint16_t>(words[3])) : nullptr;
    return lsp ? RSVP_TreeFind(lsp->psbTree, RSVP_S2L_SUB_LSP_KEY_S{.leafDest = words[0]}) : nullptr;
}
static uint32_t Psb(const void *params, uint32_t, void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *local)
{
    return Answer(elem, len, FindPsb(params, local));
}
template <auto Member>
static uint32_t OfPsb(const void *params, uint32_t, void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_S *psb = FindPsb(params, local);
    return psb ? Answer(elem, len, psb->*Member) : RSVP_OK;
}

static uint32_t Cache(const void *params, uint32_t, void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t *words = WordsOf(params);
    const RSVP_SESSIONENTRY_S *session = RSVP_TreeFind(Sessions(local), SessionKeyOf(params));
    if (!session)
        return RSVP_OK;
    const RSVP_PSB_S *psb = FindPsb(params, local); // it knows the key of what it sends
    const RSVP_CACHE_NAME_S name{
        .type = words[4],
        .sender = {.cType = RSVP_SENDER_P2P, .sender = words[2], .lspId = static_cast<uint16_t>(words[3])},
        .leaf = words[0],
        .resvSendKey = {{psb ? psb->resvSubGroupId : 0, local->RsvpPid}}};
    return Answer(elem, len, RSVP_FindCacheOfSender(*session, name));
}

// Neighbours: by both addresses, or all of one address

static RSVP_NBR_S *FindNbr(const void *params, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_NBR_KEY_S key{.localAddr = WordsOf(params)[1], .nbrAddr = WordsOf(params)[0]};
    return key.localAddr != 0 ? RSVP_TreeFind(Neighbours(local), key) : RSVP_TreeFindOrNext(Neighbours(local), key);
}
static uint32_t Nbr(const void *params, uint32_t, void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *local)
{
    return Answer(elem, len, FindNbr(params, local));
}
static uint32_t NextNbr(const void *params, uint32_t, void **elem, uint32_t *len, const void *key, uint32_t byKey,
                        RSVP_LOCAL_DATA_S *local)
{
    const RSVP_NBR_S *next = WordsOf(params)[1] == 0 ? Following(Neighbours(local), *elem, key, byKey) : nullptr;
    return Answer(elem, len, next && next->key.nbrAddr == WordsOf(params)[0] ? next : nullptr);
}
template <auto Member>
static uint32_t OfNbr(const void *params, uint32_t, void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_NBR_S *nbr = FindNbr(params, local);
    return nbr ? Answer(elem, len, nbr->*Member) : RSVP_OK;
}

static uint32_t FreeCopy(void **block)
{
    if (*block)
        RSVP_Free(block, nullptr);
    return RSVP_OK;
}

static uint32_t NbrKeys(const void *params, uint32_t, void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_NBR_S *nbr = FindNbr(params, local);
    auto *copy = nbr && nbr->cfgAuth ? RSVP_New<RSVP_CFG_AUTH_S>(RSVP_MEM_LOG, local) : nullptr;
    if (!copy)
        return RSVP_OK;
    *copy = *nbr->cfgAuth;
    std::ranges::fill(copy->keyText, '\0');
    return Answer(elem, len, copy);
}

// Interfaces that a bypass protects: one, or all

static uint32_t BypassInterface(const void *params, uint32_t, void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_BYPASS_TUNNEL_S *bypass = RSVP_TreeFind(Bypasses(local), SessionKeyOf(params));
    if (!bypass)
        return RSVP_OK;
    const uint32_t ifIndex = WordsOf(params)[3];
    return Answer(elem, len,
                  ifIndex != 0 ? RSVP_TreeFind(bypass->protIfTree, ifIndex) : RSVP_TreeFirst(bypass->protIfTree));
}
static uint32_t NextBypassInterface(const void *params, uint32_t, void **elem, uint32_t *len, const void *key,
                                    uint32_t byKey, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_BYPASS_TUNNEL_S *bypass = RSVP_TreeFind(Bypasses(local), SessionKeyOf(params));
    const bool isOne = WordsOf(params)[3] != 0;
    return Answer(elem, len, bypass && !isOne ? Following(bypass->protIfTree, *elem, key, byKey) : nullptr);
}

// Channels

static MmgrInst *FindChannel(uint32_t kind, uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_LOCAL_PEERS_S &peers = local->peers;
    MmgrInst *const channels[] = {nullptr,         local->backup.haiInst, peers.ifm.inst,
                                  peers.cspf.inst, peers.lsc.inst,        peers.tem.inst};
    if (kind < std::size(channels))
        return channels[kind];
    for (const RSVP_DI_RSVP_CB_S &instance : peers.rsvpList)
        if (kind == std::size(channels) && instance.pid == pid)
            return instance.inst;
    return nullptr;
}
static uint32_t Channel(const void *params, uint32_t, void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *local)
{
    MmgrInst *channel = FindChannel(WordsOf(params)[0], WordsOf(params)[1], local);
    auto *info = channel ? RSVP_New<MmgrInfo>(RSVP_MEM_LOG, local) : nullptr;
    if (!info)
        return RSVP_OK;
    APPMMGR_GetInstanceInfo(info, channel, local);
    return Answer(elem, len, info);
}

static uint32_t Own(void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *local)
{
    return Answer(elem, len, local);
}

// clang-format off
static constexpr GENDBG_ROW_S kRows[] = {
    {1,   First<Sessions>,            Next<Sessions>,            BySession<Sessions>,           nullptr, KeyOf<RSVP_SESSIONENTRY_S, &RSVP_SESSIONENTRY_S::key>, nullptr},
    {2,   nullptr,                    nullptr,                   Psb,                           nullptr, nullptr, nullptr},
    {21,  nullptr,                    nullptr,                   OfPsb<&RSVP_PSB_S::frrInfo>,   nullptr, nullptr, nullptr},
    {22,  nullptr,                    nullptr,                   OfPsb<&RSVP_PSB_S::tempBind>,  nullptr, nullptr, nullptr},
    {3,   nullptr,                    nullptr,                   Psb,                           nullptr, nullptr, nullptr}, // with its reservation
    {4,   nullptr,                    nullptr,                   Cache,                         nullptr, nullptr, nullptr},
    {5,   First<Neighbours>,          Next<Neighbours>,          Nbr,                           NextNbr, KeyOf<RSVP_NBR_S, &RSVP_NBR_S::key>, nullptr},
    {51,  nullptr,                    nullptr,                   OfNbr<&RSVP_NBR_S::srefresh>,  nullptr, nullptr, nullptr},
    {52,  nullptr,                    nullptr,                   NbrKeys,                       nullptr, nullptr, FreeCopy},
    {53,  nullptr,                    nullptr,                   OfNbr<&RSVP_NBR_S::recvAuth>,  nullptr, nullptr, nullptr},
    {6,   First<Interfaces>,          Next<Interfaces>,          ByNumber<Interfaces>,          nullptr, KeyOf<RSVP_IFENTRY_S, &RSVP_IFENTRY_S::IfIndex>, nullptr},
    {7,   First<Addresses>,           Next<Addresses>,           ByNumber<Addresses>,           nullptr, KeyOf<RSVP_ADDR_S, &RSVP_ADDR_S::address>, nullptr},
    {8,   First<ProtectedInterfaces>, Next<ProtectedInterfaces>, ByNumber<ProtectedInterfaces>, nullptr, KeyOf<RSVP_PROT_IF_INFO_S, &RSVP_PROT_IF_INFO_S::ifIndex>, nullptr},
    {9,   First<Bypasses>,            Next<Bypasses>,            BySession<Bypasses>,           nullptr, KeyOf<RSVP_BYPASS_TUNNEL_S, &RSVP_BYPASS_TUNNEL_S::key>, nullptr},
    {10,  nullptr,                    nullptr,                   BypassInterface,               NextBypassInterface, nullptr, nullptr},
    {11,  nullptr,                    nullptr,                   Channel,                       nullptr, nullptr, FreeCopy},
    {100, Own,                        nullptr,                   nullptr,                       nullptr, nullptr, nullptr},
};

// Help

struct HELP_ROW_S {
    const char *name;
    const char *id;
    const char *withoutParams;
    const char *withParams;
    const char *params;
};
static constexpr HELP_ROW_S kHelp[] = {
    {"DataStruct Name",            "DT",  "NP", "P", "Group of param"},
    {"RSVP_SESSIONENTRY_S",        "1",   "Y",  "Y", "DestAddr,TunnelId,SrcAddr"},
    {"RSVP_PSB_S",                 "2",   " ",  "Y", "DestAddr,TunnelId,SrcAddr,LspId"},
    {"RSVP_FRR_INFO_S",            "21",  "",   "Y", "DestAddr,TunnelId,SrcAddr,LspId"},
    {"RSVP_TEMP_BIND_INFO_S",      "22",  "",   "Y", "DestAddr,TunnelId,SrcAddr,LspId"},
    {"RSVP_RSB_S",                 "3",   " ",  "Y", "DestAddr,TunnelId,SrcAddr,LspId"},
    {"RSVP_CACHE_S",               "4",   " ",  "Y", "DestAddr,TunnelId,SrcAddr,LspId,CacheType"},
    {"RSVP_NBR_S",                 "5",   "Y",  "Y", "NbrAddr,LocalAddr"},
    {" ",                          " ",   " ",  " ", "NbrAddr"},
    {"RSVP_NBR_SREFRESH_S",        "51",  " ",  "Y", "NbrAddr,LocalAddr"},
    {"RSVP_CFG_AUTH_S",            "52",  " ",  "Y", "NbrAddr,LocalAddr"},
    {"RSVP_RECV_AUTH_S",           "53",  " ",  "Y", "NbrAddr,LocalAddr"},
    {"RSVP_IFENTRY_S",             "6",   "Y",  "Y", "IfIndex"},
    {"RSVP_ADDR_S",                "7",   "Y",  "Y", "Address"},
    {"RSVP_PROT_IF_INFO_S",        "8",   "Y",  "Y", "IfIndex"},
    {"RSVP_BYPASS_TUNNEL_S",       "9",   "Y",  "Y", "DestAddr,TunnelId,SrcAddr"},
    {"RSVP_BYPASS_PROT_IF_INFO_S", "10",  "Y",  "Y", "DestAddr,TunnelId,SrcAddr,IfIndex"},
    {"",                           "",    "",   "",  "DestAddr,TunnelId,SrcAddr"},
    {"MMGR_INSTANCE_INFO_S",       "11",  " ",  "Y", "Type: 1-HAI;2-IFM;3-CSPF;4-LSC;5-TEM"},
    {"",                           "",    "",   "",  "Type: 6-DI, Distribute-RSVP cid"},
    {"RSVP_LOCAL_DATA_S",          "100", "Y",  " ", " "},
};
// clang-format on

static uint32_t Help(const uint32_t *request, const void *, char **text, uint32_t *len, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kSize = 2400;
    *text = RSVP_NewArray<char>(RSVP_MEM_LOG, kSize, local);
    if (!*text)
        return RSVP_OK;
    *len = kSize;
    if (*request != 1)
        return RSVP_OK;
    size_t used = 0;
    const auto count = [&](int length) {
        used = std::min<size_t>(used + static_cast<size_t>(std::max(length, 0)), kSize - 1);
    };
    count(std::snprintf(*text, kSize, "%s",
                        "Show inner datastruct help infomation:\n"
                        "DT means the datatype id of current datastruct.\n"
                        "NP as no-param, means the datastruct can display without param.\n"
                        "P as param, means the datastruct can display with following  params.\n"));
    for (const HELP_ROW_S &row : kHelp) {
        const int isLong = std::strlen(row.name) > 25;
        count(std::snprintf(*text + used, kSize - used, "%-*s %-*s %-2s %-2s %-41s\n", 25 + isLong, row.name,
                            3 - isLong, row.id, row.withoutParams, row.withParams, row.params));
    }
    return RSVP_OK;
}

void RSVP_InitGenDebugLib(RSVP_LOCAL_DATA_S *local)
{
    static constexpr GENDBG_DUMP_S kDump{Help, FreeCopy};
    const GENDBG_REG_S registration{.row = kRows,
                                    .dump = &kDump,
                                    .rowBytes = sizeof(kRows),
                                    .memory = local->frame.memHandles[RSVP_MEM_LOG],
                                    .local = local,
                                    .stateBytes = sizeof(g_astRsvpCmpStateTable),
                                    .state = g_astRsvpCmpStateTable};
    local->display.genDebugLib = nullptr;
    if (uint32_t ret = GENDBG_Initialize(&registration, &local->display.genDebugLib)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Init gendbg lib failed! (ret = %u)", ret);
        local->display.genDebugLib = nullptr;
    }
}

void RSVP_DeinitGenDebugLib(RSVP_LOCAL_DATA_S *local)
{
    if (local->display.genDebugLib)
        GENDBG_DeInitialize(local->display.genDebugLib);
    local->display.genDebugLib = nullptr;
}
