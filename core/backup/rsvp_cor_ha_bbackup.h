// The batch that gives a standby its whole copy. It is one entry of the backup channel, written again and again; each
// time it fills one message with objects of one kind.
#pragma once
#include "basic/peers/rsvp_bas_mmgr.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_wire.h"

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

// One message, while it is written.
struct RSVP_HA_PHASE_S {
    RSVP_HA_BATCH_CTX_S *batch;
    RSVP_WRITER_S out;
    const uint8_t *firstTlv;
    uint32_t size; // of the buffer
    RSVP_LOCAL_DATA_S *local;
};
// The phases. Each writes objects of one kind from the resume key on, and answers true when there are no more.
bool RSVP_HA_GlobalData_Backup(RSVP_HA_PHASE_S &phase);
bool RSVP_HA_IfEntry_BatchBackup(RSVP_HA_PHASE_S &phase);
bool RSVP_HA_Loopback_BatchBackup(RSVP_HA_PHASE_S &phase);
bool RSVP_HA_Socket_BatchBackup(RSVP_HA_PHASE_S &phase);
bool RSVP_HA_Nbr_BatchBackup(RSVP_HA_PHASE_S &phase);
bool RSVP_HA_Byp_BatchBackup(RSVP_HA_PHASE_S &phase);
bool RSVP_HA_LSP_BatchBackup(RSVP_HA_PHASE_S &phase);
bool RSVP_HA_EncPathWl_BatchBackup(RSVP_HA_PHASE_S &phase);
bool RSVP_HA_EncSlotLspAlm_BatchBackup(RSVP_HA_PHASE_S &phase);
bool RSVP_HA_SocketPath_BatchBackup(RSVP_HA_PHASE_S &phase);
bool RSVP_HA_Alarm_BatchBackup(RSVP_HA_PHASE_S &phase);
bool RSVP_HA_TrkSrcPeer_BatchBackup(RSVP_HA_PHASE_S &phase);
bool RSVP_HA_SocketPathForOneSock_BatchBackup(RSVP_HA_PHASE_S &phase, const RSVP_SOCKET_CB_S *socket,
                                              const RSVP_SOCKET_PATH_KEY_S &from);
