// The batch that gives a standby its whole copy. It is one entry of the backup channel, written again and again; each
// time it fills one message with objects of one kind.
#pragma once
#include "basic/peers/rsvp_bas_mmgr.h"
#include "include/rsvp_fwd.h"

// The entry. Only a key stays between two messages: what it names may have gone by then.
struct RSVP_HA_BATCH_CTX_S {
    uint16_t kind;          // RSVP_HAI_KEY_BATCH
    uint16_t BbOnGoingMask; // kinds of objects that are left
    uint8_t hasMore;        // another message follows the one just written
    uint8_t resumeKey[32];  // where the kind at hand goes on; all 0 at its beginning
};

uint32_t RSVP_HA_StartBatchBackup(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CancelBatchBackup(RSVP_LOCAL_DATA_S *local);

// For the channel: writes the next message, and tells when the one after it is due.
uint32_t RSVP_HA_EncHaiBatchUpdataMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_GoOnWithBatch(RSVP_HA_BATCH_CTX_S *batch, RSVP_LOCAL_DATA_S *local);
