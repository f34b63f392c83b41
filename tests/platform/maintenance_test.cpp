// Libraries for metrics, debug access and record verification.
#include <cstring>

#include <gtest/gtest.h>

#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/sim/config.h"
#include "platform/sim/host.h"
#include "platform/sim/maintenance.h"

using namespace std::chrono_literals;

namespace
{
// Gives the platform libraries small callbacks and checks when these are called and what becomes
// of their results. GiveValues serves the metrics tests, which set the shared counter to 0 first;
// the other callbacks give out a fixed table of three records for the debug queries. The Libraries
// fixture runs one component, whose messages go to a function that a test can replace in order to
// pass timer or query messages on to its library.
uint32_t samples; // values that were pulled

// Gives the class and a running number, so the second value tells which pull it came from. The
// third pull writes 3 but reports it as unchanged, which lets a test see that the values before it
// stand.
uint32_t GiveValues(uint32_t, uint32_t classId, void *ref, uint32_t, PM_VALUE_S *values, uint32_t count,
                    RSVP_LOCAL_DATA_S *)
{
    EXPECT_NE(ref, nullptr);
    EXPECT_EQ(count, 2u);
    values[0].value = classId;
    values[1].value = ++samples;
    return samples == 3 ? PM_UNCHANGED : PM_NEW_VALUES;
}

// The key has to come first, since KeyOf and Next copy it from the first four bytes of a record.
struct Elem {
    uint32_t key;
    uint32_t value;
};
Elem elems[] = {{1, 0x11}, {2, 0x22}, {3, 0x33}};

// Points into the table itself, so the row that uses this callback has no release function.
uint32_t First(void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *)
{
    *elem = &elems[0];
    *len = sizeof(Elem);
    return 0;
}
// Keys start at 1 and indexes at 0, so a key used as an index gives the record behind it: key 1
// leads to elems[1], whose key is 2. At key 3 the walk ends with null.
uint32_t Next(void **elem, uint32_t *len, const void *key, uint32_t byKey, RSVP_LOCAL_DATA_S *)
{
    uint32_t at = 0;
    // The position comes from the given key or, if byKey is 0, from the current record.
    std::memcpy(&at, byKey != 0 ? key : *elem, 4);
    *elem = at < 3 ? &elems[at] : nullptr;
    *len = sizeof(Elem);
    return 0;
}
// Gives out a copy from the heap, which Release has to delete. An unknown key is no error and
// returns 0 as well.
uint32_t Named(const void *params, uint32_t, void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *)
{
    uint32_t key = 0;
    std::memcpy(&key, params, 4);
    if (key < 1 || key > 3)
        return 0; // both outputs stay as they were
    *elem = new Elem(elems[key - 1]);
    *len = sizeof(Elem);
    return 0;
}
uint32_t KeyOf(const void *elem, void *key, uint16_t *len, const void *)
{
    std::memcpy(key, elem, 4);
    *len = 4;
    return 0;
}
uint32_t Release(void **elem)
{
    delete static_cast<Elem *>(*elem);
    *elem = nullptr;
    return 0;
}

// Members are built from top to bottom and destroyed in reverse, so the loop outlives the router
// and the router outlives what refers to it.
class Libraries : public testing::Test
{
  protected:
    // The component calls through this member, so a test can replace the function at any time. The
    // default ignores messages that come before that.
    std::function<void(const uint8_t *)> receive = [](const uint8_t *) {};
    Loop loop;
    Router router{loop, "A"};
    ConfigFramework framework{router};
    Maintenance service{router};
    Component &component = router.Add({.onMessage = [this](const uint8_t *msg) { receive(msg); }});
};
} // namespace

TEST_F(Libraries, MetricsArePulledByTheMasterAtTheirPeriods)
{
    samples = 0;
    const PM_PARAM_S param = {.cid = component.Cid()};
    void *lib = PM_InitLib(&param);
    ASSERT_NE(lib, nullptr);
    // The library gets its timer messages only through the component, which has to recognise them
    // and pass on the part from byte 8.
    receive = [lib](const uint8_t *msg) {
        if (DMS_MsgRecvIidGet(msg) == DMS_IID_TIMER && msg[0] == 0 && LoadBe32(msg + 12) == 255)
            PM_RecvTimerMsg(msg + 8, lib);
    };
    const PM_CLASS_S cls = {.id = 0x1AFA, .period = 300, .callback = GiveValues};
    const PM_NAME_S name = {.kind = 1, .number = 1};
    // A class has to be registered before its attributes. Adding the same attribute twice is
    // accepted.
    EXPECT_EQ(PM_METRY_AddAttributeFuncEx(lib, 0, 0x1AFA, &name, &name), 1u) << "of an unknown class";
    EXPECT_EQ(PM_METRY_RegisterClassFunc(lib, 0, &cls), 0u);
    EXPECT_EQ(PM_METRY_AddAttributeFuncEx(lib, 0, 0x1AFA, &name, &name), 0u);
    EXPECT_EQ(PM_METRY_AddAttributeFuncEx(lib, 0, 0x1AFA, &name, &name), 0u);

    loop.RunFor(300s);
    EXPECT_EQ(samples, 0u) << "not by the slave";
    // State 0 makes this copy the master. From here 600 s hold two periods of 300 s, hence two
    // samples.
    PM_HAStateNotify(0, lib);
    loop.RunFor(600s);
    EXPECT_EQ(samples, 2u);
    // Asking for a sample pulls a third time. GiveValues reports no change, so the 2 of the second
    // pull is still shown.
    EXPECT_EQ(service.Sample(component.Cid(), 0x1AFA), (std::vector<uint32_t>{0x1AFA, 2})) << "unchanged";
    // Ending the library twice must do no harm. Afterwards the handle is refused, and three more
    // periods bring no pull.
    PM_DestroyLib(lib);
    PM_DestroyLib(lib);
    EXPECT_EQ(PM_HAStateNotify(0, lib), 1u);
    loop.RunFor(900s);
    EXPECT_EQ(samples, 3u);
}

