// Health errors: what reaches the diagnostic log, and the limits of flow control.
#include "basic/maintain/rsvp_bas_healtherr.h"

#include "include/rsvp_type_key.h"
#include "include/rsvp_type_maintain.h"
#include "platform/calendar.h"
#include "scheduler/rsvp_bas_timer_health.h"
#include "tests/support/local_data.h"

using namespace std::chrono_literals;

class HealthErrors : public LocalDataTest
{
  protected:
    HealthErrors() { local->config.orluHealthSwitch = RSVP_ORLU_ON; }
    ~HealthErrors() override { RSVP_DestroyOrluHealthExceptionInfo(local); }

    // The lines written since the last call, one by one.
    std::vector<std::string> TakeLines()
    {
        std::vector<std::string> lines = logs.Texts(0x09061072);
        logs.Clear();
        return lines;
    }
    void StoreSlowQuery()
    {
        RSVP_S2L_LEAF_KEY_S key{.tunnelId = 5, .lspId = 1, .destination = 0xA000009, .sender = 0xA000001};
        RSVP_CreateAndStoreOrluHealthErrInfo(&key, RSVP_HEALTHERR_SLOW_ROUTE_QUERY, local);
    }
    // What the label controller's channel reports, and what its callback makes of it.
    void BeginFlowControl()
    {
        local->label.flowCtrlState = RSVP_FLOWCTRL_ACTIVE;
        RSVP_StartOrluHealthFlowCtrlLogTimer(RSVP_FLOWCTRL_ONCE, 0xAB, local);
        local->label.flowCtrlStart = QOD_SecondNow();
        RSVP_StartOrluHealthFCSTimer(RSVP_FLOWCTRL_TOTAL, 0xAB, local);
    }
    void EndFlowControl()
    {
        local->label.flowCtrlState = RSVP_FLOWCTRL_ENDED;
        RSVP_StopOrluHealthFlowCtrlLogTimer(RSVP_FLOWCTRL_ONCE, 0xAB, local);
        local->label.flowCtrlSeconds += QOD_SecondNow() - local->label.flowCtrlStart;
        local->label.flowCtrlStart = 0;
    }
};

static const std::string kSlowQuery = "[COMPUTE_PATH_LONG_TIME] CSPF computation consumed more than 15 seconds."
                                      "(MsgType:QueryRoute LSPKey:0xa000001:5:0xa000009:1, SuppressedNum=";
static const std::string kOnce = "[FLOWCTL_LSC_OCCUR] Flow control between the RSVP and LSC(0XAB) components took more "
                                 "than 20s at one time.(SuppressedNum=0)";
static const std::string kTotal =
    "[FLOWCTL_LSC_TOTAL] Flow control between the RSVP and LSC(0XAB) components took more "
    "than 6 minutes within an interval of 10 minutes.";

TEST_F(HealthErrors, SuppressedEventsAreCountedAndReportedLater)
{
    for (uint32_t i = 0; i < 4; i++)
        StoreSlowQuery();
    EXPECT_EQ(TakeLines(), std::vector{kSlowQuery + "0)"});
    loop.RunFor(601s);
    EXPECT_EQ(TakeLines(), std::vector{kSlowQuery + "3)"});
    StoreSlowQuery();
    EXPECT_EQ(TakeLines(), std::vector{kSlowQuery + "0)"});
    for (uint32_t i = 0; i < 5; i++) {
        loop.RunFor(601s);
        StoreSlowQuery();
    }
    EXPECT_EQ(RSVP_ListSize(RSVP_TreeFirst(local->maintain.healthErrorTree)->detailList), 2u) << "the newest ones";
    TakeLines();

    local->config.orluHealthSwitch = RSVP_ORLU_FOLLOW; // the global switch is off
    loop.RunFor(601s);
    TakeLines();
    StoreSlowQuery();
    EXPECT_EQ(TakeLines(), std::vector<std::string>());
}

TEST_F(HealthErrors, FlowControlOf20SecondsIsReported)
{
    loop.RunFor(1s);
    BeginFlowControl();
    loop.RunFor(19s);
    EndFlowControl();
    loop.RunFor(60s);
    EXPECT_EQ(TakeLines(), std::vector<std::string>());

    BeginFlowControl();
    loop.RunFor(20s);
    EndFlowControl();
    EXPECT_EQ(TakeLines(), std::vector{kOnce});
    loop.RunFor(601s); // to the end of the sampling window
}

TEST_F(HealthErrors, FlowControlThatAddsUpTo360SecondsIsReported)
{
    loop.RunFor(1s);
    for (uint32_t seconds : {359, 360}) {
        BeginFlowControl();
        for (uint32_t done = 0; done < seconds; done++) { // never long at one time
            loop.RunFor(1s);
            EndFlowControl();
            BeginFlowControl();
        }
        EndFlowControl();
        loop.RunFor(601s);
        EXPECT_EQ(TakeLines(), seconds == 360 ? std::vector{kTotal} : std::vector<std::string>());
    }

    BeginFlowControl(); // still going on when the window ends
    loop.RunFor(601s);
    EndFlowControl();
    EXPECT_EQ(TakeLines(), (std::vector{kOnce, kTotal}));
    loop.RunFor(601s);
    TakeLines();
    BeginFlowControl(); // the next window starts from 0
    loop.RunFor(10s);
    EndFlowControl();
    loop.RunFor(601s);
    EXPECT_EQ(TakeLines(), std::vector<std::string>());
}

TEST_F(HealthErrors, NothingIsLostTrackOfWithoutMemory)
{
    for (uint32_t n = 1; n < 8; n++) {
        component.FailAllocation(n);
        StoreSlowQuery();
        component.FailAllocation(0);
        RSVP_DestroyOrluHealthExceptionInfo(local);
    }
    TakeAssertions();
}

TEST_F(HealthErrors, UnknownComponentsHaveACutName)
{
    char name[RSVP_COMPONENT_NAME_SIZE + 1] = {};
    name[RSVP_COMPONENT_NAME_SIZE] = '#';
    uint32_t kind = 0;
    RSVP_GetOrluHealthFlowCtrlComponetStrName(2, name, &kind, local);
    EXPECT_STREQ(name, "UNKNOWN_COM");
    EXPECT_EQ(name[RSVP_COMPONENT_NAME_SIZE], '#');
    EXPECT_EQ(kind, 55u);
}
