// The channel between the two copies of an instance, and everything that is sent on it.
//
// What has changed is not written when it changes: its type and key wait in the channel, and its TLV is written from
// the object when the message is built. So at most one update waits for each object, however slow the standby is.
#pragma once
#include <cstring>
#include <type_traits>

#include "include/rsvp_fwd.h"

struct MmgrInst;

// A background task of the master. The standby marks it until it hears of its end.
enum : uint32_t {
    RSVP_HA_TASK_RESET = 1,
    RSVP_HA_TASK_DSTE_MODEL = 3,
    RSVP_HA_TASK_DSTE_MAPPING = 4,
    RSVP_HA_TASK_IF_DOWN = 5,
    RSVP_HA_TASK_NBR_BFD_DOWN = 6,
    RSVP_HA_TASK_LSR_ID = 7,
    RSVP_HA_TASK_IF_P2MP_OFF = 8,
    RSVP_HA_TASK_GRACEFUL_SHUTDOWN = 9,
    RSVP_HA_TASK_MTU_INDEPENDENT = 10,
    RSVP_HA_TASK_BYPASS_ATTR = 11,
    RSVP_HA_TASK_DETOURS_OFF = 12,
    RSVP_HA_TASK_MICRO_CAR = 13,
};
struct RSVP_HA_BATCH_TASK_S {
    uint32_t kind; // RSVP_HA_TASK_
    uint32_t ifIndex;
    uint32_t localAddr;
    uint32_t nbrAddr;
};
struct RSVP_HA_BATCH_TASK_DATA_S { // of a reset
    uint32_t hasRequest;           // 0: all LSPs are reset
    uint8_t request[276];          // the operator's record as it came
};

// Entries of the channel

enum : uint16_t { // their kinds, by which they are told apart
    RSVP_HAI_KEY_OBJECT = 0,
    RSVP_HAI_KEY_CONTROL = 1,
    RSVP_HAI_KEY_TASK = 2,
    RSVP_HAI_KEY_BATCH = 4,
    RSVP_HAI_KEY_SOCKET_CLOSE = 5,
};
struct RSVP_HAI_OBJECT_S {
    uint16_t kind;
    uint16_t tlvType;
    uint8_t key[32]; // as the TLV's writer reads it; unused bytes are 0
};
struct RSVP_HAI_CONTROL_S {
    uint16_t kind; // CONTROL or SOCKET_CLOSE
    uint16_t zero;
    uint32_t transNo; // of the request that is answered
    uint32_t code;    // return code, disorder event, or address of the socket
    uint32_t value;   // number that came, or identifier of the socket
};
struct RSVP_HAI_TASK_S {
    uint16_t kind;
    uint16_t zero;
    uint32_t transNo;
    RSVP_HA_BATCH_TASK_S task;
    RSVP_HA_BATCH_TASK_DATA_S data;
};

enum : uint32_t { // operations beside the message types, which are the operations of plain requests
    RSVP_HAI_OP_SOCKET_CLOSE = 0x0008002C,
    RSVP_HAI_OP_DISORDER = 0x20080026,
    RSVP_HAI_OP_DISORDER_ACK = 0x80080026,
    RSVP_HAI_OP_BATCH_NUMBER = 0x80040063, // never sent: the number in a batch end is verified under it
};
constexpr uint32_t RSVP_HaiAnswerOp(uint8_t msgType) // also names the numbers by which a received message is judged
{
    return 0x80000000 | uint32_t{msgType} << 16;
}
enum : uint32_t { // sequence types
    RSVP_HAI_SEQ_CONTROL = 1,
    RSVP_HAI_SEQ_BATCH = 2,
    RSVP_HAI_SEQ_BATCH_RECEIVED = 3,
    RSVP_HAI_SEQ_UPDATE = 4,
    RSVP_HAI_SEQ_UPDATE_RECEIVED = 5,
};

