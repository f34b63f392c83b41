// A message to the standby got lost: it says so, and the master gives it the whole copy once more. The same message
// type tells the standby that a socket closes; basic/socket has that.
#pragma once
#include "include/rsvp_fwd.h"

struct MmgrInst;
struct RSVP_HA_DISORDER_S;

enum : uint16_t { // what is out of order
    RSVP_HA_DISORDER_BATCH = 2,
    RSVP_HA_DISORDER_UPDATE = 7,
};

// Callback of the channel: 'number' came on sequence 'type' and was not the next one.
uint32_t RSVP_HaiSendSnError(MmgrInst *inst, uint32_t type, uint32_t number, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_HA_ProcNotifyEvent(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcNotifyEventAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// A disorder notice on the master, and its answer on the standby.
uint32_t RSVP_PrimaryProcHaiTlvNotifyEvent(uint32_t transNo, const RSVP_HA_DISORDER_S *event, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BackupProcHaiTlvNotifyEventAck(uint32_t transNo, const RSVP_HA_DISORDER_S *event,
                                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendHaiNotifyEventAck(uint32_t transNo, const RSVP_HA_DISORDER_S *event, RSVP_LOCAL_DATA_S *local);

// Withdraws the batch with its begin and end, and a request to verify.
uint32_t RSVP_HA_CancelAllBatchBackupMsg(RSVP_LOCAL_DATA_S *local);
