// The fuzz target of the whole router: an input is a script (tests/support/router_feeder.h). Built by the preset
// "fuzz", run by tools/fuzz.sh. With RSVP_FUZZ_SEEDS=FOLDER it writes there the scripts of an ordinary day, and with
// RSVP_FUZZ_SHRINK=FILE it makes the script in that file as short as the fault in it allows.
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <memory>

#include "platform/bytes.h"
#include "tests/fuzz/mutate_packet.h"
#include "tests/support/router_feeder.h"

static constexpr size_t kRoomToGrow = 128;
static constexpr size_t kMostSteps = 24; // of one input

static void WriteFile(const std::string &path, const Script &script)
{
    const Bytes bytes = WriteScript(script);
    std::ofstream(path, std::ios::binary) << std::string(bytes.begin(), bytes.end());
}

static void WriteSeeds(const std::string &folder)
{
    size_t count = 0;
    for (const Script &script : RecordScripts())
        WriteFile(folder + "/seed" + std::to_string(count++), script);
}

static bool Fails(const Script &script)
{
    const pid_t child = fork();
    if (child == 0) {
        std::freopen("/dev/null", "w", stderr);
        _exit(PlayScript(script).empty() ? 0 : 1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    return status != 0;
}

// Leaves out every step that the fault does not need.
static void Shrink(const std::string &path)
{
    std::ifstream file(path, std::ios::binary);
    const Bytes bytes{std::istreambuf_iterator<char>(file), {}};
    Script script = ReadScript(bytes);
    if (!Fails(script))
        return;
    for (size_t part = script.steps.size(); part > 0; part /= 2) {
        for (size_t at = 0; at < script.steps.size();) {
            Script fewer = script;
            const auto from = fewer.steps.begin() + static_cast<ptrdiff_t>(at);
            fewer.steps.erase(from, from + static_cast<ptrdiff_t>(std::min(part, fewer.steps.size() - at)));
            if (Fails(fewer))
                script = std::move(fewer);
            else
                at += part;
        }
    }
    WriteFile(path, script);
}

int LLVMFuzzerInitialize(int *, char ***)
{
    const char *folder = std::getenv("RSVP_FUZZ_SEEDS"), *found = std::getenv("RSVP_FUZZ_SHRINK");
    if (folder)
        WriteSeeds(folder);
    if (found)
        Shrink(found);
    if (folder || found)
        std::exit(0);
    return 0;
}

static void Judge(const std::string &complaints)
{
    if (complaints.empty())
        return;
    std::fputs(complaints.c_str(), stderr);
    std::abort();
}

// Bringing the routers up and down takes longer than a script. So they stay for the next ones, whatever setting those
// name, until an LSP cannot be had back or they have had enough. What they have been played is one long script: it
// stays in the folder RSVP_FUZZ_PLAYED when the process dies.
namespace
{
class Season
{
  public:
    explicit Season(const std::string &file) : path(file) {}

    void Play(Script script)
    {
        constexpr size_t kEnough = 500;
        if (stage && !stage->IsIntact())
            Play(std::vector{kRenewal});
        if (stage && (!stage->IsIntact() || stepCount > kEnough))
            End();
        if (!stage)
            Begin(script.setting);
        if (isForNeighbours)
            std::erase_if(script.steps, [](const ScriptStep &step) { return step.IsNonsense(); });
        Play(script.steps);
    }

  private:
    void Play(const std::vector<ScriptStep> &steps)
    {
        stepCount += steps.size();
        const Bytes bytes = WriteScript({0, steps});
        Note(ByteView(bytes).subspan(1));
        Judge(stage->Play(steps));
    }
    void Begin(uint8_t setting)
    {
        isForNeighbours = !isForNeighbours; // after the nonsense of a peer no assertion counts
        stepCount = 0;
        played.open(path, std::ios::binary | std::ios::trunc);
        Note({&setting, 1});
        stage = std::make_unique<ScriptStage>(setting);
    }
    void End()
    {
        if (stage)
            Judge(stage->End());
        stage.reset();
        played.close();
    }
    void Note(ByteView bytes) { played << std::string(bytes.begin(), bytes.end()) << std::flush; }

    const std::string path;
    std::ofstream played;
    std::unique_ptr<ScriptStage> stage;
    bool isForNeighbours = false;
    size_t stepCount = 0;
};
} // namespace

int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    static const char *folder = std::getenv("RSVP_FUZZ_PLAYED");
    const Script script = ReadScript({data, size});
    if (!folder) {
        Judge(PlayScript(script));
        return 0;
    }
    static const std::string path = std::string(folder) + "/played-" + std::to_string(getpid());
    static Season *const season = [] { // outlives what its routers use
        std::atexit([] { std::remove(path.c_str()); });
        return new Season(path);
    }();
    season->Play(script);
    return 0;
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
    uint8_t *data = step.bytes.data();
    if (step.kind == ScriptStep::kPacket)
        step.bytes.resize(MutatePacket(data, size, step.bytes.size(), random));
    else if (step.kind == ScriptStep::kDamage)
        step.bytes.resize(LLVMFuzzerMutate(data, size, step.bytes.size()));
    else
        step.bytes.resize(MutateMessage(data, size, step.bytes.size(), random));
}

// One byte of a message that the event may call forth, near its beginning.
static ScriptStep AnyDamage(std::minstd_rand &random)
{
    return {ScriptStep::kDamage,
            static_cast<uint8_t>(random()),
            {static_cast<uint8_t>(random() % 4), 0, static_cast<uint8_t>(random() % 128),
             static_cast<uint8_t>(1u << random() % 8)}};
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
    case 1: {
        const auto event = steps.insert(AnyPlace(steps, random), {ScriptStep::kEvent, static_cast<uint8_t>(random())});
        if (random() % 4 == 0)
            steps.insert(event, AnyDamage(random));
        break;
    }
    case 2:
        steps.erase(steps.begin() + static_cast<ptrdiff_t>(one));
        break;
    case 3:
        steps.insert(AnyPlace(steps, random), ScriptStep(steps[one]));
        break;
    case 4:
        script.setting = static_cast<uint8_t>(random() % kScriptSettings);
        break;
    case 5:
    case 6:
    case 7:
        for (const ScriptStep model = steps[one]; random() % 8 != 0;)
            MutateStep(*steps.insert(AnyPlace(steps, random), model), random);
        break;
    default:
        MutateStep(steps[one], random);
    }
    steps.resize(std::min(steps.size(), kMostSteps));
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
