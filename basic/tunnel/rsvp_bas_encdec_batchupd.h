// The batch update to the tunnel manager: every LSP that is up, told again.
#pragma once
#include "basic/tunnel/rsvp_bas_mmgr_tem.h"
#include "basic/tunnel/rsvp_bas_tem_pack.h"

// One message. RSVP_TEM_TOO_SHORT when it stayed empty though sessions remain, RSVP_TEM_NOTHING_TO_SEND at the end.
uint32_t RSVP_EncBatchUpdataMsgToTem(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);

struct RSVP_TEM_BATCH_WALK_S {
    void *entry;       // of the channel
    RSVP_WRITER_S out; // after the last LSP that fitted

    // Of the out-branch in hand
    bool hasBranchBinding; // its own binding was told
    uint32_t lastBindingId;
};
// Packs from '*session' on, and leaves there the session to go on with: null after the last.
uint32_t RSVP_HA_ProcSmoothToTem(RSVP_SESSIONENTRY_S **session, RSVP_TEM_BATCH_WALK_S &walk, RSVP_LOCAL_DATA_S *local);
// All entries of a PSB or none. RSVP_ERR when they wait for the next message.
uint32_t RSVP_ProcBatchUpdateLspToTem(RSVP_PSB_S *psb, RSVP_TEM_BATCH_WALK_S &walk, RSVP_LOCAL_DATA_S *local);
// Closes a message of 'length' bytes and keeps where the next one goes on.
uint32_t RSVP_HA_EncToTemBatchMsgProc(const RSVP_CHANNEL_MSG_S &msg, uint16_t length, const RSVP_SESSIONENTRY_S *next,
                                      RSVP_LOCAL_DATA_S *local);

// The entries. RSVP_ERR for a PSB that cannot be described; whether an entry fitted is told by the writer.
uint32_t RSVP_EncBatchUpdataPathToTem(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncBatchUpdataResvToTem(RSVP_WRITER_S &out, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncBatchUpdataBypassToTem(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncBatchUpdataReferBypassToTem(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, const RSVP_BYPASS_INFO_S &slot,
                                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncTlvSmoothBinding(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncTlvSmoothRefering(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, const RSVP_BYPASS_INFO_S &slot,
                                   RSVP_LOCAL_DATA_S *local);
void RSVP_EncTlvSmoothFrrState(RSVP_WRITER_S &out, const RSVP_PSB_S *psb);

// The binding of one PSB as an entry of its own, whose record is the PSB's leaf key.
uint32_t RSVP_EncodeBatchUpdateBypRes(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local);
