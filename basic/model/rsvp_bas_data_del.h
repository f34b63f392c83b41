// Deletion of a PSB, with everything that it holds and everybody who has to know.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_DeletePsb(RSVP_PSB_S **psbRef, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RemoveCache4DeletePsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StopPsbTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DelReQueryRouteTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcessMtuWhenDelPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeletePsb4ReleaseRes(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteCspfQueryRouteMsg(const RSVP_TC_ACTION_S *action, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendReleaseMsgToLsc(RSVP_PSB_S *psb, uint16_t xcFlags, const RSVP_PSB_NBR_NODE_S *downNode,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeletePsb4Detour(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeletePsbFrrInfo(RSVP_PSB_S *psb, uint32_t isBindIdReleased, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FreePsb(RSVP_PSB_S **psbRef, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FreeRroInfo(RSVP_RRO_INFO_S **rroRef); // with the buffers of its SRLG entries
