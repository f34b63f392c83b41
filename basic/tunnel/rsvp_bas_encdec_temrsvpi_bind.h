// The requests of a PLR to bind an LSP to a bypass tunnel, and to release a binding. A TLV writer returns RSVP_ERR when
// a record that it needs is missing; whether the TLV fitted is told by the writer.
#pragma once
#include "basic/tunnel/rsvp_bas_tem_pack.h"
#include "include/rsvp_type_frr.h"

// The request is written from what the PSB holds when it is packed. A PSB that was made anew under the same key has no
// slot with this identifier, so the request cannot be mistaken for its own.
struct RSVP_TEM_BIND_S {
    uint32_t bindingId;
    RSVP_S2L_LEAF_KEY_S leafKey;
};
uint32_t RSVP_EncodeFrrBindEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local);
// Its record is the binding identifier.
uint32_t RSVP_EncodeUnBindEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local);

// A binding to an existing bypass, asked for or told in a batch update.
struct RSVP_TEM_BINDING_S {
    uint32_t bindingId;
    RSVP_SESSION_KEY_S bypassKey;
    uint8_t protectType; // RSVP_PROTECT_ that the bypass gives
};
uint32_t RSVP_WriteTemBinding(RSVP_WRITER_S &io, const RSVP_PSB_S *psb, const RSVP_TEM_BINDING_S &binding,
                              RSVP_LOCAL_DATA_S *local);
void RSVP_EncTlvFrrReqManualInfo(RSVP_WRITER_S &io, const RSVP_PSB_S *psb, uint32_t bindingId,
                                 RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncTlvFrrRequestExsistBypass(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The request for an automatic bypass, and its parts.
uint32_t RSVP_EncTlvFrrRequestAuto(RSVP_WRITER_S &io, const RSVP_PSB_S *psb, const RSVP_BYPASS_INFO_S &slot,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncTlvBypassAttriForBypassBind(RSVP_WRITER_S &io, const RSVP_PSB_S *psb, bool isSrlgProtected,
                                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncTlvDsteForBypassBind(RSVP_WRITER_S &out, const RSVP_PSB_S *psb);
uint32_t RSVP_EncTlvAutoBypassBw(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, bool isBandwidthProtected,
                                 RSVP_LOCAL_DATA_S *local);
void RSVP_EncTlvDsteOnInterfaceForBypassBind(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, uint32_t kbps,
                                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncTlvAutoBypassBwForBypassBind(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, bool isBandwidthProtected);
uint32_t RSVP_EncTlvExcludeBypassSession(RSVP_WRITER_S &io, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The bytes that these TLVs take for their values: of the class types, of the automatic bypass, of the bypasses to
// exclude (0 when there are none).
uint32_t RSVP_CalDsteSize(const RSVP_LSP_NODE_S *lsp, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CalAutoBwDsteSize(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CalcExcludeBypassSessionTlvLen(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
