// The frame of every RSVP message that this router sends: dispatch by message type, the IP and common headers, and the
// way in which one object is written.
//
// A message encoder writes its objects after the room for both headers, each where the running length says, then the
// common header, then the IP header. The running length is 16 bits wide and counts what was written; in the end it is
// the length of the packet. Every object is written through a writer that knows where the packet must end.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_object.h"
#include "include/rsvp_result.h"
#include "include/rsvp_wire.h"

struct RSVP_MSG_HEAD_S;

// What the objects of one message may fill, in whole words: with the longer headers the packet still fits 16 bits.
inline constexpr uint32_t RSVP_OBJECTS_MAX = (0xFFFF - RSVP_IP_HEAD_ALERT - RSVP_COMMON_HEAD) & ~3u;

// Encodes the record into the instance's packet buffer, where the packet stays until the next one. 'length' starts at
// 0.
uint32_t RSVP_EncodePacket(RSVP_COMM_MSG_S *msg, uint16_t *length, RSVP_LOCAL_DATA_S *local);

// Headers
uint32_t RSVP_EncObjHeadForm(uint8_t *place, uint8_t classNum, uint8_t cType, uint16_t length,
                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncodeRsvpHeader(const RSVP_MSG_HEAD_S *head, uint8_t *place, RSVP_LOCAL_DATA_S *local);
uint8_t *RSVP_EncapCommonIpHdr(uint8_t *place, uint16_t totalLength, uint32_t source, uint32_t destination, uint8_t ttl,
                               RSVP_LOCAL_DATA_S *local); // source 0: the LSR-ID
uint8_t *RSVP_EncapIpAlertHdr(uint8_t *place, uint16_t totalLength, uint32_t source, uint32_t destination, uint8_t ttl,
                              RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CalcCheckSum(const uint8_t *ipHeader, uint32_t length, RSVP_LOCAL_DATA_S *local);

// Ends a message whose objects stand after the room for its headers: writes the common header and counts both. The IP
// header, 'ipHead' bytes long, is still to be written.
uint32_t RSVP_FinishMessage(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint32_t ipHead, uint16_t *length,
                            RSVP_LOCAL_DATA_S *local);
// The same with the plain IP header.
uint32_t RSVP_FinishPacket(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local);

// Begins an object at 'place' with its header. Its fields follow through the writer that this returns:
//   RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_TIME_VALUES, 1);
//   WIRE_U32(*refreshPeriod);
//   return RSVP_CloseObject(io, place, length);
inline RSVP_WRITER_S RSVP_OpenObject(uint8_t *place, uint16_t length, uint8_t classNum, uint8_t cType)
{
    size_t room = length < RSVP_OBJECTS_MAX ? RSVP_OBJECTS_MAX - length : 0;
    RSVP_WRITER_S io{place, place + room, true};
    uint16_t objectLength = 0; // known when the object is closed
    WIRE_U16(objectLength);
    WIRE_U8(classNum);
    WIRE_U8(cType);
    return io;
}

// Fills in the object's length and counts it. Without room for all of it the running length passes its limit, and the
// message is refused at its end, also when the object is one that may be left out for a refused value.
inline uint32_t RSVP_CloseObject(const RSVP_WRITER_S &io, uint8_t *place, uint16_t *length)
{
    if (!io.ok) {
        *length = RSVP_OBJECTS_MAX + 1;
        return RSVP_ERR;
    }
    auto size = static_cast<uint16_t>(io.next - place);
    place[0] = static_cast<uint8_t>(size >> 8);
    place[1] = static_cast<uint8_t>(size);
    *length = static_cast<uint16_t>(*length + size);
    return RSVP_OK;
}
