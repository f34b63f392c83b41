// Requests to the interface manager as bytes, written when the channel sends them. Each encoder returns RSVP_NO_ROOM
// for a buffer that is too short, and RSVP_CALLBACK_NO when the client library refuses.
#pragma once
#include "basic/interface/rsvp_bas_ifm.h"
#include "basic/peers/rsvp_bas_mmgr.h"

// The entry of one queued request.
struct RSVP_IFM_USERDATA_S {
    bool isRegister; // then there is no key
    RSVP_IFM_KEY_S key;
};

// Whole messages. The first two choose by the type of the key; the operation tells a subscription from a query.
uint32_t RSVP_EncIfmSubscribeOrQueryMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncIfmUnSubscribeMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncIfmRegisterMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncIfmSubscribeByAddrMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncIfmSubscribeOrQueryByIfIdxMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncIfmSubscribeByPhyType(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncIfmUnSubscribeByIfIdxMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncIfmUnSubscribeByAddrMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncIfmUnSubscribeByPhyType(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);

// One more interface index for the message that is being packed.
uint32_t RSVP_EncIfmSubscribeMsgTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncIfmUnSubscribeMsgTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
