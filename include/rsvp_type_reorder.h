// A display of an LSP's RRO that waits until path computation has put the hops in order.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/avl.h"

struct CMF_RSP;

struct RSVP_RRO_REORDER_CB_S {
    AVL3_NODE treeNode;
    uint32_t sequence; // key
    uint8_t *request;  // owned copy; null once the first answer has been sent
    uint32_t requesterCid;
    CMF_RSP *response;  // of the first answer; null once it has been sent
    CMF_RSP *continued; // of the query being answered when a display goes on; not owned
    uint32_t recordsPerAnswer;
    TimerId timer;           // slot 69; parameter owned by the timer
    uint32_t descriptor;     // of the reply
    RSVP_RRO_INFO_S *result; // owned; the route in its new order
};
