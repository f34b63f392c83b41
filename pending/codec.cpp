// Neutral answers in place of object decoders.
#include "basic/codec/rsvp_bas_decode_gmpls.h"
#include "basic/codec/rsvp_bas_decode_resv.h"
#include "include/rsvp_pending.h"

RSVP_PENDING uint32_t RSVP_DecodeGmplsEthSenderTSpecObj(const uint8_t *, RSVP_OBJ_HEAD_S, RSVP_ETHERNET_TSPEC_S *,
                                                        RSVP_DECODE_CTX_S *, RSVP_LOCAL_DATA_S *)
{
    return RSVP_PENDING_GAP();
}

RSVP_PENDING uint32_t RSVP_DecodeGmplsEthFlowSpecObj(const uint8_t *, RSVP_OBJ_HEAD_S, RSVP_ETHERNET_TSPEC_S *,
                                                     RSVP_DECODE_CTX_S *, RSVP_LOCAL_DATA_S *)
{
    return RSVP_PENDING_GAP();
}

RSVP_PENDING uint32_t RSVP_DecodeGmplsUpStreamLabelObj(const uint8_t *, RSVP_OBJ_HEAD_S, RSVP_LABEL_S *,
                                                       RSVP_DECODE_CTX_S *, RSVP_LOCAL_DATA_S *)
{
    return RSVP_PENDING_GAP();
}

RSVP_PENDING uint32_t RSVP_DecodeGmplsProtectionObj(const uint8_t *, RSVP_OBJ_HEAD_S, RSVP_PROTECTION_S *,
                                                    RSVP_DECODE_CTX_S *, RSVP_LOCAL_DATA_S *)
{
    return RSVP_PENDING_GAP();
}

RSVP_PENDING uint32_t RSVP_DecodeGmplsNotifyRequestObj(const uint8_t *, RSVP_OBJ_HEAD_S, uint32_t *,
                                                       RSVP_DECODE_CTX_S *, RSVP_LOCAL_DATA_S *)
{
    return RSVP_PENDING_GAP();
}

RSVP_PENDING uint32_t RSVP_DecodeGmplsAdminStatusObj(const uint8_t *, RSVP_OBJ_HEAD_S, uint32_t *, RSVP_DECODE_CTX_S *,
                                                     uint32_t, RSVP_LOCAL_DATA_S *)
{
    return RSVP_PENDING_GAP();
}

RSVP_PENDING uint32_t RSVP_DecodeGmplsPolicyObj(const uint8_t *, RSVP_OBJ_HEAD_S, RSVP_POLICY_DATA_S *,
                                                RSVP_DECODE_CTX_S *, RSVP_LOCAL_DATA_S *)
{
    return RSVP_PENDING_GAP();
}

RSVP_PENDING uint32_t RSVP_DecodeStyleObj(const uint8_t *, RSVP_OBJ_HEAD_S, RSVP_STYLE_S *, RSVP_DECODE_CTX_S *,
                                          RSVP_LOCAL_DATA_S *)
{
    return RSVP_PENDING_GAP();
}

RSVP_PENDING uint32_t RSVP_CheckMaskForResvMsg(const RSVP_DECODE_CTX_S *, RSVP_LOCAL_DATA_S *)
{
    return RSVP_PENDING_GAP();
}
