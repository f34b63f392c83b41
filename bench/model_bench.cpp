// Speed of the data model by the number of LSPs that an instance holds. A look-up and the life of an LSP must take
// hardly more instructions among 100,000 LSPs than among 1,000; their time grows with the cache misses. The memory of a
// whole LSP is measured by rsvp_scale.
//   build/release/rsvp_bench --benchmark_filter=Model
//   bench/model_instructions.sh build/release     counts instructions, which no other load disturbs
#include <memory>
#include <optional>

#include <benchmark/benchmark.h>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_branch.h"
#include "basic/model/rsvp_bas_data_cache.h"
#include "basic/model/rsvp_bas_data_count.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_teardown.h"
#include "include/rsvp_local.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_session.h"
#include "platform/memory.h"
#include "platform/sim/host.h"
#include "platform/sim/secrets.h"
#include "scheduler/rsvp_sch_init.h"
#include "scheduler/rsvp_sch_recv.h"

namespace
{
constexpr uint32_t kEgress = 0x0A000009;
constexpr uint32_t kOps = 1000; // one call of the measured functions

// An instance with point-to-point LSPs 0 to count - 1, one per tunnel, each with its block, branches and four caches.
class Instance
{
  public:
    explicit Instance(uint32_t lspCount) : count(lspCount)
    {
        router.emplace(loop, "A");
        keychains.emplace(*router);
        component = &router->Add({.entry = {RSVP_Construct, RSVP_RecvProc}});
        component->Construct();
        local = component->Local();
        scope.emplace(*component);
        RSVP_IFENTRY_S *ifEntry = nullptr;
        RSVP_CreateIfEntry(1, &ifEntry, local);
        for (uint32_t i = 0; i < count; i++)
            Add(i);
    }
    ~Instance() { component->Kill(); }

    static RSVP_S2L_LEAF_KEY_S Key(uint32_t i)
    {
        constexpr uint32_t kTunnelsPerDestination = 64;
        const uint32_t destination = kEgress + i / kTunnelsPerDestination;
        return {.cType = RSVP_SESSION_P2P,
                .tunnelId = static_cast<uint16_t>(i % kTunnelsPerDestination),
                .lspId = 1,
                .destination = destination,
                .sender = 1,
                .tunnelExtId = 1,
                .subLsp = {.leafDest = destination}};
    }

    struct Lsp {
        RSVP_LSP_NODE_S *node;
        RSVP_IN_BRANCH_S *inBranch;
        RSVP_OUT_BRANCH_S *outBranch;
    };
    Lsp AddLsp(const RSVP_SESSION_KEY_S &sessionKey, uint16_t lspId) // without a block
    {
        RSVP_SESSIONENTRY_S *session = nullptr;
        RSVP_GetOrCreateSessionEntry(&sessionKey, &session, local);
        Lsp lsp{};
        RSVP_CreateLspNode(&lsp.node, local);
        lsp.node->lspId = lspId;
        RSVP_AddLspNodeToSession(session, lsp.node, local);
        const RSVP_IN_BRANCH_KEY_S inKey{1, 0x0A010101};
        RSVP_CreateInBranch(&lsp.inBranch, &inKey, local);
        RSVP_AddInBranchToLspNode(lsp.node, lsp.inBranch, local);
        const RSVP_OUT_BRANCH_KEY_S outKey{1, 0x0A010103, 17};
        RSVP_CreateOutBranch(&lsp.outBranch, &outKey, local);
        RSVP_AddOutBranchToLspNode(lsp.node, lsp.outBranch, local);
        return lsp;
    }
    RSVP_PSB_S *AddPsb(const Lsp &lsp, const RSVP_S2L_LEAF_KEY_S &key)
    {
        RSVP_PSB_S *psb = nullptr;
        RSVP_CreatePsb(&psb, local);
        psb->leafKey = key;
        RSVP_AddPsbToLspNode(lsp.node, psb, local);
        RSVP_CountPsb(psb, local);
        RSVP_AddPsbToInBranch(lsp.inBranch, psb, local);
        RSVP_AddPsbToOutBranch(lsp.outBranch, psb, local);
        return psb;
    }

    void Add(uint32_t i)
    {
        const RSVP_S2L_LEAF_KEY_S key = Key(i);
        const RSVP_SESSION_KEY_S sessionKey = RSVP_SessionOfLeafKey(key);
        AddPsb(AddLsp(sessionKey, key.lspId), key);

        for (uint32_t type = RSVP_CACHE_PATH_SEND; type <= RSVP_CACHE_RESV_RECV; type++) {
            RSVP_CACHE_S tmpl{.sessionKey = sessionKey, .resvSendKey = {{i, 0}}};
            tmpl.key.sender = {.cType = RSVP_SENDER_P2P, .sender = key.sender, .lspId = key.lspId};
            tmpl.key.hop.address = type % 2 != 0 ? 0x0A010101 : 0x0A010103;
            tmpl.nbrAddr = tmpl.key.hop.address;
            tmpl.inIfIndex = 1;
            tmpl.outIfIndex = 1;
            RSVP_CACHE_S *cache = nullptr;
            RSVP_CreateCache(&tmpl, type, &cache, local);
        }
    }

