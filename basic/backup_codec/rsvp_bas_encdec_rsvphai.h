// The messages between the two copies of an instance: a 12-byte header (basic/peers/rsvp_bas_peer_msg.h) and TLVs.
//
//   type  message          from     answered   holds
//   1     real-time update master              the TLVs of what has changed
//   2     batch update     master              the TLVs of one kind of object
//   3, 4  batch begin, end master   yes        nothing; the end BATCH_NUMBER, that of the last batch update
//   5, 6  task begin, end  master   yes        TASK; the begin of a reset TASK_DATA, too
//   7     null             master              the number of the last real-time update
//   8     notify           either   yes        DISORDER or SOCKET_CLOSE
//   9     verify           master   yes        nothing; the answer VERIFY_CODE
#pragma once
#include "basic/backup/rsvp_bas_mmgr_hai.h"
#include "basic/peers/rsvp_bas_mmgr.h"
#include "basic/peers/rsvp_bas_peer_msg.h"

enum : uint8_t { // message types
    RSVP_HAI_UPDATE = 1,
    RSVP_HAI_BATCH = 2,
    RSVP_HAI_BATCH_BEGIN = 3,
    RSVP_HAI_BATCH_END = 4,
    RSVP_HAI_TASK_BEGIN = 5,
    RSVP_HAI_TASK_END = 6,
    RSVP_HAI_NULL = 7,
    RSVP_HAI_NOTIFY = 8,
    RSVP_HAI_VERIFY = 9,
};
enum : uint16_t { // TLVs
    RSVP_HAI_TLV_TASK = 25,
    RSVP_HAI_TLV_LSP = 26,
    RSVP_HAI_TLV_LSP_DELETE = 27,
    RSVP_HAI_TLV_NBR = 28,
    RSVP_HAI_TLV_NBR_DELETE = 29,
    RSVP_HAI_TLV_IF = 30,
    RSVP_HAI_TLV_IF_INFO = 31, // in IF
    RSVP_HAI_TLV_IF_ADDR = 32, // in IF
    RSVP_HAI_TLV_DISORDER = 38,
    RSVP_HAI_TLV_BYPASS_IFS = 39, // in BYPASS
    RSVP_HAI_TLV_BYPASS = 40,
    RSVP_HAI_TLV_BYPASS_DELETE = 41,
    RSVP_HAI_TLV_SOCKET = 43,
    RSVP_HAI_TLV_SOCKET_CLOSE = 44,
    RSVP_HAI_TLV_VERIFY_CODE = 45,
    RSVP_HAI_TLV_GLOBAL = 46,
    RSVP_HAI_TLV_P2MP_TE = 51,
    RSVP_HAI_TLV_ADDR = 53,
    RSVP_HAI_TLV_PATH_WL = 54,
    RSVP_HAI_TLV_PATH_WL_DELETE = 55,
    RSVP_HAI_TLV_WL_SESSION = 56, // in PATH_WL and PATH_WL_DELETE
    RSVP_HAI_TLV_BYPASS_BW = 57,  // in BYPASS
    RSVP_HAI_TLV_BYPASS_CFG_BW = 87,
    RSVP_HAI_TLV_BYPASS_CREATE_TYPE = 88,
    RSVP_HAI_TLV_TRACK_PEER = 89,
    RSVP_HAI_TLV_TRACK_PEER_DELETE = 90,
    RSVP_HAI_TLV_SLOT_ALARM = 91,
    RSVP_HAI_TLV_SLOT_ALARM_INFO = 92, // in SLOT_ALARM
    RSVP_HAI_TLV_SOCK_PATH = 93,
    RSVP_HAI_TLV_SOCK_PATH_DELETE = 94,
    RSVP_HAI_TLV_LOOPBACK = 95,
    RSVP_HAI_TLV_TASK_DATA = 96,
    RSVP_HAI_TLV_ALARM = 97,
    RSVP_HAI_TLV_ADDR_AUTH = 98, // in ADDR
    RSVP_HAI_TLV_BATCH_NUMBER = 99,
};

// What a reader answers, besides RSVP_ERR and RSVP_NO_MEMORY, when the lengths or the parts of a TLV cannot be.
inline constexpr uint32_t RSVP_HA_MALFORMED = 21;

// Writers of whole control messages, for requests and answers alike. MMGR_TOO_SHORT when the buffer does not suffice.
uint32_t RSVP_HA_EncControlMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local); // without TLVs
uint32_t RSVP_HA_EncBatchEndMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_EncBatchTaskBeginMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_EncBatchTaskEndMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_EncNotifyMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_EncNotifySocketCloseMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_EncVerifyRequestAck(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);

// Readers. 'msg' is a whole message whose length the receive dispatch has checked. A value that is too short reads as
// if it were filled up with zeros. 'data' may be null.
uint32_t RSVP_HA_DecBatchTaskMsg(const uint8_t *msg, RSVP_HA_BATCH_TASK_S *task, RSVP_HA_BATCH_TASK_DATA_S *data,
                                 RSVP_LOCAL_DATA_S *local);
struct RSVP_HA_DISORDER_S {
    uint16_t event;  // RSVP_HA_DISORDER_
    uint32_t number; // that came
};
uint32_t RSVP_HA_DecTlvHaiNotifyEvent(const RSVP_PEER_TLV_S *tlv, RSVP_HA_DISORDER_S *event, RSVP_LOCAL_DATA_S *local);
// RSVP_ERR when it does not tell: a master of an earlier release sends none.
uint32_t RSVP_HA_DecBatchEndMsg(const uint8_t *msg, uint32_t *lastNumber, RSVP_LOCAL_DATA_S *local);
// RSVP_OK when the standby can be verified now.
uint32_t RSVP_HA_DecVerifyRequestAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
