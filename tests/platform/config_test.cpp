// The configuration framework between a client and a scripted component, the database, and the inspect service.
#include <cstring>
#include <memory>

#include <gtest/gtest.h>

#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/inspect.h"
#include "platform/sim/config.h"
#include "platform/sim/host.h"

using namespace std::chrono_literals;

namespace
{
// The class for tests that need no particular one. The database tells its records apart by their
// first word, so {1, 2} and {1, 3} are one record.
constexpr uint32_t kClass = 0x09052339;

// A copy of a request in a block of just its size: reading past it shows under the sanitizer.
std::unique_ptr<uint8_t[]> CopyOf(const uint8_t *msg)
{
    // A request begins with its own total length as a big-endian 16-bit number, which gives both
    // the size of the block and the number of bytes to copy.
    auto copy = std::make_unique<uint8_t[]>(LoadBe16(msg));
    std::memcpy(copy.get(), msg, LoadBe16(msg));
    return copy;
}

// Joins a scripted component to the framework and a client on one router. The order of the members
// matters: each is built from those above it and destroyed before them, and answer stands first
// because the component's handler calls it.
class Config : public testing::Test
{
  protected:
    Config() { framework.Places().AddInstance(instance.Pid()); }
    // The body runs before any member is destroyed, so the framework can still be asked. Every
    // test thus also checks that its responses and selections were given back.
    ~Config() override { EXPECT_EQ(framework.Leaks(), ""); }

    // A test sets this before it lets a request arrive, since calling an empty std::function
    // throws.
    std::function<void(uint8_t *req)> answer; // by the component
    Loop loop;
    Router router{loop, "A"};
    ConfigFramework framework{router};
    // The copy lives only until answer returns. A test that replies later has to make a copy of
    // its own.
    Component &instance = router.Add({.onMessage = [this](const uint8_t *msg) { answer(CopyOf(msg).get()); }});
    ConfigClient client{framework};
};

// Answers a query with one 4-byte record, and saves a key of 4 bytes when more follow.
void AnswerQuery(const void *req, uint32_t value, bool isMore)
{
    CMF_RSP *rsp = nullptr;
    // ASSERT leaves only this helper, not the calling test, but it keeps the lines below from
    // using a null response.
    ASSERT_EQ(CMF_CreateMsg(req, CMF_RSP_KIND, &rsp), 0u);
    const Bytes record = BeWords({value});
    EXPECT_EQ(CMF_AddRec(&rsp, record.data(), 4, kClass), 1u) << "no answer is open yet";
    // Opens the answer to the query, and only then are records accepted: the same CMF_AddRec call
    // gives 1 before this line and 0 after it.
    CMF_AddQueryRec(&rsp, 0);
    EXPECT_EQ(CMF_AddRec(&rsp, record.data(), 4, kClass), 0u);
    if (isMore) {
        // The key is the value just sent. The client hands it back as the option data of its next
        // request, which tells the component where to go on.
        CMF_AddOptionData(&rsp, record.data(), 4);
        CMF_AddOptionData(&rsp, "late", 4); // the first key counts
        // Without this code the client would take the batch for the last one and never send the
        // key back.
        CMF_SetRetCode(rsp, 0, CMF_MORE);
    }
    EXPECT_EQ(CMF_SndRspMsg(req, rsp, 0, 0), 0u);
}
} // namespace

