// What the generic debug library asks of the relations between a component and its peers.
#pragma once
#include <cstdint>

struct RSVP_LOCAL_DATA_S;

struct GENDBG_STATE_S { // the relation to a peer
    uint8_t unused0[8];
    uint32_t peerPid;
    uint32_t kind;     // 1
    uint32_t state;    // of the component's own choice
    uint32_t relation; // 1, or 3 for the other copy of the component
    uint8_t unused24[64];
    char role[64];
    uint8_t unused152[12];
    uint32_t flowControlled;
    uint32_t flowControls;
    uint32_t sinceMs; // of the last change
    uint32_t received;
    uint32_t sent;
    uint32_t undecoded;
    uint32_t undecodedToo; // the same once more
};
static_assert(sizeof(GENDBG_STATE_S) == 192);
struct GENDBG_STATE_ROW_S { // one relation, or several: 'cursor' keeps the last one's PID, and 1 ends the walk
    uint32_t (*first)(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor);
    uint32_t (*next)(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor); // null: there is only one
};
