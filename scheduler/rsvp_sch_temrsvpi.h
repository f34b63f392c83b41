// The receive entry for the tunnel manager's messages, and the messages of the channel itself. 'msg' is one message
// whose length field the receive dispatch has checked.
#pragma once
#include "basic/tunnel/rsvp_bas_tem_msg.h"
#include "include/rsvp_fwd.h"

struct MmgrInst;

uint32_t RSVP_ProcTemMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// A request must have the next sequence number, an answer the number of a request that waits.
uint32_t RSVP_VerifyNumForTemMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VerifySeqNumForTemMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VerifyTransNumForTemMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VerifyNotifyAckMsgTransNum(MmgrInst *inst, uint32_t tlvType, uint32_t transNo, uint32_t seqKind,
                                         RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProcTemRegisterMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTemNotifyServiceMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTemNotifyServiceAckMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcessTemMsgRequestRegister(uint32_t transNo, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcessTemMsgMissOrder(const RSVP_PEER_TLV_S &tlv, uint32_t transNo, RSVP_LOCAL_DATA_S *local);

// For the walks over the TLVs of every message type: these log, the first also counts, the second gives RSVP_ERR.
void RSVP_SkipUnknownTemTlv(uint8_t msgType, uint16_t tlvType, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RefuseCutTemTlv(uint16_t tlvType, RSVP_LOCAL_DATA_S *local);
// Counts for the peer and in the counter of the message type.
void RSVP_CountTemDecodeFailure(uint32_t &counter, RSVP_LOCAL_DATA_S *local);
