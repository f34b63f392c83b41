// The inspect service: picks the item that a query asks for and lets it write lines of text into the response.
#pragma once
#include "platform/config.h"

// What the service hands to an item, host order.
struct [[gnu::packed]] RSVP_INSPECT_PARAM_S {
    uint8_t reserved0[12];
    uint32_t first; // local address, or ingress LSR-ID
    uint8_t reserved16[17];
    uint32_t second; // peer address, or egress LSR-ID
    uint8_t reserved37[19];
    uint32_t third;  // an address, or a tunnel identifier
    uint32_t fourth; // LSP identifier
    uint8_t reserved64[32];
    uint32_t output; // handle that every line call gets
    uint8_t isGiven; // 1 when the request has any parameter
    uint8_t reserved101[155];
};
static_assert(sizeof(RSVP_INSPECT_PARAM_S) == 256);

// What an item hands to the line calls, zeroed before it is filled.
struct [[gnu::packed]] RSVP_INSPECT_FILL_CTX_S {
    uint8_t reserved0[4];
    uint32_t application; // as in the table descriptor
    uint32_t cid;
    uint32_t batch; // number of the batch, from 1
    uint8_t reserved16[46];
    uint32_t one; // 1
    uint8_t reserved66[36];
    uint8_t zero;
    uint8_t reserved103[1023];
};
static_assert(sizeof(RSVP_INSPECT_FILL_CTX_S) == 1126);

// 'continuation' is the option data of the response before, null in a first batch.
using RSVP_INSPECT_HANDLER = uint32_t (*)(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *continuation,
                                          RSVP_LOCAL_DATA_S *local);
struct RSVP_INSPECT_PROC_S { // one item
    uint32_t index;
    RSVP_INSPECT_HANDLER handler;
    const char *help;
};
struct RSVP_INSPECT_TBL_DESC_S {
    uint32_t application;
    uint32_t rows;
    const RSVP_INSPECT_PROC_S *row;
};

enum : uint32_t {             // results of APP_CMF_FillOneLine
    CMF_INSPECT_FULL = 62,    // this line was stored, and it was the last one that is taken
    CMF_INSPECT_CLOSED = 133, // the output is closed
};

uint32_t APP_CMF_InspectQuery(const void *atom, const void *req, CMF_RSP **rsp, const RSVP_INSPECT_TBL_DESC_S *table,
                              RSVP_LOCAL_DATA_S *local);
uint32_t APP_CMF_IsExistQueryParam(const RSVP_INSPECT_PARAM_S *param, RSVP_LOCAL_DATA_S *local); // 1: any was given
uint32_t APP_CMF_FillOneLine(CMF_RSP **rsp, uint32_t output, const RSVP_INSPECT_FILL_CTX_S *ctx, const char *text,
                             RSVP_LOCAL_DATA_S *local); // at most 255 characters
uint32_t APP_CMF_FillOver(CMF_RSP **rsp, uint32_t output, const RSVP_INSPECT_FILL_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
