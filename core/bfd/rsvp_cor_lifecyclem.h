// The life cycle of an object that a peer component creates and deletes on request. The states and the action slots are
// in include/rsvp_type_bfd.h.
#pragma once
#include <array>

#include "include/rsvp_type_bfd.h"

enum : uint32_t { // inputs
    RSVP_LIFE_EV_CREATE = 0,
    RSVP_LIFE_EV_DELETE = 1,
    RSVP_LIFE_EV_CREATE_OK = 2, // also of an update, as is the next
    RSVP_LIFE_EV_CREATE_FAIL = 3,
    RSVP_LIFE_EV_DELETE_OK = 4,
    RSVP_LIFE_EV_CREATE_OR_UPDATE = 5,
};
inline constexpr uint32_t RSVP_LIFE_UNEXPECTED = 2000; // result: the input does not fit the state, which stays

struct RSVP_LIFECYCLE_CELL_S {
    uint8_t next;
    std::array<uint8_t, 4> actions; // in the order in which they run
};
using RSVP_LIFECYCLE_FSM =
    std::array<std::array<RSVP_LIFECYCLE_CELL_S, RSVP_LIFE_EV_CREATE_OR_UPDATE + 1>, RSVP_LIFE_UPDATING + 1>;
extern const RSVP_LIFECYCLE_FSM g_astLifeCycleFsmTable;

// The state is stored after the last action: an action sees the old one, and must not run the machine on it again.
uint32_t RSVP_RunLifeCycleManageFsm(const RSVP_LIFECYCLE_ACTIONS_S *actions, void *arg, uint32_t input, uint32_t *state,
                                    RSVP_LOCAL_DATA_S *local);
