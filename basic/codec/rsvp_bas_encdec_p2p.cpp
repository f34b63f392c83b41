#include "basic/codec/rsvp_bas_encdec_p2p.h"

#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "include/rsvp_log.h"

static constexpr RSVP_SOURCE_S kSource{1016, "rsvp_bas_encdec_p2p"};

uint32_t RSVP_P2P_EncSessionObjProc(const RSVP_SESSION_KEY_S *session, uint8_t *place, uint16_t *length,
                                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, place, length, local}))
        return RSVP_ERR;
    if (!RSVP_IsUnicast(session->destination))
        return RSVP_FAIL("Invalid egress lsr-id(Address = 0x%x)", session->destination);
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_SESSION, RSVP_SESSION_P2P);
    RSVP_WireSession(io, *session);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_P2P_EncSenderTemplateObjProc(const RSVP_SENDER_TEMPLATE_KEY_S *sender, uint8_t *place, uint16_t *length,
                                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({sender, place, length, local}))
        return RSVP_ERR;
    if (!RSVP_IsUnicast(sender->sender))
        return RSVP_FAIL("Invalid sender address(Address = 0x%x).", sender->sender);
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_SENDER_TEMPLATE, RSVP_SENDER_P2P);
    RSVP_WireP2pSender(io, *sender);
    return RSVP_CloseObject(io, place, length);
}
