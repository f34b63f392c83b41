// Received packets that failed a check: the last ones are kept for the operator, by kind of fault.
#pragma once
#include "basic/maintain/rsvp_bas_names.h"
#include "include/rsvp_fwd.h"

enum : uint8_t { // kinds of fault; the names that operators see stand in g_RsvpPktErrTypeMap
    RSVP_ERRPKT_LENGTH = 0,
    RSVP_ERRPKT_MSG_TYPE = 1,
    RSVP_ERRPKT_SOURCE = 2,
    RSVP_ERRPKT_DESTINATION = 3,
    RSVP_ERRPKT_VERSION = 4,
    RSVP_ERRPKT_TTL = 5,
    RSVP_ERRPKT_CHECKSUM = 6,
    RSVP_ERRPKT_CTYPE = 7,
    RSVP_ERRPKT_ADDRESS = 8,
    RSVP_ERRPKT_FLOWSPEC_NUMBER = 9,
    RSVP_ERRPKT_FILTER_SPEC = 10,
    RSVP_ERRPKT_OBJECT = 11, // not supported, or not in this message
    RSVP_ERRPKT_STYLE = 12,
    RSVP_ERRPKT_MANDATORY = 13,
    RSVP_ERRPKT_CLASS = 14,
    RSVP_ERRPKT_DOUBLE_LABEL = 15,
    RSVP_ERRPKT_TIME_VALUES = 16,
    RSVP_ERRPKT_TSPEC = 17,
    RSVP_ERRPKT_ERO_LENGTH = 18,
    RSVP_ERRPKT_ERO_TYPE = 19,
    RSVP_ERRPKT_ERO_ADDRESS = 20,
    RSVP_ERRPKT_RRO_NUMBER = 21,
    RSVP_ERRPKT_RRO_ADDRESS = 22,
    RSVP_ERRPKT_RRO_TYPE = 23,
    RSVP_ERRPKT_FRR_PRIORITY = 24,
    RSVP_ERRPKT_FLOWSPEC = 25,
    RSVP_ERRPKT_ADSPEC = 26,
    RSVP_ERRPKT_LABEL_REQUEST = 27,
    RSVP_ERRPKT_XRO_LENGTH = 28,
    RSVP_ERRPKT_XRO_TYPE = 29,
    RSVP_ERRPKT_XRO_ADDRESS = 30,
    RSVP_ERRPKT_KINDS = 31,
    RSVP_ERRPKT_NONE = 0xFF, // for callers: nothing is recorded
};

// 'packet' begins with the IP header. Its first bytes are copied, secrets masked. Each kind of fault is recorded
// once for the packet in hand.
void RSVP_RecordErrorPacket(uint32_t msgType, uint32_t kind, uint32_t source, uint32_t destination,
                            const uint8_t *packet, uint32_t length, RSVP_LOCAL_DATA_S *local);
// Logs the packet in hand, unless the processor is busy.
void RSVP_WriteErrPktInfoToDiagLog(uint32_t kind, RSVP_LOCAL_DATA_S *local);

// The first writes the dump of a whole packet, secrets masked; the second appends that of an RSVP message as it is.
inline constexpr uint32_t RSVP_ERRPKT_TEXT_SIZE = 5000; // of 'text'
void RSVP_EncodeErrPktData(char *text, const uint8_t *packet, uint32_t length, RSVP_LOCAL_DATA_S *local);
void RSVP_EncodeRsvpErrPktData(char *text, const uint8_t *message, uint32_t length, RSVP_LOCAL_DATA_S *local);

// "Unknown" for what has no name, and for the address 0.
void RSVP_GetMsgTypeStr(uint32_t msgType, char *text, uint32_t size, RSVP_LOCAL_DATA_S *local);
void RSVP_GetErrTypeStr(uint32_t kind, char *text, uint32_t size, RSVP_LOCAL_DATA_S *local);
void RSVP_GetHopAddrStr(uint32_t address, char *text, uint32_t size, RSVP_LOCAL_DATA_S *local);
extern const RSVP_NUMBER_NAME_S g_RsvpMsgTypeMap[14];
extern const RSVP_NUMBER_NAME_S g_RsvpPktErrTypeMap[RSVP_ERRPKT_KINDS];