TEST_F(Config, ARequestReadsBackThroughItsAccessors)
{
    // The first atom has a record and no conditions, the second has conditions and a query number
    // but no record, so each accessor meets both a present and an absent part.
    const Bytes encoded = EncodeRequest(
        {CMF_REQ_CONFIG,
         {{CMF_OP_SET, kClass, {1, 2, 3}}, {CMF_OP_DISPLAY, 7, {}, {{3, 0x0A000001}, {4, Bytes{0, 9}}}, 20}},
         {5, 6, 7}},
        1);
    const auto req = CopyOf(encoded.data());
    EXPECT_EQ(req[3], CMF_REQ_CONFIG);
    EXPECT_EQ(CMF_GetTransType(req.get()), 0u);
    EXPECT_EQ(CMF_GetBlockNum(req.get()), 2u);
    EXPECT_EQ(CMF_GetOptionSize(req.get()), 3u);
    const void *data = nullptr;
    ASSERT_EQ(CMF_GetOptionData(req.get(), &data), 0u);
    // The option size stays 3, yet a fourth byte can be read and is zero, so a short key may be
    // loaded as a whole word.
    EXPECT_EQ(std::memcmp(data, "\5\6\7\0", 4), 0);

    void *atom = nullptr;
    // A null atom starts the walk, and each call moves the pointer on to the next atom.
    ASSERT_EQ(CMF_GetNextAtom(req.get(), &atom), 0u);
    uint16_t seq = 0;
    CMF_GetAtomSeq(atom, &seq);
    EXPECT_EQ(seq, 1);
    ASSERT_EQ(CMF_GetRecData(atom, &data), 0u);
    EXPECT_EQ(std::memcmp(data, "\1\2\3", 3), 0);

    ASSERT_EQ(CMF_GetNextAtom(req.get(), &atom), 0u);
    uint32_t number = 0;
    CMF_GetQueryNum(atom, &number);
    EXPECT_EQ(number, 20u);
    ASSERT_EQ(CMF_GetRecData(atom, &data), 0u);
    // A missing record is no error: the result is 0 and the pointer is null, so callers must test
    // the pointer too.
    EXPECT_EQ(data, nullptr);
    const CMF_FIELD_S *field = nullptr;
    ASSERT_EQ(CMF_GetTblFldCond(atom, 0, &field, &data), 0u);
    EXPECT_EQ(field->fieldId, 3);
    EXPECT_EQ(LoadBe32(data), 0x0A000001u);
    ASSERT_EQ(CMF_GetTblFldCond(atom, 1, &field, &data), 0u);
    EXPECT_EQ(field->width, 2);
    // The value {0, 9} is 2 bytes wide and is filled up with zeros behind it: 00 09 00 00 loads as
    // 0x00090000.
    EXPECT_EQ(LoadBe32(data), 0x00090000u) << "four bytes are readable";
    // An index behind the last condition gives 1 and also clears field, so nothing is left of the
    // condition read before.
    EXPECT_EQ(CMF_GetTblFldCond(atom, 2, &field, &data), 1u);
    EXPECT_EQ(field, nullptr);

    // The end of the walk is result 0 with a null atom, unlike a damaged atom, which gives another
    // result.
    ASSERT_EQ(CMF_GetNextAtom(req.get(), &atom), 0u);
    EXPECT_EQ(atom, nullptr);
}

// Each 16-bit place of the second atom is damaged in turn: no accessor may leave the block.
TEST_F(Config, ADamagedAtomEndsTheWalk)
{
    const Bytes good =
        EncodeRequest({CMF_REQ_CONFIG, {{CMF_OP_SET, 1}, {CMF_OP_SET, 2, {1, 2, 3, 4}, {{1, 5}}}, {CMF_OP_SET, 3}}}, 1);
    uint32_t refused = 0;
    // The bound at + 1 < size keeps both bytes of the damage inside the copy.
    for (size_t at = 84 + 20; at + 1 < good.size(); at += 2) {
        SCOPED_TRACE(at);
        // A fresh copy for each place keeps the damages apart, so every round tests exactly one.
        const auto req = CopyOf(good.data());
        StoreBe16(&req[at], 0xFFFF);
        void *atom = nullptr;
        uint32_t result = 0;
        // The accessors' results don't matter here. They are called so that the sanitizer sees a
        // read outside the exactly sized block.
        while ((result = CMF_GetNextAtom(req.get(), &atom)) == 0 && atom) {
            const CMF_FIELD_S *field = nullptr;
            const void *data = nullptr;
            CMF_GetTblFldCond(atom, 0, &field, &data);
            CMF_GetRecData(atom, &data);
        }
        refused += result;
        if (result != 0) {
            // A refusal leaves the walk at its end: the next call reports no more atoms instead of
            // starting over, so a caller that ignores the error doesn't loop forever.
            EXPECT_EQ(CMF_GetNextAtom(req.get(), &atom), 0u);
            EXPECT_EQ(atom, nullptr);
        }
    }
    // Only a lower bound, since a changed byte of plain record data doesn't break the walk.
    EXPECT_GE(refused, 5u);
}