// The channel. One that exists stays.
uint32_t RSVP_HA_CreateMmgrHaiMasterInstance(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CreateMmgrHaiSlaveInstance(RSVP_LOCAL_DATA_S *local);

// True while changes are sent: from the standby's answer to the begin of its first batch on. It is protected also while
// a verification has yet to begin, whose first messages may get lost.
bool RSVP_HA_IsRealBackupNeeded(const RSVP_LOCAL_DATA_S *local);

// Objects. RSVP_HA_QueueObject keeps the place of an update that waits already, RSVP_HA_QueueObjectLast takes the last
// one. RSVP_HA_DropObject withdraws it. Keys are plain records without gaps.
uint32_t RSVP_HA_QueueObject(const RSVP_HAI_OBJECT_S &object, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_QueueObjectLast(const RSVP_HAI_OBJECT_S &object, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_DropObject(const RSVP_HAI_OBJECT_S &object, RSVP_LOCAL_DATA_S *local);
template <class Key> RSVP_HAI_OBJECT_S RSVP_HaiObject(uint16_t tlvType, const Key &key)
{
    static_assert(std::has_unique_object_representations_v<Key> && sizeof(Key) <= sizeof(RSVP_HAI_OBJECT_S::key));
    RSVP_HAI_OBJECT_S object{.kind = RSVP_HAI_KEY_OBJECT, .tlvType = tlvType};
    std::memcpy(object.key, &key, sizeof(key));
    return object;
}
template <class Key> Key RSVP_HaiObjectKey(const RSVP_HAI_OBJECT_S &object)
{
    Key key;
    std::memcpy(&key, object.key, sizeof(key));
    return key;
}

// Control messages of the master. Without a channel there is nobody to tell, and the result is RSVP_OK, except for the
// three that the protection itself waits for.
uint32_t RSVP_HA_SendBatchBackupBeginMsgTommgr(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_BuildAndSendBatchEndMsgTommgr(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SendVerifyRequestMsgTommgr(RSVP_LOCAL_DATA_S *local);
// 'data' may be null.
uint32_t RSVP_HA_SendBatchTaskBeginMsgTommgr(const RSVP_HA_BATCH_TASK_S *task, const RSVP_HA_BATCH_TASK_DATA_S *data,
                                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SendBatchTaskEndMsgTommgr(const RSVP_HA_BATCH_TASK_S *task, RSVP_LOCAL_DATA_S *local);
// Takes every control request of this message type off the channel, sent or not.
uint32_t RSVP_HA_CancelControlMsg(uint8_t msgType, RSVP_LOCAL_DATA_S *local);

// Answers of the standby to 'msg'
uint32_t RSVP_HA_SendControlAck(const uint8_t *msg, uint32_t returnCode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SendBatchTaskAck(const uint8_t *msg, const RSVP_HA_BATCH_TASK_S *task, RSVP_LOCAL_DATA_S *local);

// What was received: whether a sequenced message is the next one of its kind, and whether an answer has its request,
// which is then over. RSVP_OK when it is so.
uint32_t RSVP_VerifyHaiSeqMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VerifyHaiBatchEnd(const uint8_t *msg, RSVP_LOCAL_DATA_S *local); // whether the whole batch has come
uint32_t RSVP_VerificationHaiTransMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VerificationHaiTransProcMsg(const uint8_t *msg, const RSVP_HA_BATCH_TASK_S *task,
                                          RSVP_LOCAL_DATA_S *local);

// Callbacks of the channel with a rule of their own
int32_t RSVP_HaiMmgrCompare(MmgrInst *inst, const void *a, const void *b);
uint32_t RSVP_HaiMsgGetMsgSn(MmgrInst *inst, uint32_t op, const void *data, uint32_t *number, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HaiMsgIsNeedResendCallback(MmgrInst *inst, uint32_t op, void *data, uint32_t *intervalMs,
                                         RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HaiMmgrKeekliveProc(MmgrInst *inst, uint32_t timerType, RSVP_LOCAL_DATA_S *local);
void RSVP_HaiMmgrPrint(MmgrInst *inst, uint32_t op, const void *data, RSVP_LOCAL_DATA_S *local);
void RSVP_HaiMmgrPrintTestInfo(MmgrInst *inst, uint32_t value, RSVP_LOCAL_DATA_S *local);
void RSVP_HaiSlaveMmgrPrintTestInfo(MmgrInst *inst, uint32_t value, RSVP_LOCAL_DATA_S *local);
void RSVP_HaiSlaveMmgrSendMsgFailInfo(MmgrInst *inst, uint32_t op, const void *data, uint32_t result,
                                      RSVP_LOCAL_DATA_S *local);
