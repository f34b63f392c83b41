// Encoding and decoding of a typical Path and Resv, against a floor over the same bytes.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <vector>

#include "basic/codec/rsvp_bas_decode_msgpart.h"
#include "basic/codec/rsvp_bas_decode_pathmsg.h"
#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/codec/rsvp_bas_decode_resvmsg.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_route.h"
#include "platform/host.h"
#include "platform/memory.h"
#include "platform/number.h"
#include "platform/sim/host.h"

namespace
{
constexpr RSVP_TOKEN_BUCKET_S kBucket{{0, 0, 7}, {1, 0, 6}, {127, 0, 5}, 1000, 2000, 3000, 1, 1500};

struct Bench {
    Loop loop;
    Router router{loop, "A"};
    Component &component = router.Add({});
    Component::Scope scope{component};
    std::vector<uint8_t> buffer = std::vector<uint8_t>(0x10000);
    RSVP_LOCAL_DATA_S *local = ZIB_CompLocalCreate(component.Cid(), sizeof(RSVP_LOCAL_DATA_S));
    RSVP_COMM_MSG_S msg;

    explicit Bench(uint8_t msgType)
    {
        for (Handle &handle : local->frame.memHandles)
            handle = QOD_HandleInitializeByCid(component.Cid());
        local->frame.packetBuffer = buffer.data();
        RSVP_InitCommStruct(&msg, msgType, local);
        msg.srcAddr = 0x0A000001;
        msg.head.sendTtl = 63;
        msgType == RSVP_MSG_PATH ? FillPath(msg.path) : FillResv(msg.resv);
    }
    ~Bench() { RSVP_FreeCommStruct(&msg, 0, local); }

    std::vector<uint8_t> Packet()
    {
        uint16_t length = 0;
        RSVP_EncodePacket(&msg, &length, local);
        return {buffer.begin(), buffer.begin() + length};
    }

    RSVP_RRO_INFO_S *NewRro(uint32_t hops)
    {
        auto *rro = RSVP_NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_SIGNAL, hops, local);
        for (uint32_t i = 0; i < hops; i++)
            rro->entries[i] = {.type = 1, .address = 0x0A000101, .prefixLength = 32};
        return rro;
    }

    void FillPath(RSVP_PATH_PART_S &path)
    {
        msg.mask.words[0] = RSVP_PATH_MANDATORY | RSVP_HAS_ERO | RSVP_HAS_RRO | RSVP_HAS_SESSION_ATTRIBUTE;
        path.session = {7, 0, 0, 0x0A000009, 0, 5, 0x0A000001};
        path.hop = {1, 0, 0, 0x0A000102, 7, 0};
        path.refreshPeriod = 30000;
        path.senderTemplate = {7, {}, 0x0A000001, 3, 0, 0};
        path.senderTspec.cType = RSVP_TSPEC_INTSERV;
        path.senderTspec.bucket = kBucket;
        path.labelRequest = {1, 0, 0, 0, 0, 0x0800};
        path.sessionAttr.head = {7, {}, 0, 0, 0, 7, 7, 0, 22};
        std::memcpy(path.sessionAttr.name, "London-Paris-gold-0001", 22);
        path.rro = NewRro(3);
        auto *leaf = RSVP_New<RSVP_S2L_DESC_NODE_S>(RSVP_MEM_SIGNAL, local);
        leaf->ero = RSVP_NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_SIGNAL, 3, local);
        for (uint32_t i = 0; i < 3; i++)
            leaf->ero->entries[i] = {.type = 1, .address = 0x0A000102, .prefixLength = 32};
        RSVP_ListPushBack(path.s2lList, leaf);
    }

    void FillResv(RSVP_RESV_PART_S &resv)
    {
        msg.mask.words[0] = 0x8038B | RSVP_HAS_RRO;
        resv.session = {7, 0, 0, 0x0A000009, 0, 5, 0x0A000001};
        resv.hop = {1, 0, 0, 0x0A000102, 7, 0};
        resv.refreshPeriod = 30000;
        resv.style = {0, RSVP_STYLE_SE, 0};
        auto *flow = RSVP_New<RSVP_FLOW_DESC_NODE_S>(RSVP_MEM_SIGNAL, local);
        flow->flowSpec.cType = RSVP_TSPEC_INTSERV;
        flow->flowSpec.bucket = kBucket;
        flow->flowSpec.bucket.service.service = 5;
        RSVP_ListPushBack(resv.flowList, flow);
        auto *filter = RSVP_New<RSVP_FILTER_SPEC_NODE_S>(RSVP_MEM_SIGNAL, local);
        filter->filterSpec = {7, {}, 0x0A000001, 3, 0, 0};
        filter->label = {1, 17};
        RSVP_ListPushBack(flow->filterList, filter);
        auto *leaf = RSVP_New<RSVP_S2L_FLOW_NODE_S>(RSVP_MEM_SIGNAL, local);
        leaf->rro = NewRro(3);
        RSVP_ListPushBack(filter->s2lList, leaf);
    }
};

