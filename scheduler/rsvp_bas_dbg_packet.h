// Packets as text for the debug output: as bytes, or object by object. Digests and passwords never show.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_OBJ_HEAD_S;

enum : uint32_t { // answers of the operations that append to a text
    RSVP_DBG_NO_ROOM = 10001,
};
enum : uint32_t { // directions
    RSVP_DBG_SENT = 0,
    RSVP_DBG_RECEIVED = 1,
};

// A received packet: printed when a category is on and the packet filter lets it through.
void RSVP_DbgSocketMsg(const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
// Header and content to the debug output. The category is RSVP_DBG_PKT_HEX or RSVP_DBG_PKT_VERBOSE; it is on and its
// conditions have been asked.
void RSVP_DbgPrintPacket(const RSVP_PKT_INFO_S *pkt, uint32_t direction, uint32_t category, RSVP_LOCAL_DATA_S *local);

// Each writes the log buffer anew.
void RSVP_DbgIpPacketHdr(const RSVP_PKT_INFO_S *pkt, uint32_t direction, RSVP_LOCAL_DATA_S *local);
void RSVP_DbgMsgFullMsgHex(const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
void RSVP_DbgMsgPacketVerbose(const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);

// Parts of them. They append to a text in the log buffer; 'room' counts the characters that still fit.
struct RSVP_COMMON_HEAD_S {
    uint8_t msgType;
    uint16_t checksum;
    uint16_t length;
    uint8_t sendTtl;
};
void RSVP_DbgGetIpHdrContent(const RSVP_PKT_INFO_S *pkt, int32_t *room, char *text, RSVP_LOCAL_DATA_S *local);
// 'text' is the byte dump of the message.
void RSVP_DbgSetIntegrityInfoToMask(const uint8_t *msg, uint32_t length, char *text, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DbgGetMsgHdr(const uint8_t *msg, const RSVP_COMMON_HEAD_S *head, int32_t *room, char *text,
                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DbgGetMsgHdrContent(const RSVP_COMMON_HEAD_S *head, int32_t *room, char *text, RSVP_LOCAL_DATA_S *local);
// 'head' gives the bytes that are there, which may be fewer than the object claims; 'out' is the end of the text.
uint32_t RSVP_DbgGetObjHead(const uint8_t *object, const RSVP_OBJ_HEAD_S *head, int32_t *room, char *out,
                            RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_OuputHexContent(uint32_t count, const uint8_t *bytes, int32_t *room, char *out, RSVP_LOCAL_DATA_S *local);
