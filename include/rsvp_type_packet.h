// One RSVP packet, received or to be sent.
#pragma once
#include "include/rsvp_type_key.h"
#include "include/rsvp_type_object.h"

struct RSVP_PKT_INFO_S {
    uint32_t uiInIfIndex;  // received: all ones while not known
    uint32_t uiOutIfIndex; // sent; received: all ones
    uint32_t uiDstAddr;    // received: of the IP header
    uint32_t uiSrcAddr;    // of the IP header
    uint32_t uiHopAddr;    // received: previous hop, from RSVP_HOP or the IP source; sent: destination or next hop
    uint32_t uiLocalAddr;  // of the interface by which the packet came or leaves
    uint16_t usPktLen;     // with the IP header
    uint16_t usIpHdrLen;
    uint8_t ucIsReceived;
    uint8_t ucMsgType;
    uint8_t ucTtl;      // received: of the IP header
    uint8_t ucFrrInUse; // 1: the LSP's fast reroute is in use
    uint8_t ucIsKnown;  // received: 1 for a PLR's Path when another instance has the LSP
    uint8_t *pucPkt;    // not owned; begins with the IP header

    // MESSAGE_ID to be inserted when the packet is sent
    uint8_t ucMsgIdFlags;  // 1: an acknowledgement is wanted
    uint8_t ucIsRepeated;  // 1 from the second time on that it is sent for want of an acknowledgement
    uint32_t uiMsgIdEpoch; // 0: none is inserted
    uint32_t uiMsgId;

    uint32_t uiFrrNextHop;                  // sent: next hop of the bypass
    RSVP_SESSION_KEY_S stSessionKey;        // sent: flag 0x08 sends from the LSR-ID
    RSVP_SENDER_TEMPLATE_KEY_S stSenderKey; // PathErr or ResvTear to be sent: finds the LSP's path receive cache

    // From the first pass, while a received packet is processed
    uint32_t uiKeyMask;                       // RSVP_FIRST_PASS_SESSION, RSVP_FIRST_PASS_HOP
    const RSVP_SESSION_KEY_S *pstSessionCopy; // not owned; valid while its handler runs
    const RSVP_HOP_S *pstHopCopy;             // the same

    uint32_t uiBlackhole; // sent: 1 marks the buffer as a blackhole packet
    uint32_t uiBadPkt;    // received: 1 when the neighbour side refused it
    uint8_t ucCapture;    // sent: 1 marks the buffer for packet capture
};