    void Delete(uint32_t i)
    {
        const RSVP_S2L_LEAF_KEY_S key = Key(i);
        RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&key, local);
        RSVP_SESSIONENTRY_S *session = psb->lsp->session;
        for (RSVP_CACHE_S *cache : {RSVP_TreeFirst(session->pathSendTree), RSVP_TreeFirst(session->resvSendTree),
                                    RSVP_TreeFirst(session->pathRecvTree), RSVP_TreeFirst(session->resvRecvTree)})
            RSVP_RemoveCache(&cache, local);
        RSVP_DeletePsb(&psb, local);
    }

    // A tree of up and bound sub-LSPs that all leave by one out-branch.
    RSVP_LSP_NODE_S *AddTree(uint32_t leaves)
    {
        const RSVP_SESSION_KEY_S sessionKey{.cType = RSVP_SESSION_P2MP, .destination = kEgress, .tunnelId = 1};
        const Lsp lsp = AddLsp(sessionKey, 0);
        lsp.outBranch->BindingId = 1;
        lsp.outBranch->ucFrrState = RSVP_OUTBRANCH_FRR_BINDED;
        for (uint32_t leaf = 1; leaf <= leaves; leaf++) {
            RSVP_PSB_S *psb = AddPsb(
                lsp, {.cType = RSVP_SESSION_P2MP, .tunnelId = 1, .destination = kEgress, .subLsp = {0, 1, 0, leaf}});
            psb->PsbReserveState = RSVP_PSB_LABEL | RSVP_PSB_BANDWIDTH;
            RSVP_AddPsbInLeaf(lsp.node, psb, local);
            RSVP_CountUpPsb(psb, local);
            psb->frrInfo = RSVP_New<RSVP_FRR_INFO_S>(RSVP_MEM_FRR, local);
            psb->frrInfo->psb = psb;
            psb->frrInfo->bindingId = lsp.outBranch->BindingId;
            psb->frrInfo->bypassKey.destination = kEgress;
        }
        return lsp.node;
    }

    Loop loop;
    std::optional<Router> router;
    std::optional<KeychainStore> keychains;
    Component *component = nullptr;
    std::optional<Component::Scope> scope;
    RSVP_LOCAL_DATA_S *local = nullptr;
    uint32_t count;
    uint64_t lookUps = 0;
};
} // namespace

// Named for the instruction count: see the script.
[[gnu::noinline]] static void MeasuredLookUps(Instance &instance)
{
    for (uint32_t i = 0; i < kOps; i++) {
        constexpr uint64_t kPrimeStride = 2654435761; // every LSP has its turn before one comes again
        const auto key = Instance::Key(static_cast<uint32_t>(instance.lookUps++ * kPrimeStride % instance.count));
        benchmark::DoNotOptimize(RSVP_GetPsbByLeafKey(&key, instance.local));
    }
}
[[gnu::noinline]] static void MeasuredLives(Instance &instance)
{
    for (uint32_t i = 0; i < kOps; i++) {
        instance.Add(instance.count + i);
        instance.Delete(instance.count + i);
    }
}

static void ModelLookUp(benchmark::State &state)
{
    Instance instance(static_cast<uint32_t>(state.range(0)));
    for (auto _ : state)
        MeasuredLookUps(instance);
    state.SetItemsProcessed(state.iterations() * kOps);
}
BENCHMARK(ModelLookUp)->Arg(1000)->Arg(100000);
BENCHMARK(ModelLookUp)->Arg(1000000)->Iterations(2000); // fixed, or the 4 GB would be built several times

static void ModelCreateAndDelete(benchmark::State &state)
{
    Instance instance(static_cast<uint32_t>(state.range(0)));
    for (auto _ : state)
        MeasuredLives(instance);
    state.SetItemsProcessed(state.iterations() * kOps);
}
BENCHMARK(ModelCreateAndDelete)->Arg(1000)->Arg(100000);

// A tree goes in one piece: the time for each leaf must not grow with their number.
static void ModelTearTree(benchmark::State &state)
{
    const auto leaves = static_cast<uint32_t>(state.range(0));
    Instance instance(0);
    for (auto _ : state) {
        state.PauseTiming();
        RSVP_LSP_NODE_S *lsp = instance.AddTree(leaves);
        state.ResumeTiming();
        RSVP_ClearLspNode(&lsp, instance.local);
    }
    state.SetItemsProcessed(state.iterations() * leaves);
}
BENCHMARK(ModelTearTree)->Arg(1000)->Arg(16000);