TEST_F(Libraries, GoWithTheLifeOfTheirComponent)
{
    samples = 0;
    const PM_PARAM_S param = {.cid = component.Cid()};
    const PM_CLASS_S cls = {.id = 0x1AFA, .period = 300, .callback = GiveValues};
    void *lib = PM_InitLib(&param);
    EXPECT_EQ(PM_METRY_RegisterClassFunc(lib, 0, &cls), 0u);
    // The component comes back under the same id, but neither the class nor the handle of its
    // former life may come back with it.
    component.Kill();
    component.Construct();
    EXPECT_TRUE(service.Sample(component.Cid(), 0x1AFA).empty()) << "its callback reads the local data that is gone";
    EXPECT_EQ(samples, 0u);
    EXPECT_EQ(PM_HAStateNotify(0, lib), 1u);
}

TEST_F(Libraries, DebugShowsRecordsInBatchesOrByName)
{
    // Row 5 walks the table with First and Next, row 6 looks up one record with Named and gives it
    // back through Release.
    static constexpr GENDBG_ROW_S kRows[] = {{5, First, Next, nullptr, nullptr, KeyOf, nullptr},
                                             {6, nullptr, nullptr, Named, nullptr, nullptr, Release}};
    const GENDBG_REG_S registration = {.row = kRows, .rowBytes = sizeof(kRows)};
    void *lib = nullptr;
    {
        // The registration names no component, unlike the parameters of the other libraries, so
        // the call is made in the scope of one.
        const Component::Scope scope(component);
        ASSERT_EQ(GENDBG_Initialize(&registration, &lib), 0u);
    }
    receive = [lib](const uint8_t *msg) {
        ASSERT_EQ(GENDBG_IsGendbgQueryMsg(msg), 1u);
        EXPECT_EQ(GENDBG_ProcessQueryMsg(DMS_MsgSendCidGet(msg), msg, lib), 0u);
    };
    ConfigClient client(framework, component.Cid());
    const auto show = [&](std::vector<ConfigCondition> conditions) {
        std::string text;
        for (const ConfigRecord &record : client.Show(0x0F510001, std::move(conditions), 2).records)
            text.append(record.bytes.begin(), record.bytes.end()).append("\n");
        return text;
    };
    // Condition 1 chooses the row. Each line is key and value in hex with the low byte first: 1
    // and 0x11 give 01000000 11000000.
    EXPECT_EQ(show({{1, 5}}), "0100000011000000\n0200000022000000\n0300000033000000\n");
    EXPECT_EQ(show({{1, 6}, {2, 3}}), "0300000033000000\n");
    // Named finds no key 9, and there is no row 7. Both give an empty result.
    EXPECT_EQ(show({{1, 6}, {2, 9}}), "");
    EXPECT_EQ(show({{1, 7}}), "");
    EXPECT_EQ(framework.Leaks(), "");
}

TEST_F(Libraries, SyncRecordsOfOneVerificationStandTogether)
{
    const DS_PARAM_S param = {.cid = component.Cid()};
    void *lib = DS_InitLib(&param);
    ASSERT_NE(lib, nullptr);
    DS_AddBeginTimeStamp(lib, 122, "1-1", 3);
    loop.RunFor(5s);
    DS_AddDataStatistics(lib, 122, "1-1", 3, DS_REMOVED, 4);
    // The unknown kind 9 is refused and must not change the 4 that was counted as removed.
    EXPECT_EQ(DS_AddDataStatistics(lib, 122, "1-1", 3, 9, 4), 1u);
    DS_AddEndTimeStamp(lib, 122, "1-1", 3);
    // Together with "1-1" these 63 keys make 64 records.
    for (int i = 0; i < 63; i++)
        DS_AddBeginTimeStamp(lib, 122, std::to_string(i).c_str(), 8);
    ASSERT_EQ(service.SyncRecords().size(), 64u);
    const SyncRecord &record = service.SyncRecords().front();
    EXPECT_EQ(record.end - record.begin, 5s);
    EXPECT_EQ(record.removed, 4u);
    // One more record pushes out the oldest, "1-1", so "0" moves to the front.
    DS_AddBeginTimeStamp(lib, 122, "new", 3);
    EXPECT_EQ(service.SyncRecords().front().key, "0");
}
