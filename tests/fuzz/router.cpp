// The fuzz target of the whole router: an input is a script (tests/support/router_feeder.h). Built by the preset
// "fuzz", run by tools/fuzz.sh. With RSVP_FUZZ_SEEDS=FOLDER it first writes there the scripts of an ordinary day.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>

#include "platform/bytes.h"
#include "tests/fuzz/mutate_packet.h"
#include "tests/support/router_feeder.h"

static constexpr size_t kRoomToGrow = 128;

int LLVMFuzzerInitialize(int *, char ***)
{
    const char *folder = std::getenv("RSVP_FUZZ_SEEDS");
    if (!folder)
        return 0;
    size_t count = 0;
    for (const uint8_t switches : {uint8_t{0}, uint8_t{UINT8_MAX & ~Script::kDebug}}) {
        for (const Script &script : RecordScripts(switches)) {
            const Bytes bytes = WriteScript(script);
            std::ofstream(std::string(folder) + "/seed" + std::to_string(count++), std::ios::binary)
                << std::string(bytes.begin(), bytes.end());
        }
    }
    std::exit(0);
}

int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    const std::string complaints = PlayScript(ReadScript({data, size}));
    if (complaints.empty())
        return 0;
    std::fputs(complaints.c_str(), stderr);
    std::abort();
}

// Mostly a few bytes in their place: a peer's TLVs are nested too deeply to mend all their lengths.
static size_t MutateMessage(uint8_t *data, size_t size, size_t maxSize, std::minstd_rand &random)
{
    if (size > 0 && random() % 4 != 0) {
        const size_t at = random() % size;
        const size_t count = std::min<size_t>(size - at, 1 + random() % 8);
        LLVMFuzzerMutate(data + at, count, count);
        return size;
    }
    size = LLVMFuzzerMutate(data, size, maxSize);
    if (size >= 2 && random() % 8 != 0)
        StoreBe16(data, static_cast<uint16_t>(size));
    return size;
}

static void MutateStep(ScriptStep &step, std::minstd_rand &random)
{
    if (step.kind == ScriptStep::kEvent || random() % 16 == 0) {
        step.which = static_cast<uint8_t>(random());
        return;
    }
    const size_t size = step.bytes.size();
    step.bytes.resize(size + kRoomToGrow);
    const auto mutate = step.kind == ScriptStep::kPacket ? MutatePacket : MutateMessage;
    step.bytes.resize(mutate(step.bytes.data(), size, step.bytes.size(), random));
}

static size_t Store(const Script &script, uint8_t *data, size_t maxSize)
{
    const Bytes bytes = WriteScript(script);
    const size_t size = std::min(bytes.size(), maxSize);
    std::copy_n(bytes.begin(), size, data);
    return size;
}

static auto AnyPlace(std::vector<ScriptStep> &steps, std::minstd_rand &random)
{
    return steps.begin() + static_cast<ptrdiff_t>(random() % (steps.size() + 1));
}

size_t LLVMFuzzerCustomMutator(uint8_t *data, size_t size, size_t maxSize, unsigned seed)
{
    std::minstd_rand random(seed);
    Script script = ReadScript({data, size});
    std::vector<ScriptStep> &steps = script.steps;
    const size_t one = steps.empty() ? 0 : random() % steps.size();
    switch (steps.empty() ? 0 : random() % 16) {
    case 0:
    case 1:
        steps.insert(AnyPlace(steps, random), {ScriptStep::kEvent, static_cast<uint8_t>(random())});
        break;
    case 2:
        steps.erase(steps.begin() + static_cast<ptrdiff_t>(one));
        break;
    case 3:
        steps.insert(AnyPlace(steps, random), ScriptStep(steps[one]));
        break;
    case 4:
        script.switches ^= static_cast<uint8_t>(1u << random() % 8);
        break;
    case 5:
    case 6:
    case 7: // a step costs little, bringing the routers up much
        for (const ScriptStep model = steps[one]; random() % 8 != 0;)
            MutateStep(*steps.insert(AnyPlace(steps, random), model), random);
        break;
    default:
        MutateStep(steps[one], random);
    }
    return Store(script, data, maxSize);
}

// A step of the one script in the other, or just an object of it.
size_t LLVMFuzzerCustomCrossOver(const uint8_t *data1, size_t size1, const uint8_t *data2, size_t size2, uint8_t *out,
                                 size_t maxOutSize, unsigned seed)
{
    std::minstd_rand random(seed);
    Script script = ReadScript({data1, size1});
    const Script other = ReadScript({data2, size2});
    if (script.steps.empty() || other.steps.empty())
        return 0;
    ScriptStep &step = script.steps[random() % script.steps.size()];
    const ScriptStep &donor = other.steps[random() % other.steps.size()];
    if (step.kind == ScriptStep::kPacket && donor.kind == ScriptStep::kPacket && random() % 2 == 0) {
        Bytes crossed(step.bytes.size() + donor.bytes.size());
        crossed.resize(CrossPackets(step.bytes, donor.bytes, crossed, random));
        step.bytes = std::move(crossed);
    } else {
        script.steps.insert(AnyPlace(script.steps, random), donor);
    }
    return Store(script, out, maxOutSize);
}
