// The reliable channel to the tunnel manager.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_CreateMmgrTemInstance(RSVP_LOCAL_DATA_S *local);
// 'answerMark' is 7 when the message answers one of the tunnel manager's, otherwise 0.
inline constexpr uint32_t RSVP_TEM_REGISTER = 8; // type of a control message
uint32_t RSVP_ReliableSendCtrlMsgToTem(uint32_t msgType, uint32_t answerMark, uint32_t transNo, uint32_t code,
                                       RSVP_LOCAL_DATA_S *local);
