// Smoothing with the tunnel manager, in both directions.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_HA_RunTemActiveSmoothFsm(uint32_t event, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RunTemPassiveSmoothFsm(uint32_t event, RSVP_LOCAL_DATA_S *local);

// Its messages. 'msg' begins with a whole header, whose length field the caller has held against what was received.
// The tunnel manager asks for this side's LSPs:
uint32_t RSVP_HA_ProcSmoothRequestMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcVerificationRequestMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcBatchUpdateToTemBeginAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcBatchUpdateToTemEndAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcSmoothToTemEndAck(uint32_t returnCode, RSVP_LOCAL_DATA_S *local);
// It sends its own:
uint32_t RSVP_HA_ProcSmoothRequestAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcVerificationRequestAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcBatchUpdateFromTemBegin(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcBatchUpdateFromTemEnd(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
// It has lost tunnels:
uint32_t RSVP_HA_ProcServiceNotify(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// The batch is only queued here; the channel packs it later and raises RSVP_ACTSMOOTH_EV_BATCH_DONE.
uint32_t RSVP_HA_StartBatchUpdateToTem(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CancelSmoothToTem(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CancelBatchUpdateEndToTem(RSVP_LOCAL_DATA_S *local);

// What the tunnel manager's batch in hand has found so far. Null when there was no memory for these records.
RSVP_TEM_VFY_ENTRY_S *RSVP_CurrentTemCycle(RSVP_LOCAL_DATA_S *local);
