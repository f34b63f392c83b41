// Writes diagnosis information for other routers. What is returned is a block of the caller's, or null.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_wire.h"

// A root cause record. RSVP_ERR also for one that no message can hold.
uint32_t RSVP_EncRootCauseForDixMsg(const RSVP_ROOT_CAUSE_S *cause, uint8_t **out, uint32_t *length,
                                    RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetRootCauseTlvLength(const RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local); // 0: too long
// Its parts
void RSVP_EncDIXMSgTLVHead(RSVP_WRITER_S &out, uint32_t type, uint32_t length);
void RSVP_EncBasicRootCauseTLVForDixMsg(RSVP_WRITER_S &out, const RSVP_ROOT_CAUSE_S &cause);
void RSVP_EncLspPathTLVForDixMsg(RSVP_WRITER_S &out, const RSVP_ROOT_CAUSE_S &cause);
void RSVP_EncCapPktResultTLVForDixMsg(RSVP_WRITER_S &out, const RSVP_ROOT_CAUSE_S &cause);

// The same for an LSP that was torn before it came up: the hops that this router knows of.
uint8_t *RSVP_EncodeDiagRroHopDixMsg(const RSVP_PSB_S *psb, const uint32_t *hops, uint32_t hopCount, uint32_t *length,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CalDiagRroHopDixMsgLen(uint32_t hopCount); // 0 without hops

// An LSP record around a root cause record.
uint8_t *RSVP_GetDiagDownReasonTLVMsg(const RSVP_S2L_LEAF_KEY_S *key, const uint8_t *cause, uint32_t causeLength,
                                      uint32_t *length, RSVP_LOCAL_DATA_S *local);
// A whole message around LSP records, with a digest where the router that it goes to has a key.
uint8_t *RSVP_EncDixDiagInfoMsg(const RSVP_DIX_PEER_KEY_S *peer, const uint8_t *records, uint32_t recordsLength,
                                uint32_t *length, RSVP_LOCAL_DATA_S *local);
