// The channel to the label switching controller.
#pragma once
#include "include/rsvp_fwd.h"

// 0 when the request is queued.
uint32_t RSVP_LsciSendUpdateMsgTommgr(RSVP_PSB_S *psb, uint32_t updateKind, RSVP_LOCAL_DATA_S *local);
// What a release of the block may take away of its out-branch: 1 only the bandwidth, 1 only the label.
uint32_t RSVP_JudgeWhetherReleaseOutBwOnly(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_JudgeWhetherOutlabelOnlyInOutbranch(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CreateMmgrLscInstance(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RegisterToLsc(RSVP_LOCAL_DATA_S *local);
// Requests about a block
enum : uint32_t {
    RSVP_LSC_RESERVE = 3,
    RSVP_LSC_CONNECT = 4,
    RSVP_LSC_RELEASE = 5, // of the RSVP_XC_ parts
    RSVP_LSC_FRR = 6,     // with one of the RSVP_LSC_FRR_ below
    RSVP_LSC_DELETE_LEAF = 10,
};
enum : uint8_t { // what a fast-reroute request asks for
    RSVP_LSC_FRR_UNBIND = 2,
    RSVP_LSC_FRR_UPDATE = 4, // another binding
    RSVP_LSC_FRR_REVERT = 5, // traffic back from the bypass, which stays bound
};
// 0 when the request is queued. 'downNode' names the hop; null at the egress.
uint32_t RSVP_SendLscMsgTommgr(RSVP_PSB_S *psb, uint32_t request, uint16_t xcFlags, uint8_t frrRequest,
                               uint32_t xcIndex, const RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