TEST_F(Config, ShowRunsAllBatchesAndEndsWhereNoneGoesOn)
{
    std::vector<uint32_t> keys; // that the component got back
    const auto serve = [&](uint32_t count, bool isAlwaysMore) {
        keys.clear();
        // The handler outlives this call of serve, so count and isAlwaysMore are copied. The list
        // of keys belongs to the test body and may be referred to.
        answer = [&keys, count, isAlwaysMore](uint8_t *req) {
            const void *key = nullptr;
            // The first request has no option data and counts as position 0.
            const uint32_t last = CMF_GetOptionData(req, &key) == 0 ? LoadBe32(key) : 0;
            keys.push_back(last);
            // With count 3 the positions 0, 1 and 2 give the records 1, 2 and 3. The last one is
            // not below count, so it is sent without CMF_MORE.
            const uint32_t next = std::min(last + 1, count);
            AnswerQuery(req, next, isAlwaysMore || next < count);
        };
        return client.Show(kClass);
    };

    ShowResult result = serve(3, false);
    EXPECT_EQ(result.end, ShowEnd::Complete);
    EXPECT_EQ(keys, (std::vector<uint32_t>{0, 1, 2}));
    EXPECT_EQ(result.records,
              (std::vector<ConfigRecord>{{kClass, BeWords({1})}, {kClass, BeWords({2})}, {kClass, BeWords({3})}}));

    // The keys run 1, 2, 2: min(2 + 1, 2) is 2 again. A key that doesn't move would go on forever,
    // so the client gives up.
    EXPECT_EQ(serve(2, true).end, ShowEnd::Stuck) << "the same position again and again";

    answer = [](uint8_t *) {};
    EXPECT_EQ(client.Show(kClass).end, ShowEnd::NoAnswer);
}

TEST_F(Config, AKeptCopyIsAnsweredLater)
{
    answer = [this](uint8_t *req) {
        // The request is gone once the handler returns. Shared ownership keeps the lambda below
        // copyable, which a captured unique_ptr would not.
        std::shared_ptr<uint8_t[]> kept = CopyOf(req);
        loop.After(
            50s, [kept] { AnswerQuery(kept.get(), 7, false); }, &instance);
    };
    EXPECT_EQ(client.Show(kClass).records, (std::vector<ConfigRecord>{{kClass, BeWords({7})}}));

    // Too late: the client waits no longer. Its response is gone all the same.
    answer = [this](uint8_t *req) {
        std::shared_ptr<uint8_t[]> kept = CopyOf(req);
        loop.After(
            100s,
            [kept] {
                CMF_RSP *rsp = nullptr;
                CMF_CreateMsg(kept.get(), CMF_RSP_KIND, &rsp);
                // The result 1 says that nobody waits for this response. It is used up even so, or
                // the leak check of the fixture would fail.
                EXPECT_EQ(CMF_SndRspMsg(kept.get(), rsp, 0, 0), 1u);
            },
            &instance);
    };
    EXPECT_EQ(client.Show(kClass).end, ShowEnd::NoAnswer);
    // The late answer is still pending when Show gives up. Running on lets it come due while the
    // fixture lives.
    loop.RunFor(20s);
}

TEST_F(Config, AChangeIsStoredFirstAndThenToldToEveryCopy)
{
    uint32_t stored = 0;
    answer = [&](uint8_t *req) {
        // Read while the component handles the change: one record here proves that the database
        // was written before the message arrived.
        stored = static_cast<uint32_t>(framework.Db().Records(kClass).size());
        CMF_RSP *rsp = nullptr;
        CMF_CreateMsg(req, CMF_RSP_KIND, &rsp);
        CMF_AddOpInfoArea(&rsp, CMF_OP_SET, 0, 1);
        CMF_SndRspMsg(req, rsp, 0, 0);
    };
    // A second component with the same pid is a copy of the first. It gets the change as well but
    // never answers.
    Component &slave = router.Add({.pid = instance.Pid(), .onMessage = [](const uint8_t *) {}});
    client.Set(kClass, BeWords({1, 2}));
    loop.RunReady();
    EXPECT_EQ(stored, 1u);
    const std::vector<ConfigResponse> answers = client.TakeAnswers();
    ASSERT_EQ(answers.size(), 1u) << "the slave withholds its answer";
    EXPECT_EQ(answers[0].cid, instance.Cid());
    EXPECT_EQ(answers[0].results, (std::vector<ConfigResult>{{CMF_OP_SET, 0, 1}}));
    slave.Kill();

    // No loop runs between the change and the check, so the database is written inside the call
    // itself.
    client.Set(kClass, BeWords({1, 3})); // the same key
    EXPECT_EQ(framework.Db().Records(kClass), std::vector<Bytes>{BeWords({1, 3})});
    client.RemoveAll(kClass);
    EXPECT_TRUE(framework.Db().Records(kClass).empty());
    // Delivers what the last changes have sent while stored, which the handler refers to, still
    // exists.
    loop.RunReady();
}

