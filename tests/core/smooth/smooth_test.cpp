// The two smoothing machines, and the job that subscribes to the interfaces again.
#include <gtest/gtest.h>

#include "basic/interface/rsvp_bas_data_if.h"
#include "core/interface/rsvp_cor_loopback.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "core/smooth/rsvp_cor_ha_smooth_ifm.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_job.h"
#include "tests/support/instance.h"

using Smoothing = InstanceTest;

// A line for each state: "next state/action" for each event, as the runner performs them.
static std::string Steps(bool isPassive, uint32_t states, uint32_t events, RSVP_LOCAL_DATA_S *local)
{
    // The action is only returned and not performed, so the table can be walked without touching
    // the smoothing data of the instance.
    const RSVP_SMOOTH_MACHINE_S machine{
        .name = "TEST",
        .isPassive = isPassive,
        .act = [](const RSVP_FSM_CELL_S &step, RSVP_SMOOTH_RUN_S *, RSVP_LOCAL_DATA_S *) { return step.action; }};
    std::string text;
    // States and events are both numbered from 1, and the caller passes the highest number of
    // each.
    for (uint32_t state = 1; state <= states; state++) {
        for (uint32_t event = 1; event <= events; event++) {
            // Each cell starts from a fresh run in the given state, so no step depends on the one
            // before it.
            RSVP_SMOOTH_RUN_S run{.state = state};
            uint32_t action = RSVP_RunSmoothFsm(machine, &run, event, local);
            text += std::to_string(run.state) + "/" + std::to_string(action) + (event < events ? " " : "\n");
        }
    }
    return text;
}

// The rows are states and the columns are events, in the order given above each table. In the
// first table, "3/3" in the second row means that a begin ack in state 2 leads to state 3 with
// action 3, while the same event in state 3 gives "3/6" and changes nothing. Peer down leads back
// to state 1 from each state of both machines. A change to a machine must be matched in its cell
// here.
TEST_F(Smoothing, MachinesTakeEveryEventInEveryState)
{
    // request, begin ack, batch done, end ack, verify, batch misorder, misorder, peer down, end
    EXPECT_EQ(Steps(false, 8, 9, local), "2/1 1/6 1/6 1/6 5/1 2/1 2/1 1/6 8/6\n"   // init
                                         "2/1 3/3 2/6 2/6 2/6 2/1 2/1 1/6 8/6\n"   // smoothing: beginning
                                         "2/2 3/6 4/4 3/6 3/6 2/2 2/2 1/5 8/5\n"   // batch
                                         "2/1 4/6 4/6 8/6 4/6 2/1 2/1 1/6 8/6\n"   // ending
                                         "2/1 6/3 5/6 5/6 5/1 8/6 2/1 1/6 8/6\n"   // verification: beginning
                                         "2/2 6/6 7/4 6/6 5/2 8/5 2/2 1/5 8/5\n"   // batch
                                         "2/1 7/6 7/6 8/6 5/1 8/6 2/1 1/6 8/6\n"   // ending
                                         "2/1 8/6 8/6 8/6 5/1 2/1 2/1 1/6 8/6\n"); // normal
    // registered, ack, begin, end, aged, verify, ack, batch misorder, misorder, peer down, refused
    EXPECT_EQ(Steps(true, 9, 11, local), "2/1 1/6 1/6 1/6 1/6 5/4 1/6 3/6 3/6 1/6 9/6\n"   // initial
                                         "2/1 3/6 2/6 2/6 2/6 2/6 2/6 3/6 3/6 1/6 9/6\n"   // smoothing: requesting
                                         "2/1 3/6 4/2 3/6 3/6 3/6 3/6 3/6 3/6 1/6 9/6\n"   // beginning
                                         "2/1 4/6 4/6 8/3 4/6 4/6 4/6 3/6 3/6 1/6 9/6\n"   // batch
                                         "2/1 5/6 5/6 5/6 5/6 5/6 6/6 9/6 3/6 1/6 9/6\n"   // verification: requesting
                                         "2/1 6/6 7/2 6/6 6/6 6/6 6/6 9/6 3/6 1/6 9/6\n"   // beginning
                                         "2/1 7/6 7/6 8/3 7/6 7/6 7/6 9/6 3/6 1/6 9/6\n"   // batch
                                         "2/1 8/6 8/6 8/6 9/6 8/6 8/6 3/5 3/5 1/5 9/5\n"   // aging
                                         "2/1 9/6 9/6 9/6 9/6 5/4 9/6 3/6 3/6 1/6 9/6\n"); // normal
}

