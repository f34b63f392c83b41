// The writers of single objects for the standby copy. Batch and real time share them. Each writes the whole TLV, or
// fails 'out' when it does not fit, and marks the records whose end the standby has to hear of.
#pragma once
#include "basic/backup/rsvp_bas_mmgr_hai.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_wire.h"

// Names a socket path.
struct RSVP_HA_PATH_KEY_S {
    uint32_t sockHandle;
    RSVP_SOCKET_PATH_KEY_S path;
};

// Writes the TLV of the object as it is now. Nothing when it has gone, or is not to be sent any more.
void RSVP_HA_WriteObject(const RSVP_HAI_OBJECT_S &object, RSVP_WRITER_S &out, RSVP_LOCAL_DATA_S *local);

void RSVP_HA_WriteLsp(RSVP_PSB_S *psb, RSVP_WRITER_S &out, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_WriteBypass(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_WRITER_S &out, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_WriteSocketPath(uint32_t sockHandle, RSVP_SOCKET_PATH_NODE_S *path, RSVP_WRITER_S &out,
                             RSVP_LOCAL_DATA_S *local);
void RSVP_HA_WritePathWl(RSVP_PATH_WL_SESSION_S *session, RSVP_WRITER_S &out, RSVP_LOCAL_DATA_S *local);
