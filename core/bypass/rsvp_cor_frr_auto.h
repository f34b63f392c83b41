// Automatic bypass tunnels.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_BIND_ACK_S;

// 1 when an automatic bypass is allowed for the PSB and could protect it better than it is now.
uint32_t RSVP_CheckIfNeedCreateAutoBypass(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Parts of that decision. 1 when path computation may be asked for the LSP, and it is not being repaired.
uint32_t RSVP_CheckIfNeedCreateAutoBypassExt(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// RSVP_OK when the bypass attributes of the interface meet the affinities of the LSP's FAST_REROUTE object.
uint32_t RSVP_IsByassAttrAffinityOnIfMatch(const RSVP_PSB_S *psb, const RSVP_IFENTRY_S *ifEntry,
                                           RSVP_LOCAL_DATA_S *local);
// The RSVP_PROTECT_ bits that an automatic bypass could give at best.
uint8_t RSVP_CalcCreateAutoAttr(const RSVP_PSB_S *psb, const RSVP_PROT_IF_INFO_S *protIf, RSVP_LOCAL_DATA_S *local);
// Writes a diagnostic log when a further bypass is needed because one is full.
void RSVP_RecordCreateAutoBypassDiaglog(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// 1 when the bypass attributes of the interface, if any, have the bandwidth that the LSP wants protected.
uint32_t RSVP_CheckBwProtectWhenBypAttEnable(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// 1 when path computation has answered for every upgrade slot.
uint32_t RSVP_IsNeedNotifyTemCreateAutoMsg(const RSVP_TEMP_BIND_INFO_S *tempBind, RSVP_LOCAL_DATA_S *local);

// A request has come to its end: so does the attempt, unless another is open.
void RSVP_SettleAutoAttempt(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The tunnel manager names the bypass: the PSB is bound to it, or waits until it is up.
void RSVP_ProcAutoBypassCreateResponse(RSVP_PSB_S *psb, const RSVP_BIND_ACK_S *ack, RSVP_LOCAL_DATA_S *local);
// A new record, not yet up, for the PSB's outgoing interface.
uint32_t RSVP_AddAutoBypassTunnelAndBypassProtIf(const RSVP_SESSION_KEY_S *key, const RSVP_PSB_S *psb,
                                                 RSVP_BYPASS_TUNNEL_S **out, RSVP_BYPASS_PROT_IF_INFO_S **outNode,
                                                 RSVP_LOCAL_DATA_S *local);
void RSVP_ProcFrrBindingWhenAutoBypassUp(RSVP_PSB_S *psb, const RSVP_BYPASS_PROT_IF_INFO_S *node,
                                         const RSVP_SESSION_KEY_S *key, RSVP_LOCAL_DATA_S *local);
// Binds the next LSP that waits for the bypass, which has come up. False when none does.
bool RSVP_BindWaitingLsp(const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