TEST_F(Config, ASlowSelectionReadsTheRecordsAsTheyAre)
{
    constexpr uint32_t kTable = CMF_TableOfClass(kClass);
    ConfigDb &db = framework.Db();
    // Put in out of order on purpose: the selection has to return them by ascending key.
    for (const uint32_t key : {4, 2, 1, 3})
        db.Put(kClass, BeWords({key, 10}));

    const CMF_DB_FIELDS_S all = {.all = 0xFF};
    uint32_t select = 0;
    ASSERT_EQ(CMF_DBBeginSelect(db.Id(), kTable, nullptr, &all, &select), 0u);
    std::vector<Bytes> read;
    // A record has 8 bytes and the buffer 12. The filler 0xEE shows that a fetch clears the rest,
    // as the expected third word is 0.
    Bytes data(12, 0xEE);
    CMF_DB_FETCH_S fetch = {12, 1, 12, 12, data.data()};
    while (CMF_DBFetchSelectRec(select, &fetch) == 0) {
        read.push_back(data);
        // Both changes lie ahead of the reading position and both are seen: record 2 comes with
        // its new value 20 and record 3 not at all. A selection is therefore no snapshot.
        if (read.size() == 1) { // while a restore is under way
            db.Put(kClass, BeWords({2, 20}));
            db.Erase(kClass, BeWords({3}));
        }
    }
    EXPECT_EQ(read, (std::vector<Bytes>{BeWords({1, 10, 0}), BeWords({2, 20, 0}), BeWords({4, 10, 0})}));
    EXPECT_EQ(CMF_DBFetchSelectRec(select, &fetch), CMF_DB_END) << "the end repeats";
    EXPECT_EQ(fetch.recNum, 0);
    EXPECT_EQ(CMF_DBEndSelect(select), 0u);
    // An ended selection is unknown from then on, so ending it twice is an error.
    EXPECT_EQ(CMF_DBEndSelect(select), 1u);

    // Fields count from 0, so field 1 is the second word, and only {2, 20} matches. The operator
    // left at 0 compares for equality.
    CMF_DB_COND_S cond = {.count = 1};
    cond.item[0].field = 1;
    StoreBe32(cond.item[0].value, 20);
    ASSERT_EQ(CMF_DBBeginSelect(db.Id(), kTable, &cond, &all, &select), 0u);
    // The matching record needs 8 bytes. The failed fetch still moves past it, so the next one
    // finds the end and the record can't be fetched again with more room.
    fetch.recLen = 4;
    EXPECT_EQ(CMF_DBFetchSelectRec(select, &fetch), 1u) << "no room for the record";
    EXPECT_EQ(CMF_DBFetchSelectRec(select, &fetch), CMF_DB_END);
    CMF_DBEndSelect(select);
    // Another operator is refused at the start, and then there is no selection to end.
    cond.item[0].oper = 1;
    EXPECT_EQ(CMF_DBBeginSelect(db.Id(), kTable, &cond, &all, &select), 1u);
}

TEST_F(Config, RecordsAreToldApartByTheKeyOfTheirClass)
{
    static const struct {
        const char *name;
        uint32_t classId;
        Bytes first;
        Bytes second;
        // 1 when the second record replaces the first, 2 when their keys differ. The peers differ
        // in their fifth word, 7 against 8, and both stay; a different interface alone makes no
        // new instance.
        size_t kept;
    } kCases[] = {
        {"by the first word", kClass, BeWords({1, 2}), BeWords({1, 3}), 1},
        {"peers", 0x0D30A2DB, BeWords({23, 0, 1, 0, 7, 0, 0}), BeWords({23, 0, 1, 0, 8, 0, 0}), 2},
        {"instances by interface", 0x0D30A6BA, BeWords({26, 7, 0, 1, 0, 5}), BeWords({26, 8, 0, 1, 0, 5}), 1},
        {"bypass attributes", 0x0904B0AD, BeWords({1, 2, 3}), BeWords({9, 9, 3}), 1},
        {"a switch alone", 0x0C25BFA0, BeWords({1}), BeWords({0}), 1},
    };
    for (const auto &row : kCases) {
        SCOPED_TRACE(row.name);
        // A database of its own for each row, so that the count starts from none.
        ConfigDb db(router);
        db.Put(row.classId, row.first);
        db.Put(row.classId, row.second);
        EXPECT_EQ(db.Records(row.classId).size(), row.kept);
    }
}