// In each row one machine is put into a state while the others stay as the fixture left them.
// Verification counts as over for the first check but not for the second, while aging holds up
// both.
TEST_F(Smoothing, VerificationIsNoSmoothingButAgingIs)
{
    struct {
        // This is a reference into the instance's own data, so setting the state through a row
        // changes what the two checks read.
        RSVP_SMOOTH_RUN_S &run;
        uint32_t state, isSmoothOver, isAllOver;
    } rows[] = {
        {local->smooth.temActive, RSVP_SMOOTH_NORMAL, 1, 1},    {local->smooth.temActive, RSVP_SMOOTH_ENDING, 0, 0},
        {local->smooth.lscActive, RSVP_SMOOTH_BEGINNING, 0, 0}, {local->smooth.lscActive, RSVP_SMOOTH_VERIFYING, 1, 0},
        {local->smooth.temPassive, RSVP_PAS_VERIFYING, 1, 0},   {local->smooth.temPassive, RSVP_PAS_AGING, 0, 0},
        {local->smooth.temPassive, RSVP_PAS_NORMAL, 1, 1},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.state);
        // The old state is kept and put back at the end of the pass; otherwise a machine left in
        // an unfinished state would spoil the rows after it.
        uint32_t before = std::exchange(row.run.state, row.state);
        EXPECT_EQ(RSVP_ChkSmoothIsOver(local), row.isSmoothOver);
        EXPECT_EQ(RSVP_ChkSmoothAndVerificationIsOver(local), row.isAllOver);
        row.run.state = before;
    }
}

// The interfaces cover each case the job tells apart: a loopback and a TE link are left alone, the
// disabled ones 3 and 4 are removed, and 301 ordinary ones need more than one run.
TEST_F(Smoothing, InterfaceJobSubscribesThreeHundredPerRunAndDropsWhatWasDisabled)
{
    auto add = [&](uint32_t ifIndex, uint8_t type, bool isEnabled, uint8_t subscription) {
        RSVP_IFENTRY_S *ifEntry = nullptr;
        RSVP_CreateIfEntry(ifIndex, &ifEntry, local);
        ifEntry->ucIfPhyType = type;
        ifEntry->rsvpEnable = isEnabled;
        ifEntry->subscrState = subscription;
    };
    add(1, RSVP_IF_LOOPBACK, true, RSVP_IF_SUB_FULL);
    add(2, RSVP_IF_TE_LINK, true, RSVP_IF_SUB_FULL);
    add(3, 0, false, RSVP_IF_SUB_UNSUBSCRIBING);
    add(4, 0, false, RSVP_IF_SUB_FULL);
    for (uint32_t ifIndex = 101; ifIndex <= 401; ifIndex++)
        add(ifIndex, 0, true, RSVP_IF_SUB_FULL);
    // This loopback is an entry of its own kind and not the interface of loopback type added
    // above; it is subscribed again, while interface 1 keeps its state.
    RSVP_LOOPBACK_S *loopback = nullptr;
    RSVP_CreateLoopback(9, &loopback, local);
    // The version is raised after the interfaces were created, so they count as not yet reported.
    // Interface 101 alone gets the new version and must be subscribed again all the same.
    local->interface.ifmVersion++;
    RSVP_FindIfEntry(101, local)->ifmVer = local->interface.ifmVersion;
    RSVP_FindIfEntry(102, local)->infoMask = RSVP_IF_INFO_ALL;
    // The state is set by hand because the job is called directly here, without the steps that
    // normally lead to it.
    local->smooth.ifm.state = RSVP_HA_SMOOTHING;
    // The entry is looked up anew on each call and used without a check, so this works only for
    // interfaces that still exist; 3 and 4 are checked by the lookup itself.
    auto stateOf = [&](uint32_t ifIndex) { return RSVP_FindIfEntry(ifIndex, local)->subscrState; };

    RSVP_JOB_CB_S job{};
    EXPECT_EQ(RSVP_HA_ProcSmoothWithIfmBkgdJob(&job, local), RSVP_BKGD_CONTINUE);
    // Interfaces 101 to 399 are 299 entries and fit into the first run of 300, while 400 has to
    // wait for the second.
    EXPECT_EQ(stateOf(399), RSVP_IF_SUB_SUBSCRIBING);
    EXPECT_EQ(stateOf(400), RSVP_IF_SUB_FULL);
    EXPECT_EQ(RSVP_HA_ProcSmoothWithIfmBkgdJob(&job, local), RSVP_BKGD_COMPLETE);
    EXPECT_EQ(stateOf(401), RSVP_IF_SUB_SUBSCRIBING);
    EXPECT_EQ(loopback->subscrState, RSVP_IF_SUB_SUBSCRIBING);
    EXPECT_EQ(stateOf(101), RSVP_IF_SUB_SUBSCRIBING) << "a change since the registration has told only a part of it";
    EXPECT_EQ(RSVP_FindIfEntry(102, local)->infoMask, 0) << "each is reported again";
    EXPECT_EQ(stateOf(1), RSVP_IF_SUB_FULL);
    EXPECT_EQ(stateOf(2), RSVP_IF_SUB_FULL);
    EXPECT_FALSE(RSVP_FindIfEntry(3, local));
    EXPECT_FALSE(RSVP_FindIfEntry(4, local));
    // The smoothing is done only after the last run, when the job has reported that it is
    // complete.
    EXPECT_EQ(local->smooth.ifm.state, RSVP_HA_SMOOTH_DONE);
}
