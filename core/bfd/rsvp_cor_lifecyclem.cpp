// The life-cycle state machine. Requests are answered later, a new request may overtake an unanswered one, and an
// answer may come for an object that has been given up. BFD sessions and the subscriptions to their state both run on
// it.
#include "core/bfd/rsvp_cor_lifecyclem.h"

#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1121, "rsvp_cor_lifecyclem"};

enum : uint8_t { // actions
    CREATE = 0,
    DELETE = 1,
    CREATE_OK = 2,
    DELETE_OK = 3,
    CREATE_FAIL = 4,
    UNEXPECTED = 5,
    CREATE_INTERRUPT = 6, // withdraws the pending request, as does the next
    DELETE_INTERRUPT = 7,
    UPDATE_OK = 8,
    END = 9,
};

struct LIFE_RULE_S {
    uint8_t state;
    uint8_t input;
    uint8_t first;
    uint8_t second;
    uint8_t next;
};

// clang-format off
#define ON(state, input, first, second, next) {RSVP_LIFE_##state, RSVP_LIFE_EV_##input, first, second, RSVP_LIFE_##next}
static constexpr LIFE_RULE_S kRules[] = {
    // in state  on input          do                and then  go to
    ON(IDLE,     CREATE,           CREATE,           END,      CREATING),
    ON(IDLE,     CREATE_OR_UPDATE, CREATE,           END,      CREATING),

    ON(CREATING, CREATE_OK,        CREATE_OK,        END,      CREATED),
    ON(CREATING, CREATE_FAIL,      CREATE_FAIL,      END,      IDLE),
    ON(CREATING, CREATE_OR_UPDATE, CREATE_INTERRUPT, CREATE,   CREATING),
    ON(CREATING, DELETE,           CREATE_INTERRUPT, DELETE,   DELETING),

    ON(CREATED,  CREATE_OR_UPDATE, CREATE,           END,      UPDATING),
    ON(CREATED,  DELETE,           DELETE,           END,      DELETING),

    ON(UPDATING, CREATE_OK,        UPDATE_OK,        END,      CREATED),
    ON(UPDATING, CREATE_FAIL,      END,              END,      CREATED), // what the peer has stays in use
    ON(UPDATING, CREATE_OR_UPDATE, CREATE_INTERRUPT, CREATE,   UPDATING),
    ON(UPDATING, DELETE,           CREATE_INTERRUPT, DELETE,   DELETING),

    ON(DELETING, DELETE_OK,        DELETE_OK,        END,      IDLE),
    ON(DELETING, CREATE,           DELETE_INTERRUPT, CREATE,   CREATING),
    ON(DELETING, CREATE_OR_UPDATE, DELETE_INTERRUPT, CREATE,   CREATING),
};
#undef ON
// clang-format on

// An input without a rule is unexpected.
static consteval RSVP_LIFECYCLE_FSM BuildTable()
{
    RSVP_LIFECYCLE_FSM table{};
    for (uint8_t state = 0; state < table.size(); state++)
        table[state].fill({state, {UNEXPECTED, END, END, END}});
    for (const LIFE_RULE_S &rule : kRules)
        table[rule.state][rule.input] = {rule.next, {rule.first, rule.second, END, END}};
    return table;
}
constinit const RSVP_LIFECYCLE_FSM g_astLifeCycleFsmTable = BuildTable();

static RSVP_LIFECYCLE_ACTIONS_S::Action SlotOf(const RSVP_LIFECYCLE_ACTIONS_S &slots, uint8_t action)
{
    // clang-format off
    switch (action) {
    case CREATE:           return slots.create;
    case DELETE:           return slots.destroy;
    case CREATE_OK:        return slots.createOk;
    case DELETE_OK:        return slots.destroyOk;
    case CREATE_FAIL:      return slots.createFail;
    case CREATE_INTERRUPT: return slots.createInterrupt;
    case DELETE_INTERRUPT: return slots.destroyInterrupt;
    case UPDATE_OK:        return slots.updateOk;
    default:               return nullptr;
    }
    // clang-format on
}

uint32_t RSVP_RunLifeCycleManageFsm(const RSVP_LIFECYCLE_ACTIONS_S *actions, void *arg, uint32_t input, uint32_t *state,
                                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({actions, local, state}))
        return RSVP_ERR;
    const uint32_t current = *state & 0xFF;
    if (current > RSVP_LIFE_UPDATING || input > RSVP_LIFE_EV_CREATE_OR_UPDATE)
        return RSVP_ASSERT("no step from state %u on input %u", current, input);
    const RSVP_LIFECYCLE_CELL_S &cell = g_astLifeCycleFsmTable[current][input];
    RSVP_TRACE(RSVP_DBG_EVENT, "Execute LIFECYCLE MANAGE FSM: [Input = 0x%x, CurState = 0x%x, NextState = 0x%x.]",
               input, current, cell.next);

    for (uint8_t action : cell.actions) {
        if (action == END)
            break;
        RSVP_TRACE(RSVP_DBG_EVENT, "Execute LIFECYCLE MANAGE FSM ACTION[%u].", action);
        if (action == UNEXPECTED && actions->unexpected)
            actions->unexpected(current, input, arg, local);
        else if (auto *slot = SlotOf(*actions, action))
            slot(arg, local);
    }
    *state = cell.next;
    return cell.actions[0] == UNEXPECTED ? RSVP_LIFE_UNEXPECTED : RSVP_OK;
}
