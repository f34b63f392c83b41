// Neighbours that are known by their LSR-ID, the node identifier, and how an interface neighbour learns its own.
#pragma once
#include "basic/distributed/rsvp_bas_encdec_rsvpdi.h"
#include "include/rsvp_fwd.h"

// Learning

// Asks path computation for the LSR-ID behind a neighbour address.
uint32_t RSVP_QueryNodeId(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcQueryNodeIdTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcNodeIdQueryRsp(const uint32_t *nodeId, const uint32_t *nbrAddr, uint32_t transNo,
                                 RSVP_LOCAL_DATA_S *local);
// The LSR-ID that another neighbour of this address is known to have, or 0.
uint32_t RSVP_QueryNodeIdInNbrTree(const uint32_t *nbrAddr, RSVP_LOCAL_DATA_S *local);

// Reporting to the first instance; 'operation' is an RSVP_NBR_UPDATE_

uint32_t RSVP_ReportNbrUpdateToRsvp0(RSVP_NBR_S *nbr, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendNbrUpdateMsgTommgr(const RSVP_NBR_UPDATE_S *update, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcRsvpDiUpdateNbrMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local); // 'msg' begins with the header
uint32_t RSVP_ProcNbrAddNotify(const RSVP_NBR_UPDATE_S *update, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcNbrDelNotify(const RSVP_NBR_UPDATE_S *update, RSVP_LOCAL_DATA_S *local);

// The neighbours of the first instance. One lives while an instance refers to it, it is configured, or a TE link has it
// as its LMP peer.

int32_t RSVP_Compare_NodeId_Addr(const uint32_t *a, const uint32_t *b);
// RSVP_EXISTS, with the neighbour, when it was there already.
uint32_t RSVP_GetOrCreateNodeIdNbr(const uint32_t *nodeId, RSVP_NODEID_NBR_S **out, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCfgNodeIdNbr(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SetNodeIdNbrSockInetSessOpt(const RSVP_NODEID_NBR_S *nbr, uint32_t action, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_IncNodeIdNbrRefCount(RSVP_NODEID_NBR_S *nbr, uint32_t pid, RSVP_LOCAL_DATA_S *local);
// These three may delete the neighbour.
uint32_t RSVP_DecNodeIdNbrReferCount(RSVP_NODEID_NBR_S *nbr, uint32_t pid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DelNodeIdNbrReferItemByPid(uint32_t pid, RSVP_LOCAL_DATA_S *local); // an instance has gone
void RSVP_DeleteNodeIdNbrIfUnused(RSVP_NODEID_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
// A smoothing with the instance begins, in which it reports its neighbours anew.
uint32_t RSVP_CleanupNbrRef(uint32_t pid, RSVP_LOCAL_DATA_S *local);
// It has ended: the reference goes unless the instance has reported the neighbour again.
void RSVP_DropStaleNbrRef(RSVP_NODEID_NBR_S *nbr, uint32_t pid, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_DeleteNodeIdNbr(RSVP_NODEID_NBR_S **nbrRef, RSVP_LOCAL_DATA_S *local);
void RSVP_FREEResUponNodeIdNbr(RSVP_NODEID_NBR_S *nbr, RSVP_LOCAL_DATA_S *local); // its references and timers
// Releases what the neighbour holds and puts it back to its first state; it stays in the tree.
uint32_t RSVP_DeinitNodeIdNbr(RSVP_NODEID_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
