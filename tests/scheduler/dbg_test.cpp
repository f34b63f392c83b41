// What a log site costs and writes, and which debug conditions hold it back.
#include "scheduler/rsvp_bas_dbg.h"

#include <filesystem>
#include <fstream>
#include <sstream>

#include "include/rsvp_log.h"
#include "include/rsvp_type_dbg.h"
#include "tests/support/instance.h"

using namespace std::chrono_literals;

static constexpr RSVP_SOURCE_S kSource{1005, "rsvp_bas_data_if"};

class Debug : public InstanceTest
{
  protected:
    ~Debug() override { g_rsvpLogEnable = 0; }

    void AddCond(RSVP_DEBUG_COND_KEY_S key, uint32_t hasSessionId = 0, uint32_t isActive = 1)
    {
        auto *cond = RSVP_New<RSVP_DBG_COND_S>(RSVP_MEM_LOG, local);
        cond->key = key;
        cond->hasSessionId = hasSessionId;
        cond->isActive = isActive;
        EXPECT_FALSE(RSVP_TreeInsert(local->frame.dbgCondTree, cond));
    }
    std::string LastText() { return logs.Records().empty() ? "" : logs.Records().back().text; }
};

TEST_F(Debug, ASiteThatIsOffEvaluatesNothing)
{
    uint32_t evaluated = 0;
    auto value = [&] { return ++evaluated; };
    RSVP_TRACE(RSVP_DBG_RESV, "%u", value());
    EXPECT_EQ(evaluated, 0u);

    local->frame.debugSwitch = RSVP_DBG_RESV;
    RSVP_LOG(local, RSVP_DBG_RESV, kSource, "f", 483, "value %u", value());
    EXPECT_EQ(evaluated, 1u);
    EXPECT_EQ(LastText().find("\r\n[RSVP] <100500483>: value 1"), 0u);
}

TEST_F(Debug, TheLowestCategoryThatIsOnNamesTheItem)
{
    local->frame.debugSwitch = RSVP_DBG_RESV | RSVP_DBG_PATH;
    AddCond({.category = RSVP_DBG_PATH, .type = RSVP_DBGCOND_LSP, .ingress = 9}); // finds no combined site
    local->frame.dbgContext = {.ingress = 1, .flags = RSVP_DBGCTX_INGRESS};
    RSVP_TRACE(RSVP_DBG_RESV | RSVP_DBG_PATH, "both");
    ASSERT_FALSE(logs.Records().empty());
    EXPECT_EQ(logs.Records().back().id, 0x9040100u + 7);
}

TEST_F(Debug, ConditionsLetMatchingMessagesThrough)
{
    const RSVP_DEBUG_COND_KEY_S resv = {.category = RSVP_DBG_RESV, .type = RSVP_DBGCOND_LSP};
    RSVP_DEBUG_COND_KEY_S bySession = resv;
    bySession.sessionId = 5;
    RSVP_DEBUG_COND_KEY_S byIngress = resv;
    byIngress.ingress = 7;
    const struct {
        const char *name;
        RSVP_DEBUG_COND_KEY_S key;
        uint32_t hasSessionId;
        uint32_t mask;
        RSVP_DBG_CONTEXT_S context;
        uint32_t result;
    } rows[] = {
        {"any value", resv, 0, RSVP_DBG_RESV, {.sessionId = 3, .flags = RSVP_DBGCTX_ALL}, RSVP_OK},
        {"session 0 named", resv, 1, RSVP_DBG_RESV, {.sessionId = 3, .flags = RSVP_DBGCTX_SESSION}, RSVP_ERR},
        {"other session", bySession, 1, RSVP_DBG_RESV, {.sessionId = 3, .flags = RSVP_DBGCTX_SESSION}, RSVP_ERR},
        {"same session", bySession, 1, RSVP_DBG_RESV, {.sessionId = 5, .flags = RSVP_DBGCTX_SESSION}, RSVP_OK},
        {"nothing known", bySession, 1, RSVP_DBG_RESV, {}, RSVP_OK},
        {"other ingress", byIngress, 0, RSVP_DBG_RESV, {.ingress = 8, .flags = RSVP_DBGCTX_INGRESS}, RSVP_ERR},
        {"other category", byIngress, 0, RSVP_DBG_PATH, {.ingress = 8, .flags = RSVP_DBGCTX_INGRESS}, RSVP_OK},
        {"errors are never held back",
         {.category = RSVP_DBG_ERROR, .type = RSVP_DBGCOND_LSP, .ingress = 7},
         0,
         RSVP_DBG_ERROR,
         {.ingress = 8, .flags = RSVP_DBGCTX_INGRESS},
         RSVP_OK},
        {"other neighbour",
         {.category = RSVP_DBG_HELLO, .type = RSVP_DBGCOND_NBR, .nbrAddr = 1},
         0,
         RSVP_DBG_HELLO,
         {.nbrAddr = 2, .flags = RSVP_DBGCTX_NBR},
         RSVP_ERR},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        AddCond(row.key, row.hasSessionId);
        local->frame.dbgContext = row.context;
        EXPECT_EQ(RSVP_DbgCheckAllCond(row.mask, local), row.result);
        RSVP_DestroyDbgCondTree(local);
    }

    AddCond(bySession, 1);
    AddCond(byIngress);
    AddCond({.category = RSVP_DBG_RESV, .type = RSVP_DBGCOND_LSP, .egress = 1}, 0, 0); // not in force
    local->frame.dbgContext = {.sessionId = 3, .ingress = 7, .flags = RSVP_DBGCTX_SESSION | RSVP_DBGCTX_INGRESS};
    EXPECT_EQ(RSVP_DbgCheckAllCond(RSVP_DBG_RESV, local), RSVP_OK); // one of several is enough

    // A site with several categories: for one that is on and lets the message pass.
    local->frame.dbgContext = {.sessionId = 3, .ingress = 8, .flags = RSVP_DBGCTX_SESSION | RSVP_DBGCTX_INGRESS};
    local->frame.debugSwitch = RSVP_DBG_RESV;
    EXPECT_EQ(RSVP_DbgCheckAllCond(RSVP_DBG_RESV | RSVP_DBG_EVENT, local), RSVP_ERR);
    local->frame.debugSwitch = RSVP_DBG_RESV | RSVP_DBG_EVENT;
    EXPECT_EQ(RSVP_DbgCheckAllCond(RSVP_DBG_RESV | RSVP_DBG_EVENT, local), RSVP_OK);
}

