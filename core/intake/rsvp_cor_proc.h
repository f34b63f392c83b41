// The front door of the neighbour side: checks of every received packet, Bundles taken apart, and the dispatch by type
// of packets to the caches and of the core's messages to the wire.
#pragma once
#include "include/rsvp_fwd.h"

// The packet lies whole behind 'pkt', with its IP and common header.
uint32_t RSVP_NmCommProcessMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
// Counts a packet that has been processed, or a message of a Bundle; not the Bundle itself.
void RSVP_NmCountReceived(const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);

// Checks
uint32_t RSVP_NmCheckIfValidCommMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckRsvpHeader(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local); // clears a right checksum in the packet
uint32_t RSVP_CheckPktInIf(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);

// A Bundle (RFC 2961). The prepared message is a packet of its own, in a buffer that the caller frees.
uint32_t RSVP_NmProcBundleMsg(const RSVP_PKT_INFO_S *bundle, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_PrepareBundleSubMsg(const RSVP_PKT_INFO_S *bundle, uint8_t msgType, uint16_t length, uint32_t offset,
                                  RSVP_PKT_INFO_S *out, RSVP_LOCAL_DATA_S *local);

// First pass, integrity, reliability, and the handler of the type
uint32_t RSVP_NMPreprocessMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmCommMsgDispatch(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_NmTransMsgDispatch(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_NmSendSockPktDbg(const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local); // prints a packet that is sent
uint32_t RSVP_SendAllSignalMsg(); // hook of the core behind each Path that it has processed
