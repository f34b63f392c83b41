// Reads what the socket service has recorded: finds the capture entry that each packet belongs to, and notes there what
// became of it.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_wire.h"
#include "platform/calendar.h"

struct RSVP_SOCK_DETECT_PKT_S { // a recorded packet
    uint32_t error;             // 0: the service passed it on
    uint32_t subError;
    uint32_t component; // that discarded it
    RSVP_READER_S packet;
    uint32_t source; // of its IP header
    uint32_t destination;
    uint8_t direction; // RSVP_CAPDIR_
    uint32_t stayTime; // ms in the service
    Systime times[4];  // second stage in and out, first in and out
};

// 'msgLength' is that of the whole message: the service fills one to the brim when it has no room for all packets.
uint32_t RSVP_ProcSocketDetectResult(const uint8_t *body, uint32_t length, const RSVP_CAP_SOCK_ENTRY_S *capSock,
                                     uint32_t msgLength, RSVP_LOCAL_DATA_S *local);

// One packet, by message. RSVP_ERR when it is of no interest, or broken.
uint32_t RSVP_ProcSocketDetectPkt(RSVP_SOCK_DETECT_PKT_S *packet, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockCapBundleMsg(const RSVP_SOCK_DETECT_PKT_S *packet, RSVP_READER_S msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockCapCommonMsg(const RSVP_SOCK_DETECT_PKT_S *packet, RSVP_READER_S msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockCapPathMsg(const RSVP_SOCK_DETECT_PKT_S *packet, RSVP_READER_S objects, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockCapResvMsg(const RSVP_SOCK_DETECT_PKT_S *packet, RSVP_READER_S objects, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockCapHelloMsg(const RSVP_SOCK_DETECT_PKT_S *packet, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockCapSrefreshMsg(const RSVP_SOCK_DETECT_PKT_S *packet, RSVP_READER_S objects,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCapResultForCapPktEntry(const RSVP_CAP_PKT_KEY_S *key, const RSVP_SOCK_DETECT_PKT_S *packet,
                                          RSVP_LOCAL_DATA_S *local);

// Both ms; 0 for a packet that was discarded, or has no date.
uint32_t RSVP_GetPktStayInSockTime(RSVP_SOCK_DETECT_PKT_S *packet, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetTimeBetweenInAndOut(uint64_t out, uint64_t in); // saturating
void RSVP_DebugSocketDetectBuffer(const RSVP_SOCK_DETECT_PKT_S *packet, RSVP_LOCAL_DATA_S *local);
