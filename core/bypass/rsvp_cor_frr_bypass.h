// Bypass tunnels.
#pragma once
#include <span>

#include "include/rsvp_fwd.h"
#include "include/rsvp_type_frr.h"

void RSVP_DestroyBypassTunnlTree(RSVP_LOCAL_DATA_S *local);

// The tunnel leaves its tree and is freed.
void RSVP_DeleteBypassTunnl(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
// The LSP of a bypass may belong to another instance, whose Path only leaves here.
bool RSVP_HasLspOfTunnel(const RSVP_SESSION_KEY_S *key, RSVP_LOCAL_DATA_S *local);
// An LSP of this tunnel has gone. If it was the last one of a bypass that the tunnel manager's last batch left out, the
// bypass is down.
void RSVP_ForgetUnnamedBypass(const RSVP_SESSION_KEY_S *key, RSVP_LOCAL_DATA_S *local);
// Unbinding that the former master had begun goes on.
void RSVP_CheckBypassStateWhenSlave2Master(RSVP_LOCAL_DATA_S *local);

// Counts the changes of all bypasses. By this number a binding under way tells those that came after its selection.
void RSVP_RaiseBypassVersion(RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // attr.notifyFlags of a report
    RSVP_BYPASS_NOTIFY_UP = 0x02,
    RSVP_BYPASS_NOTIFY_DOWN = 0x04, // or deleted
    RSVP_BYPASS_NOTIFY_UPDATE = 0x08,
};
// What the tunnel manager reports of one bypass. It belongs to the caller, who frees what is left in it.
struct RSVP_BYPASS_REPORT_S {
    RSVP_SESSION_KEY_S key;
    RSVP_BYPASS_ATTR_S attr;
    RSVP_FRR_BW_S frrBandwidth;
    RSVP_FRR_BW_S cfgBandwidth;
    uint32_t protIfCount;
    uint32_t *protIfs;    // owned; indexes of the interfaces that it protects, or null
    RSVP_RRO_INFO_S *rro; // owned until the bypass record takes it over; may be null
};
RSVP_BYPASS_TUNNEL_S *RSVP_CreateBypassTunnl(RSVP_BYPASS_REPORT_S *report, RSVP_LOCAL_DATA_S *local); // null on failure
uint32_t RSVP_UpdateBypassTunnl(RSVP_BYPASS_REPORT_S *report, RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
// The same for a report of a batch update.
uint32_t RSVP_SmoothBypassTunnl(RSVP_BYPASS_REPORT_S *report, RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
// The two halves of an update: route, MTU, FTID and interfaces; bandwidth and the room for further LSPs.
uint32_t RSVP_ProcBypassAttributeChange(RSVP_BYPASS_REPORT_S *report, RSVP_BYPASS_TUNNEL_S *bypass,
                                        RSVP_LOCAL_DATA_S *local);
void RSVP_ProcBypassResourceChange(const RSVP_BYPASS_REPORT_S *report, RSVP_BYPASS_TUNNEL_S *bypass,
                                   RSVP_LOCAL_DATA_S *local);
// 1 for the same three affinities.
uint32_t RSVP_CheckBypassAffinityIsSame(const RSVP_BYPASS_ATTR_S *a, const RSVP_BYPASS_ATTR_S *b,
                                        RSVP_LOCAL_DATA_S *local);
// From now on the bypass protects these interfaces and no others; 'ifIndexes' may be null.
uint32_t RSVP_UpdateProtectedIf(uint32_t count, const uint32_t *ifIndexes, RSVP_BYPASS_TUNNEL_S *bypass,
                                RSVP_LOCAL_DATA_S *local);

// True when the node's interface is among these.
bool RSVP_CheckNewProtIfWithIfInTree(const RSVP_BYPASS_PROT_IF_INFO_S *node, std::span<const uint32_t> ifIndexes);
// The bypass protects the interface again before its LSPs there were unbound.
uint32_t RSVP_ChgBypProtIfDelToUnbind(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_BYPASS_PROT_IF_INFO_S *node,
                                      RSVP_LOCAL_DATA_S *local);

// Unbinding is over on one interface, whose node may be freed, or on all: a bypass that is down is freed then.
void RSVP_UpdateBypassProtIfFlagWhenUnbindFinish(RSVP_BYPASS_TUNNEL_S *bypass, uint32_t ifIndex,
                                                 RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateBypassTunnelWhenUnbindFinish(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);

// The automatic bypass that the tunnel manager names for the PSB gets its record, and protects the PSB's interface.
struct RSVP_BIND_ACK_S;
uint32_t RSVP_UpdateBypassTunnlWhenReceiveAutoCreateAck(const RSVP_PSB_S *psb, const RSVP_BIND_ACK_S *ack,
                                                        RSVP_LOCAL_DATA_S *local);
