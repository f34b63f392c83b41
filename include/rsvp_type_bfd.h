// BFD: parameters, session requests, and the three small stores of the local data (suspended sessions, neighbours in
// interface order, neighbours that were down a moment ago).
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"
#include "platform/avl.h"
#include "platform/list.h"

enum : uint32_t { // uiBfdReady: whether the BFD component may be sent to
    RSVP_BFD_PEER_UNKNOWN = 0,
    RSVP_BFD_PEER_DOWN = 1,
    RSVP_BFD_PEER_UP = 3,
};
enum : uint32_t { // state of a neighbour's session as the fault detection last reported it
    RSVP_BFD_STATE_NONE = 0,
    RSVP_BFD_STATE_DOWN = 1,
    RSVP_BFD_STATE_UP = 2,
};

enum : uint32_t { // life of a requested object: a session, or the subscription to its state
    RSVP_LIFE_IDLE = 0,
    RSVP_LIFE_CREATING = 1,
    RSVP_LIFE_CREATED = 2,
    RSVP_LIFE_DELETING = 3,
    RSVP_LIFE_UPDATING = 4,
};

// What a user of the life-cycle state machine does on each of its actions. An empty slot is skipped, and the results
// are not evaluated.
struct RSVP_LIFECYCLE_ACTIONS_S {
    using Action = uint32_t (*)(void *arg, RSVP_LOCAL_DATA_S *local);

    Action create;
    Action destroy;
    Action createOk;
    Action updateOk;
    Action destroyOk;
    Action createFail;
    Action createInterrupt;
    Action destroyInterrupt;
    uint32_t (*unexpected)(uint32_t state, uint32_t input, void *arg, RSVP_LOCAL_DATA_S *local);
};

// Called for a neighbour whose BFD session went down.
using RSVP_BFD_PROTECTOR = uint32_t (*)(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);

struct RSVP_BFD_PARAM_S {
    uint32_t uiInterval0; // detection intervals; 0 leaves them to the BFD component
    uint32_t uiInterval1;
    uint32_t uiMultiplier; // 3 by default
    uint32_t reserved[3];  // carried to the BFD component
    uint32_t uiTosExp;     // of the BFD packets; all ones (or 255): not set
    uint8_t ucProcessPst;

    bool operator==(const RSVP_BFD_PARAM_S &) const = default;
};

enum : uint32_t { // configured capability, globally (without INHERIT) and of an interface
    RSVP_BFD_CFG_INHERIT = 0,
    RSVP_BFD_CFG_ENABLED = 1,
    RSVP_BFD_CFG_BLOCKED = 2,
};
enum : uint32_t { // capability in force
    RSVP_BFD_ALLOWED = 0,
    RSVP_BFD_NOT_ALLOWED = 1,
};

struct RSVP_BFD_CFG_EVENT_S {
    RSVP_BFD_PARAM_S param;
    uint32_t capability; // RSVP_BFD_CFG_
    uint32_t ifIndex;    // 0 for the global configuration
};

// One request to the BFD component, or its answer.
struct RSVP_BFD_IPV4_SESSION_S {
    RSVP_BFD_PARAM_S param; // zero except in a create request
    uint32_t destination;   // the neighbour's address
    uint32_t source;        // this router's
    uint32_t ifIndex;
    uint32_t reserved;
    uint32_t vrId;
    uint32_t result; // of an answer: 0 done, 1 the component is full
};

// One session as the fault detection knows it.
struct RSVP_GFD_SESSION_S {
    uint32_t destination;
    uint32_t source;
    uint32_t ifIndex;
    uint32_t reserved;
    uint32_t vrId;
    uint32_t result;
    uint32_t state; // RSVP_BFD_STATE_
    uint32_t stateInfo;
    uint16_t cbitFlag;
};

// A session that the BFD component refused in a batch, to be created later. The newest is first in its list.
struct RSVP_BFD_SUSPEND_SESSION_S {
    DLL_NODE listNode;
    AVL3_NODE treeNode;
    RSVP_NBR_KEY_S nbrKey;
};

// Lists the neighbours of each interface together, in the order of this key.
struct RSVP_BFD_NBR_INDEX_KEY_S {
    uint32_t ifIndex;
    uint32_t localAddr;
    uint32_t nbrAddr;
};
struct RSVP_BFD_NBR_INDEX_S {
    AVL3_NODE treeNode;
    RSVP_BFD_NBR_INDEX_KEY_S key;
    RSVP_NBR_S *nbr; // not owned; the neighbour takes its entry along when it goes
};

// Remembers for a minute a neighbour whose session went down.
struct RSVP_BFD_TEMP_NBR_S {
    AVL3_NODE treeNode;
    RSVP_NBR_KEY_S key;
    TimerId cleanTimer;
};
