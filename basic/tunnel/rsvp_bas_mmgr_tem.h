// The reliable channel to the tunnel manager and the channel's own messages. What is said about LSPs is sent by
// rsvp_bas_mmgr_tem_report.
#pragma once
#include "basic/tunnel/rsvp_bas_tem_msg.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

// RSVP_ERR when the channel exists already.
uint32_t RSVP_CreateMmgrTemInstance(RSVP_LOCAL_DATA_S *local);
// Withdraws the begin and the end of a batch update, sent or not.
void RSVP_ClearTemSmoothCtlMsg(RSVP_LOCAL_DATA_S *local);

enum : uint32_t {             // key kinds: which entries of the channel are equal
    RSVP_TEM_KEY_CONTROL = 0, // all
    RSVP_TEM_KEY_EVENT = 1,   // those with the same first word, the sub-kind
    RSVP_TEM_KEY_BINDING = 2, // those with the same first word, the binding identifier
    RSVP_TEM_KEY_REPORT = 3,  // none
    RSVP_TEM_KEY_BATCH = 5,   // all
};
enum : uint32_t { // flag of a send
    RSVP_TEM_SEND_DATA = 0,
    RSVP_TEM_SEND_CONTROL = 1,
};
// Queues a copy of the record. Until the tunnel manager is ready, everything but a register is refused.
uint32_t RSVP_ReliableSendTemMsg(uint32_t op, const void *record, uint32_t length, uint32_t keyKind, uint32_t flag,
                                 RSVP_LOCAL_DATA_S *local);

struct RSVP_TEM_BATCH_S {      // the record of RSVP_TEM_OP_BATCH_UPDATE
    RSVP_SESSION_KEY_S resume; // the session to go on with; zero: the first
    uint8_t hasMore;           // 1 while sessions remain
};

enum : uint32_t { // answer marks
    RSVP_TEM_ASK = 0,
    RSVP_TEM_ANSWER = 7,
};
// 'transNo' is the number of the message that is answered, 'code' the answer.
uint32_t RSVP_ReliableSendCtrlMsgToTem(uint32_t msgType, uint32_t answerMark, uint32_t transNo, uint32_t code,
                                       RSVP_LOCAL_DATA_S *local);
// 'seqNo' and 'seqKind' belong to a misorder notice.
uint32_t RSVP_ReliableSendTemNotifyEventMsg(uint32_t tlvType, uint32_t answerMark, uint32_t seqNo, uint32_t seqKind,
                                            uint32_t transNo, RSVP_LOCAL_DATA_S *local);
