#include "basic/codec/rsvp_bas_encdec_hello.h"

#include "basic/codec/rsvp_bas_encode.h"
#include "basic/cspf/rsvp_bas_encdec_teci_qryhop.h"
#include "basic/hello/rsvp_bas_gr.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_nbr.h"

uint32_t RSVP_EncInstanceObjProc(const uint32_t *instances, uint32_t cType, uint8_t *place, uint16_t *length,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({instances, place, length, local}))
        return RSVP_ERR;
    if (cType != RSVP_HELLO_REQUEST && cType != RSVP_HELLO_ACK)
        return RSVP_ASSERT("hello of C-Type %u", cType);
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_HELLO, static_cast<uint8_t>(cType));
    WIRE_U32(instances[0]);
    WIRE_U32(instances[1]);
    return RSVP_CloseObject(io, place, length);
}

void RSVP_AddObjForGrInHelloMsg(RSVP_COMM_MSG_S *msg, uint32_t grState, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return;
    RSVP_MarkPresent(msg, RSVP_HAS_RESTART_CAP);
    msg->hello.restartTime = 0;
    msg->hello.recoveryTime = 0;
    if (grState != RSVP_GR_RECONNECTING && grState != RSVP_GR_RECOVERING)
        return;
    RSVP_MarkPresent(msg, RSVP_HAS_CAPABILITY);
    msg->hello.capabilityFlags |= RSVP_CAPABILITY_SENDS_RECOVERY_PATH;
}

void RSVP_EncQueryNodeIdMsg(uint8_t *buffer, uint32_t address, uint32_t serviceNumber, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint16_t kHeadLength = 12;
    static constexpr uint8_t kQueryHop = 2;
    static constexpr uint8_t kRequest = 0x01;
    if (RSVP_AnyNull({buffer, local}))
        return;
    uint16_t bodyLength = 0;
    uint32_t transactionNumber = 0;
    if (RSVP_EncQueryNodeIdTLV(buffer + kHeadLength, &bodyLength, &transactionNumber, address, serviceNumber, local) !=
        RSVP_OK)
        return;

    RSVP_WRITER_S io{buffer, buffer + kHeadLength, true};
    auto totalLength = static_cast<uint16_t>(bodyLength + kHeadLength);
    auto flags = static_cast<uint8_t>(buffer[2] | kRequest);
    uint32_t reserved = 0;
    WIRE_U16(totalLength);
    WIRE_U8(flags);
    WIRE_U8(kQueryHop);
    WIRE_U32(transactionNumber);
    WIRE_U32(reserved);
}
