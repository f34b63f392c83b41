// Hello sessions, and the neighbours behind them as the first instance knows them.
#pragma once
#include "include/rsvp_fwd.h"

// A hello peer is a neighbour at an interface or, towards the LSR-ID of this router, one that is known by its own.
enum : uint32_t {               // kind of a hello peer
    RSVP_HELLO_NBR = 0,         // an RSVP_NBR_S
    RSVP_HELLO_NODE_ID_NBR = 1, // an RSVP_NODEID_NBR_S
};
void *RSVP_GetHelloNbr(const uint32_t *localAddr, const uint32_t *nbrAddr, uint32_t *kind, RSVP_LOCAL_DATA_S *local);
RSVP_NBR_GR_INFO_S *RSVP_GrOfHelloNbr(void *peer, uint32_t kind); // what graceful restart knows of it

enum : uint32_t { // what is reported of a neighbour
    RSVP_NBR_UPDATE_ADD = 12,
    RSVP_NBR_UPDATE_DELETE = 13,
};
uint32_t RSVP_SetHelloState(const uint32_t *localAddr, const uint32_t *nbrAddr, RSVP_NBR_HELLO_INFO_S *hello,
                            uint8_t state, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ReportNbrUpdateToRsvp0(RSVP_NBR_S *nbr, uint32_t operation, RSVP_LOCAL_DATA_S *local);

// Neighbours known by their LSR-ID alone
int32_t RSVP_Compare_NodeId_Addr(const uint32_t *a, const uint32_t *b);
uint32_t RSVP_DeleteNodeIdNbr(RSVP_NODEID_NBR_S **nbrRef, RSVP_LOCAL_DATA_S *local);

// Releases what the neighbour holds and puts it back to its first state; it stays in the tree.
uint32_t RSVP_DeinitNodeIdNbr(RSVP_NODEID_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
// Asks path computation for the LSR-ID behind a neighbour address.
uint32_t RSVP_QueryNodeId(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCfgNodeIdNbr(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);

// One pass of hellos over every neighbour that is up, once the sockets have changed to this copy.
uint32_t RSVP_CreateHelloRefreshJob(RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_NmProcHelloMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local); // a received Hello

// Settings: for all interfaces, the interval in seconds, and for one
uint32_t RSVP_CfgGlobalHello(uint32_t isEnabled, uint32_t lostCount, uint32_t interval, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCfgIfHello(uint32_t ifIndex, uint32_t isEnabled, RSVP_LOCAL_DATA_S *local);

// A refreshed Path or Resv is a sign of life of the neighbour of its cache.
uint32_t RSVP_ImplicitHelloRefresh(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
// RSVP_EXISTS, with the neighbour, when it was there already.
uint32_t RSVP_GetOrCreateNodeIdNbr(const uint32_t *nodeId, RSVP_NODEID_NBR_S **out, RSVP_LOCAL_DATA_S *local);
// The LSR-ID that another neighbour of this address is known to have, or 0.
uint32_t RSVP_QueryNodeIdInNbrTree(const uint32_t *nbrAddr, RSVP_LOCAL_DATA_S *local);
