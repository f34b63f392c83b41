#include "basic/codec/rsvp_bas_encdec_p2mp.h"

#include "basic/codec/rsvp_bas_decode_basobj.h"
#include "basic/codec/rsvp_bas_decode_path_route.h"
#include "basic/codec/rsvp_bas_decode_walk.h"
#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "basic/codec/rsvp_bas_encode_obj.h"
#include "basic/codec/rsvp_bas_encode_path.h"
#include "include/rsvp_assert.h"
#include "scheduler/rsvp_bas_dbg.h"

static constexpr RSVP_SOURCE_S kSource{1015, "rsvp_bas_encdec_p2mp"};

uint32_t RSVP_P2MP_EncSessionObjProc(const RSVP_SESSION_KEY_S *session, uint8_t *place, uint16_t *length,
                                     RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, place, length, local}) || !RSVP_IsUnicast(session->tunnelExtId))
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_SESSION, RSVP_SESSION_P2MP);
    RSVP_WireSession(io, *session);
    return RSVP_CloseObject(io, place, length);
}

static uint32_t EncodeSender(uint8_t classNum, const RSVP_SENDER_TEMPLATE_KEY_S *sender, uint8_t *place,
                             uint16_t *length)
{
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, classNum, RSVP_SENDER_P2MP);
    RSVP_WireP2mpSender(io, *sender);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_P2MP_EncSenderTemplateObjProc(const RSVP_SENDER_TEMPLATE_KEY_S *sender, uint8_t *place, uint16_t *length,
                                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({sender, place, length, local}))
        return RSVP_ERR;
    if (!RSVP_IsUnicast(sender->sender))
        return RSVP_FAIL("Invalid sender address(Address = 0x%x).", sender->sender);
    if (!RSVP_IsUnicast(sender->subGroupOrigId))
        return RSVP_FAIL("Encode Sub Group Origiantor Id failed.");
    return EncodeSender(RSVP_CLASS_SENDER_TEMPLATE, sender, place, length);
}

uint32_t RSVP_P2MP_EncFilterSpecObjProc(const RSVP_SENDER_TEMPLATE_KEY_S *filterSpec, uint8_t *place, uint16_t *length,
                                        RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({filterSpec, place, length, local}) || !RSVP_IsUnicast(filterSpec->sender))
        return RSVP_ERR;
    return EncodeSender(RSVP_CLASS_FILTER_SPEC, filterSpec, place, length);
}

uint32_t RSVP_P2MP_EncSubLspObj(const uint32_t *destination, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({destination, place, length, local}) || !RSVP_IsUnicast(*destination))
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_S2L_SUB_LSP, RSVP_CTYPE_IPV4);
    WIRE_U32(*destination);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_P2MP_EncSeroObjProc(const RSVP_ERO_INFO_S *sero, uint8_t *place, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local)
{
    return RSVP_EncERObjProc_Ex(sero, place, length, 1, local);
}

uint32_t RSVP_P2MP_EncSrroObjProc(const RSVP_RRO_INFO_S *srro, uint8_t *place, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local)
{
    return RSVP_EncRRObjProc_Ex(srro, place, length, 1, local);
}

uint32_t RSVP_P2MP_EncAdminStatusObjProc(const uint32_t *adminStatus, uint8_t *place, uint16_t *length,
                                         RSVP_LOCAL_DATA_S *local)
{
    return RSVP_EncGmplsAdminStatusObjProc(adminStatus, place, length, local);
}

