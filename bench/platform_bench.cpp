// Speed of the platform's collections, timers and messages.
#include <algorithm>
#include <memory>
#include <random>
#include <vector>

#include <benchmark/benchmark.h>

#include "include/rsvp_tree.h"
#include "platform/memory.h"
#include "platform/sim/host.h"
#include "platform/timer.h"

namespace
{
struct Key { // as wide as the key of a session
    uint32_t words[4];
};
struct Record { // a record of the size of an LSP's, so that its key and its node lie on different cache lines
    Key key;
    uint32_t body[60];
    AVL3_NODE treeNode;
};
// The first word that differs decides, compared as unsigned numbers. Returning the difference
// instead would give the wrong sign once it exceeds the range of int32_t.
int32_t CompareKey(const Key *a, const Key *b)
{
    for (int i = 0; i < 4; i++)
        if (a->words[i] != b->words[i])
            return a->words[i] < b->words[i] ? -1 : 1;
    return 0;
}

// A tree whose records lie scattered in memory, and its keys in random order.
struct Forest {
    explicit Forest(size_t size)
    {
        RSVP_TREE_INIT(tree, CompareKey, key, treeNode);
        // Only the third word varies, so the keys are unique, and comparing two different ones
        // gets past two equal words first.
        for (size_t i = 0; i < size; i++)
            records.push_back(std::make_unique<Record>(Record{{{0x0A000000, 0, static_cast<uint32_t>(i), 1}}, {}, {}}));
        // This shuffle makes the order of insertion differ from that of allocation and of the
        // keys; the one after the insertions keeps the benchmarks from visiting records in the
        // order they were inserted. Both move only the pointers, so nodes already linked into the
        // tree stay in place.
        std::shuffle(records.begin(), records.end(), random);
        for (auto &record : records)
            RSVP_TreeInsert(tree, record.get());
        std::shuffle(records.begin(), records.end(), random);
    }
    // A fixed seed, so that each run shuffles in the same way and its times can be compared.
    std::minstd_rand random{1};
    RSVP_TREE_S<Record, Key> tree{};
    std::vector<std::unique_ptr<Record>> records;
};

void TreeFind(benchmark::State &state)
{
    Forest forest(static_cast<size_t>(state.range(0)));
    // Copies of the keys, so that fetching the next key to look for does not already load its
    // record into the cache.
    std::vector<Key> keys;
    for (auto &record : forest.records)
        keys.push_back(record->key);
    size_t i = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(RSVP_TreeFind(forest.tree, keys[i]));
        i = i + 1 < keys.size() ? i + 1 : 0;
    }
}
BENCHMARK(TreeFind)->Arg(1'000)->Arg(100'000);

void TreeWalk(benchmark::State &state)
{
    Forest forest(static_cast<size_t>(state.range(0)));
    Record *at = nullptr;
    for (auto _ : state) {
        // One iteration is one step, not a whole walk. A null 'at' starts from the first record,
        // both at the beginning and whenever the walk has run out.
        at = at ? RSVP_TreeNext(forest.tree, at) : RSVP_TreeFirst(forest.tree);
        benchmark::DoNotOptimize(at);
    }
}
BENCHMARK(TreeWalk)->Arg(1'000)->Arg(100'000);

void TreeDeleteAndInsert(benchmark::State &state)
{
    Forest forest(static_cast<size_t>(state.range(0)));
    size_t i = 0;
    for (auto _ : state) {
        Record *record = forest.records[i].get();
        RSVP_TreeRemove(forest.tree, record);
        // The record goes back under the same key before the next iteration, so the tree keeps its
        // size however long the benchmark runs.
        RSVP_TreeInsert(forest.tree, record);
        i = i + 1 < forest.records.size() ? i + 1 : 0;
    }
}
BENCHMARK(TreeDeleteAndInsert)->Arg(1'000)->Arg(100'000);

void AllocateAndFree(benchmark::State &state)
{
    Handle memory = QOD_HandleInitializeByCid(1);
    for (auto _ : state)
        ZIB_Free_F(ZIB_SimpleAlloc_F(memory, 256, __FILE__, __LINE__), __FILE__, __LINE__);
    ZIB_HandleFinalize(memory);
}
BENCHMARK(AllocateAndFree);

void SendAndReceive(benchmark::State &state)
{
    Loop loop;
    Router router(loop, "A");
    Component &peer = router.Add({.onMessage = [](const uint8_t *) {}});
    for (auto _ : state) {
        peer.Send(peer.Cid(), 0x0605, {1, 2, 3, 4});
        // The loop runs in the same iteration as the Send, so the time covers both and messages do
        // not pile up.
        loop.RunReady();
    }
}
BENCHMARK(SendAndReceive);

// Most timers of soft state are put off again and again and never expire.
void TimerRefresh(benchmark::State &state)
{
    Loop loop;
    Router router(loop, "A");
    Component &owner = router.Add({.onMessage = [](const uint8_t *) {}});
    Component::Scope scope(owner);
    Handle memory = QOD_HandleInitializeByCid(owner.Cid());
    TimerLib *lib = nullptr;
    TimerInstance *inst = nullptr;
    const uint32_t param[3] = {0, 0, 200};
    APPTMR_CreateLib(
        memory, [](TimerId, uint32_t, void *, RSVP_LOCAL_DATA_S *) { return uint32_t{0}; }, &lib);
    APPTMR_CreateInstance(lib, param, &inst);
    std::vector<TimerId> timers;
    for (int64_t i = 0; i < state.range(0); i++)
        timers.push_back(APPTMR_CreateOnceTimer(inst, 30'000, 1, nullptr, 0));
    size_t i = 0;
    for (auto _ : state) {
        // The loop is not run while this is timed, so only the call itself is measured.
        APPTMR_RefreshTimer(inst, timers[i], 30'000);
        i = i + 1 < timers.size() ? i + 1 : 0;
    }
}
BENCHMARK(TimerRefresh)->Arg(1'000)->Arg(100'000);
} // namespace