// What nobody can do without who reads or writes the packet: copy, bounded walk over the object headers, checksum.
void PassOver(const std::vector<uint8_t> &packet)
{
    static std::vector<uint8_t> copy(0x10000);
    const size_t length = packet.size();
    std::memcpy(copy.data(), packet.data(), length);
    benchmark::DoNotOptimize(copy.data());
    uint32_t objects = 0;
    for (size_t at = (copy[0] & 15u) * 4 + 8; at + 4 <= length; objects++) {
        size_t size = copy[at] * 256u + copy[at + 1];
        if (size < 4 || size > length - at)
            break;
        at += size;
    }
    benchmark::DoNotOptimize(objects);
    benchmark::DoNotOptimize(QOD_INET_Cksum(copy.data(), static_cast<uint32_t>(length)));
}

template <class Run> double TimeOf(Run run)
{
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 100; i++)
        run();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Measures 'run', which reads or writes the packet, and how many times the floor it takes when neither is disturbed: at
// most 4 is wanted.
template <class Run> void Measure(benchmark::State &state, const std::vector<uint8_t> &packet, Run run)
{
    for (auto _ : state)
        run();
    double floor = 1;
    double time = 1;
    for (int i = 0; i < 1000; i++) {
        floor = std::min(floor, TimeOf([&] { PassOver(packet); }));
        time = std::min(time, TimeOf(run));
    }
    state.counters["bytes"] = static_cast<double>(packet.size());
    state.counters["xFloor"] = time / floor;
}

void Encode(benchmark::State &state, uint8_t msgType)
{
    Bench bench(msgType);
    Measure(state, bench.Packet(), [&] {
        uint16_t length = 0;
        if (RSVP_EncodePacket(&bench.msg, &length, bench.local) != 0)
            state.SkipWithError("refused");
        benchmark::DoNotOptimize(bench.buffer.data());
    });
}

// With the lists that the record owns, but not the record itself.
void Decode(benchmark::State &state, uint8_t msgType)
{
    auto *decode = msgType == RSVP_MSG_PATH ? RSVP_DecodePathMsg : RSVP_DecodeResvMsg;
    Bench bench(msgType);
    const std::vector<uint8_t> packet = bench.Packet();
    RSVP_COMM_MSG_S msg;
    auto run = [&] {
        RSVP_DECODE_CTX_S ctx{};
        RSVP_InitCommStruct(&msg, msgType, bench.local);
        uint32_t result = decode(packet.data(), static_cast<uint32_t>(packet.size()), &msg, &ctx, bench.local);
        RSVP_FreeCommStruct(&msg, 0, bench.local);
        return result;
    };
    Measure(state, packet, [&] {
        if (run() != 0)
            state.SkipWithError("refused");
    });

    uint32_t allocations = 0; // the first that may fail without harm is one too many
    do
        bench.component.FailAllocation(++allocations);
    while (run() != 0);
    bench.component.FailAllocation(0);
    state.counters["allocations"] = allocations - 1;
}

// What every refresh costs.
void FirstPass(benchmark::State &state, uint8_t msgType)
{
    Bench bench(msgType);
    const std::vector<uint8_t> packet = bench.Packet();
    int32_t heads = (packet[0] & 15) * 4 + 8;
    Measure(state, packet, [&] {
        RSVP_MSG_PART_S part{};
        if (RSVP_DecodeMsgPart(msgType, packet.data() + heads, static_cast<int32_t>(packet.size()) - heads, &part,
                               bench.local) != 0)
            state.SkipWithError("refused");
        benchmark::DoNotOptimize(part);
    });
}

BENCHMARK_CAPTURE(Encode, Path, RSVP_MSG_PATH);
BENCHMARK_CAPTURE(Decode, Path, RSVP_MSG_PATH);
BENCHMARK_CAPTURE(FirstPass, Path, RSVP_MSG_PATH);
BENCHMARK_CAPTURE(Encode, Resv, RSVP_MSG_RESV);
BENCHMARK_CAPTURE(Decode, Resv, RSVP_MSG_RESV);
BENCHMARK_CAPTURE(FirstPass, Resv, RSVP_MSG_RESV);
} // namespace
