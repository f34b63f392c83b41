// What happens when a peer component comes, registers or goes. The system supervisor reports the first and the last,
// the peer itself answers the registration.
#pragma once
#include <array>

#include "include/rsvp_fsm.h"
#include "include/rsvp_fwd.h"

struct HAF_PARTNER_S;

enum : uint32_t { // inputs of the component state machine; its states are RSVP_CMPT_
    RSVP_CMPT_EV_AVAILABLE = 1,
    RSVP_CMPT_EV_REGISTERED = 2,
    RSVP_CMPT_EV_UNAVAILABLE = 3,
};
enum : uint32_t { // and its actions
    RSVP_CMPT_ACT_AVAILABLE = 1,
    RSVP_CMPT_ACT_REGISTERED = 2,
    RSVP_CMPT_ACT_DOWN = 3,
    RSVP_CMPT_ACT_NONE = 4,
};
// [state][input]. Both begin with 1: row and column 0 are never read.
using RSVP_CMPT_FSM = std::array<std::array<RSVP_FSM_CELL_S, 4>, 4>;
extern const RSVP_CMPT_FSM g_astRsvpComponentFsmTable;

uint32_t RSVP_HA_RunTemComponentFsm(uint32_t input, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RunLscComponentFsm(uint32_t input, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RunGfdComponentFsm(uint32_t input, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RunRsvpDiComponentFsm(uint32_t input, RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);
// Once the interfaces are known: what the others send again for the neighbours here would be lost before.
void RSVP_AskInstancesForSmoothing(RSVP_LOCAL_DATA_S *local);
// Another instance has become available, or has gone.
uint32_t RSVP_HA_RunRsvpDiCmptFsmActionA(RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RunRsvpDiCmptFsmActionC(RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_HA_ProcTemStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcLscStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcGfdStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcBfdStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcIfmStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcSocketStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcRM4Status(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcCspfStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcDixStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcRsvpDiStatus(uint32_t pid, const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local);