TEST_F(Config, TheDeploymentTellsWhereThePeersAre)
{
    Deployment &places = framework.Places();
    places.AddPeer(101, 500);
    places.SetCid(instance.Location(), 500, 501);
    uint32_t found = 0;
    EXPECT_EQ(CMF_GetPIDByLocation(101, 0, router.Number(), 0, instance.Location(), &found), 0u);
    EXPECT_EQ(found, 500u);
    EXPECT_EQ(CMF_GetCIDInLoc(instance.Location(), 500, &found), 0u);
    EXPECT_EQ(found, 501u);
    const uint32_t key[7] = {0, router.Number(), 0, 10034, 26, 1, 8066};
    EXPECT_EQ(SOCK_GetPidFromDbInSockIndx(key, &found), 0u);
    EXPECT_EQ(found, 500u);
    EXPECT_EQ(CMF_GetPIDByLocation(102, 0, router.Number(), 0, instance.Location(), &found), 1u);
    EXPECT_EQ(found, 500u) << "untouched on failure";
    EXPECT_EQ(framework.Db().Records(0x0D30A6BA).size(), 1u) << "the first instance fixes the kind of all";
}

namespace
{
// Prints the numbers 0 to 99 as lines, over as many calls as it takes. The continuation is the key
// saved by the call before, or null at first.
uint32_t ShowLines(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *continuation, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_INSPECT_FILL_CTX_S ctx = {.application = 26};
    const uint32_t begin = continuation ? LoadBe32(continuation) : 0;
    // Only a query with the condition {5, 8} has this parameter, and then one more line comes
    // before the numbers.
    if (APP_CMF_IsExistQueryParam(param, local) == 1)
        APP_CMF_FillOneLine(rsp, param->output, &ctx, param->fourth == 8 ? "fourth is 8" : "wrong", local);
    for (uint32_t i = begin; i < 100; i++) {
        if (APP_CMF_FillOneLine(rsp, param->output, &ctx, std::to_string(i).c_str(), local) != CMF_INSPECT_FULL)
            continue;
        EXPECT_EQ(APP_CMF_FillOneLine(rsp, param->output, &ctx, "dropped", local), CMF_INSPECT_FULL);
        const Bytes next = BeWords({i + 1});
        CMF_AddOptionData(rsp, next.data(), 4);
        CMF_SetRetCode(*rsp, 0, CMF_MORE);
        break;
    }
    // Closes the output on both ways out of the loop. A line after that is dropped and told so by
    // a result other than that of a full output.
    APP_CMF_FillOver(rsp, param->output, &ctx, local);
    EXPECT_EQ(APP_CMF_FillOneLine(rsp, param->output, &ctx, "dropped", local), CMF_INSPECT_CLOSED);
    return 0;
}
} // namespace

TEST_F(Config, InspectGoesOnAfterTheLineThatFilledTheOutput)
{
    answer = [](uint8_t *req) {
        static constexpr RSVP_INSPECT_PROC_S kRows[] = {{3, ShowLines, "lines"}};
        const RSVP_INSPECT_TBL_DESC_S table = {26, 1, kRows};
        void *atom = nullptr;
        CMF_RSP *rsp = nullptr;
        CMF_GetNextAtom(req, &atom);
        CMF_CreateMsg(req, CMF_RSP_KIND, &rsp);
        // The condition {1, 3} of the atom picks the row with the number 3, and so ShowLines.
        EXPECT_EQ(APP_CMF_InspectQuery(atom, req, &rsp, &table, nullptr), 0u);
        CMF_SndRspMsg(req, rsp, 0, 0);
    };
    const ShowResult result = client.Show(0x09732301, {{1, 3}});
    EXPECT_EQ(result.batches, 2u) << "64 lines fit at least";
    ASSERT_EQ(result.records.size(), 100u);
    // Record 64 holds the text 64 with its closing zero, so no line was lost or repeated up to
    // there.
    EXPECT_EQ(result.records[64].bytes, (Bytes{'6', '4', 0}));
    EXPECT_EQ(client.Show(0x09732301, {{1, 3}, {5, 8}}, 1000).records.front().bytes.size(), sizeof("fourth is 8"));
    // A number without a row is no error for the component: the query still returns 0 and its
    // answer is just empty.
    EXPECT_TRUE(client.Show(0x09732301, {{1, 4}}).records.empty()) << "there is no such item";
}
