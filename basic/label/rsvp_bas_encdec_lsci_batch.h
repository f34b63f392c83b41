// The batch update: every cross-connect is stated to the label switching controller again.
#pragma once
#include "basic/label/rsvp_bas_encdec_lsci_segment.h"
#include "basic/peers/rsvp_bas_mmgr.h"

// The writer of RSVP_LSC_BATCH_UPDATE: one message, from where the entry stands. RSVP_NO_ROOM when it holds nothing
// although there is more to come, MMGR_NOTHING_TO_SEND when it holds nothing and the batch has ended.
uint32_t RSVP_HA_EncLsciBatchUpdataMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
// Closes a message of 'length' bytes. 'resume' names the next PSB; null at the end of the batch.
uint32_t RSVP_HA_EncLsciBatchMsgProc(const RSVP_CHANNEL_MSG_S &msg, uint16_t length, const RSVP_S2L_LEAF_KEY_S *resume,
                                     RSVP_LOCAL_DATA_S *local);

// All cross-connects of the PSB, those of its detours, and one. RSVP_ERR when the next one might not fit.
uint32_t RSVP_HA_FillLsciBatchUpdateLsp(RSVP_WRITER_S &out, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_FillLsciBatchUpdateDetourLsp(RSVP_WRITER_S &out, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_FillLsciBatchUpdateLspTlv(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CalcBatchUpdateMsgLen(const RSVP_PSB_S *psb); // the most that one of them can take

// Sends the reservation or connection that the PSB waits for again: the LSC may have lost it.
uint32_t RSVP_RepeatSendLscMsg(const RSVP_PSB_S *psb, RSVP_SESSIONENTRY_S *session, RSVP_LOCAL_DATA_S *local);