TEST_F(Debug, NamesTheMessageInHand)
{
    const struct {
        uint32_t mask;
        uint32_t flags;
        const char *text;
    } rows[] = {
        {RSVP_DBG_HELLO, 0, "nbrAddr=ALL"},
        {RSVP_DBG_HELLO, RSVP_DBGCTX_NBR, "nbrAddr=6"},
        {RSVP_DBG_RESV, RSVP_DBGCTX_INGRESS | RSVP_DBGCTX_SESSION,
         "ingr=167772161&egr=ALL&sess=5&lspid=ALL&s2ldest=ALL"},
        {0x100000, RSVP_DBGCTX_ALL, "ingr=ALL&egr=ALL&sess=ALL&lspid=ALL&s2ldest=ALL"},
    };
    for (const auto &row : rows) {
        local->frame.dbgContext = {.sessionId = 5, .ingress = 0x0A000001, .nbrAddr = 6, .flags = row.flags};
        RSVP_DbgGetConditionStr(row.mask, local);
        EXPECT_STREQ(local->frame.dbgCondStr, row.text);
    }
}

TEST_F(Debug, LongTextsAreCut)
{
    local->frame.debugSwitch = RSVP_DBG_EVENT;
    std::string text(5000, 'x');
    RSVP_TRACE(RSVP_DBG_EVENT, "%s", text.c_str());
    EXPECT_EQ(std::strlen(local->frame.logBuffer), RSVP_LOG_BUFFER_SIZE - 2u);

    for (uint32_t i = 0; i < 20; i++)
        RSVP_TraceInfoToBuf(local, "%s", text.c_str());
    EXPECT_EQ(local->frame.traceWrapped, 1u);
    EXPECT_LT(local->frame.tracePos, RSVP_TRACE_BUFFER_SIZE);
}

TEST_F(Debug, TextsThatCannotBeFormattedAreReported)
{
    static constexpr wchar_t kNoAscii[] = {0x4E2D, 0};
    local->frame.debugSwitch = RSVP_DBG_EVENT;
    RSVP_LOG(local, RSVP_DBG_EVENT, kSource, "f", 483, "%ls", kNoAscii);
    EXPECT_EQ(LastText(), "\r\n[RSVP] <100500483>: ");
    RSVP_TraceInfoToBuf(local, "%ls", kNoAscii);
    ASSERT_EQ(rsvp.Assertions().size(), 2u);
    EXPECT_EQ(rsvp.Assertions()[0], "rsvp_bas_data_if:483 snprintf_truncated_s error, return value is -1");
    EXPECT_TRUE(rsvp.Assertions()[1].ends_with(" vsnprintf_truncated_s error, return value is -1"));
    rsvp.ClearAssertions();
}

TEST_F(Debug, FileLogTakesEveryLineUnderTheRootDirectory)
{
    namespace fs = std::filesystem;
    const fs::path root = fs::temp_directory_path() / ("rsvp_log_" + std::to_string(getpid()));
    fs::create_directories(root / "var/log");
    router.rootPath = root;
    g_acRSVPCurrentFileName[0] = '\0';

    loop.RunFor(3723004ms); // from midnight
    RSVP_TRACE(RSVP_DBG_RESV, "dropped");
    g_rsvpLogEnable = 1;
    RSVP_LOG(local, RSVP_DBG_RESV, kSource, "RSVP_Example", 7, "first");
    local->RsvpWorkMode = RSVP_ROLE_SLAVE;
    RSVP_LogInfo(local, 0, "f", "g", 8, "%u", 2u);
    RSVP_LogInfo(nullptr, 0, "f", "g", 9, "third");
    g_rsvpLogEnable = 0;
    g_acRSVPCurrentFileName[0] = '\0';

    std::ostringstream text;
    text << std::ifstream(root / "var/log/RSVP_LOGOUT.log").rdbuf();
    fs::remove_all(root);
    EXPECT_EQ(text.str(), "\r\n[RSVP M] [1:2:3:4] <RSVP_Example:rsvp_bas_data_if:7>:first \r\n"
                          "\r\n[RSVP S] [1:2:3:4] <f:g:8>:2 \r\n"
                          "\r\n[RSVP N] [1:2:3:4] <f:g:9>:third \r\n");
}