uint32_t RSVP_P2MP_EncSubLspDescriptorList(const RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> *descList, uint8_t *place,
                                           uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({descList, place, length, local}))
        return RSVP_ERR;
    const RSVP_S2L_DESC_NODE_S *first = RSVP_ListFirst(*descList);
    if (!first)
        (void)RSVP_ASSERT("no S2L sub-LSP to describe");

    uint16_t start = *length;
    auto next = [&] { return place + (*length - start); };
    for (const RSVP_S2L_DESC_NODE_S &desc : *descList) {
        if (RSVP_P2MP_EncSubLspObj(&desc.destination, next(), length, local) != RSVP_OK)
            return RSVP_ERR;
        if (&desc != first && desc.ero && RSVP_P2MP_EncSeroObjProc(desc.ero, next(), length, local) != RSVP_OK)
            return RSVP_ERR;
        if (desc.adminStatus != 0 &&
            RSVP_P2MP_EncAdminStatusObjProc(&desc.adminStatus, next(), length, local) != RSVP_OK)
            return RSVP_ERR;
        if (desc.trafficOper != 0 &&
            RSVP_EncP2mpTrafficOperObjProc(&desc.trafficOper, next(), length, local) != RSVP_OK)
            return RSVP_ERR;
    }
    return RSVP_OK;
}

uint32_t RSVP_P2MP_EncSubLspFlowDescriptorList(const RSVP_LIST_S<RSVP_S2L_FLOW_NODE_S> *flowList, uint8_t *place,
                                               uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({flowList, place, length, local}))
        return RSVP_ERR;
    const RSVP_S2L_FLOW_NODE_S *first = RSVP_ListFirst(*flowList);
    uint16_t start = *length;
    auto next = [&] { return place + (*length - start); };
    for (const RSVP_S2L_FLOW_NODE_S &flow : *flowList) {
        if (RSVP_P2MP_EncSubLspObj(&flow.destination, next(), length, local) != RSVP_OK)
            return RSVP_ERR;
        if (&flow != first && flow.rro && RSVP_P2MP_EncSrroObjProc(flow.rro, next(), length, local) != RSVP_OK)
            return RSVP_ERR;
        if (flow.adminStatus != 0 &&
            RSVP_P2MP_EncAdminStatusObjProc(&flow.adminStatus, next(), length, local) != RSVP_OK)
            return RSVP_ERR;
    }
    return RSVP_OK;
}

uint32_t RSVP_P2MP_DecSubLspObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *destination,
                                RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_REFUSAL_S kUnknownCType{RSVP_ERRPKT_NONE, RSVP_ERR_UNKNOWN_CTYPE, RSVP_VALUE_IS_OBJECT};
    static constexpr uint16_t kLeastLength = 8;
    if (RSVP_AnyNull({body, destination, ctx, local}))
        return RSVP_ERR;
    if (head.length < sizeof(RSVP_OBJ_HEAD_S) || head.length % 4 != 0)
        return RSVP_REFUSE(RSVP_BAD_LENGTH, "wrong object len:%d", head.length);
    if (head.cType != RSVP_CTYPE_IPV4)
        return RSVP_REFUSE(kUnknownCType, "invalid sub lsp ctype:%d", head.cType);
    if (head.length < kLeastLength)
        return RSVP_REFUSE(RSVP_BAD_LENGTH, "encounter invalid object length.");

    RSVP_READER_S io{body, body + head.length - sizeof(RSVP_OBJ_HEAD_S), true};
    WIRE_U32(*destination);
    if (!RSVP_IsUnicast(*destination))
        return RSVP_REFUSE(RSVP_DROP, "invalid dest addr:%u", *destination);
    RSVP_MarkPresent(ctx, RSVP_HAS_S2L_SUB_LSP);
    RSVP_DbgSetS2lDest(*destination, local);
    return RSVP_OK;
}

uint32_t RSVP_P2MP_DecSeroObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_ERO_INFO_S **sero, RSVP_DECODE_CTX_S *ctx,
                              RSVP_LOCAL_DATA_S *local)
{
    return RSVP_DecodeExplicitRouteObj_Ex(body, head, sero, 1, ctx, local);
}

uint32_t RSVP_P2MP_DecSrroObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_RRO_INFO_S **srro, RSVP_DECODE_CTX_S *ctx,
                              RSVP_LOCAL_DATA_S *local)
{
    return RSVP_DecodeRecordRouteObj_Ex(body, head, srro, 1, ctx, local);
}
