#include "basic/hello/rsvp_bas_gr.h"

#include "basic/codec/rsvp_bas_encode.h"
#include "include/rsvp_mem.h"

uint32_t RSVP_EncRecoveryLabelObjProc(const uint32_t *label, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({label, place, length, local}))
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_RECOVERY_LABEL, RSVP_LABEL_MPLS);
    WIRE_U32(*label);
    return RSVP_CloseObject(io, place, length);
}
