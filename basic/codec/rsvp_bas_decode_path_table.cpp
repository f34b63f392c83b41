#include "basic/codec/rsvp_bas_decode_path_table.h"

#include "basic/capture/rsvp_bas_tracksource_codec.h"
#include "basic/codec/rsvp_bas_decode_basobj.h"
#include "basic/codec/rsvp_bas_decode_gmpls.h"
#include "basic/codec/rsvp_bas_decode_path.h"
#include "basic/codec/rsvp_bas_decode_path_route.h"
#include "basic/codec/rsvp_bas_encdec_dste.h"
#include "basic/codec/rsvp_bas_encdec_p2mp.h"

static constexpr RSVP_SOURCE_S kSource{1166, "rsvp_bas_decode_path_table"};

uint32_t RSVP_ProcNullClass(const uint8_t *, RSVP_OBJ_HEAD_S, RSVP_COMM_MSG_S *, RSVP_DECODE_CTX_S *,
                            RSVP_LOCAL_DATA_S *)
{
    return RSVP_OK;
}

uint32_t RSVP_ProcSessionClass(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, msg, ctx, local}))
        return RSVP_ERR;
    uint32_t result = RSVP_DecodeSessionObj(body, head, &msg->path.session, ctx, local);
    RSVP_S2L_DESC_NODE_S *first = RSVP_ListFirst(msg->path.s2lList);
    if (result == RSVP_OK && head.cType != RSVP_SESSION_P2MP && first)
        first->destination = msg->path.session.destination;
    return result;
}

uint32_t RSVP_ProcERClass(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                          RSVP_LOCAL_DATA_S *local)
{
    RSVP_S2L_DESC_NODE_S *first = msg ? RSVP_ListFirst(msg->path.s2lList) : nullptr;
    if (RSVP_AnyNull({body, msg, first, ctx, local}))
        return RSVP_ERR;
    return RSVP_DecodeExplicitRouteObj(body, head, &first->ero, ctx, local);
}

uint32_t RSVP_ProcXROClass(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, msg, ctx, local}))
        return RSVP_ERR;
    return head.cType == RSVP_CTYPE_IPV4 ? RSVP_DecodeExcludeRouteObj(body, head, &msg->path.xro, ctx, local)
                                         : RSVP_DecodeUnknownObj(body, head, &msg->unknownList, ctx, local);
}

uint32_t RSVP_ProcNoNeedContainClass(const uint8_t *, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *, RSVP_DECODE_CTX_S *,
                                     RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_RecordRcvPacket(RSVP_ERRPKT_OBJECT, local);
    RSVP_TRACE(RSVP_DBG_ERROR, "RSVP Core Invalid obj in path msg(ClassNum = %d) when deocde path msg.", head.classNum);
    return RSVP_OK;
}

uint32_t RSVP_ProcRecoveryLabelClass(const uint8_t *, RSVP_OBJ_HEAD_S, RSVP_COMM_MSG_S *, RSVP_DECODE_CTX_S *,
                                     RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_ERROR, "Receive Path Msg With RecoveryLabel Class ,and ignore the object !\r\n");
    return RSVP_OK;
}

// The descriptor made before the walk takes the first leaf.
uint32_t RSVP_ProcP2mpS2LSubLSpClass(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                     RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, msg, ctx, local}))
        return RSVP_ERR;
    RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> &leaves = msg->path.s2lList;
    RSVP_S2L_DESC_NODE_S *leaf = RSVP_ListFirst(leaves);
    if (RSVP_ListSize(leaves) != 1 || leaf->destination != 0) {
        leaf = RSVP_New<RSVP_S2L_DESC_NODE_S>(RSVP_MEM_SIGNAL, local);
        if (!leaf)
            return RSVP_MSG_REFUSED;
        RSVP_ListPushBack(leaves, leaf);
    }
    leaf->adminStatus = 0;
    return RSVP_P2MP_DecSubLspObj(body, head, &leaf->destination, ctx, local);
}

// The leaf to which an object behind its S2L_SUB_LSP belongs; null, and recorded, when there is none.
static RSVP_S2L_DESC_NODE_S *LastLeaf(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    RSVP_S2L_DESC_NODE_S *leaf = RSVP_ListLast(msg->path.s2lList);
    if (!leaf)
        RSVP_RecordRcvPacket(RSVP_ERRPKT_MANDATORY, local);
    return leaf;
}

uint32_t RSVP_ProcP2mpSeroClass(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, msg, ctx, local}))
        return RSVP_ERR;
    RSVP_S2L_DESC_NODE_S *leaf = LastLeaf(msg, local);
    if (!leaf)
        return RSVP_ERR;
    if (leaf->ero)
        return RSVP_ListSize(msg->path.s2lList) > 1 ? RSVP_OK : RSVP_MSG_REFUSED;
    return RSVP_P2MP_DecSeroObj(body, head, &leaf->ero, ctx, local);
}

uint32_t RSVP_ProcGmplsAdminStatusClass(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                        RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, msg, ctx, local}))
        return RSVP_ERR;
    if (msg->path.session.cType != RSVP_SESSION_P2MP)
        return RSVP_DecodeGmplsAdminStatusObj(body, head, &msg->path.adminStatus, ctx, 0, local);
    RSVP_S2L_DESC_NODE_S *leaf = LastLeaf(msg, local);
    if (!leaf)
        return RSVP_ERR;
    uint32_t result = RSVP_DecodeGmplsAdminStatusObj(body, head, &leaf->adminStatus, ctx, 1, local);
    RSVP_ClearObject(ctx->mask, RSVP_HAS_ADMIN_STATUS); // it belongs to the leaf, not to the message
    return result;
}

uint32_t RSVP_ProcBfdPathCheckClass(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                    RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, msg, ctx, local}))
        return RSVP_ERR;
    if (RSVP_DecodePathCheckObj(body, head, &msg->path.pathCheck, ctx, local) == RSVP_OK)
        return RSVP_OK;
    return RSVP_DecodeUnknownObj(body, head, &msg->unknownList, ctx, local);
}

uint32_t RSVP_ProcLspTypeClass(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, msg, ctx, local}))
        return RSVP_ERR;
    if (RSVP_DecLspTypeObj(body, head, &msg->path.lspType, ctx, local) != RSVP_OK)
        return RSVP_DecodeUnknownObj(body, head, &msg->unknownList, ctx, local);
    msg->path.isCompatLspType = 0;
    return RSVP_OK;
}

uint32_t RSVP_ProcOperClass255PrivateUse(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                         RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, msg, ctx, local}))
        return RSVP_ERR;
    uint32_t result = RSVP_OK;
    if (head.cType == RSVP_PRIVATE_TRAFFIC_OPER && msg->path.session.cType == RSVP_SESSION_P2MP) {
        RSVP_S2L_DESC_NODE_S *leaf = LastLeaf(msg, local);
        if (!leaf)
            return RSVP_ERR;
        result = RSVP_DecodeP2mpTrafficOperObj(body, head, leaf, ctx, local);
    } else if (head.cType == RSVP_PRIVATE_LSP_TYPE) {
        result = RSVP_DecLspTypeObjCompat(body, head, &msg->path.lspType, ctx, local);
        if (result == RSVP_OK)
            msg->path.isCompatLspType = 1;
    } else {
        result = RSVP_DecOrluAbilityObj(body, head, &msg->path.orluAbility, ctx, local);
    }
    return result == RSVP_OK ? RSVP_OK : RSVP_DecodeUnknownObj(body, head, &msg->unknownList, ctx, local);
}

// The classes that need no more than their decoder.
// clang-format off
#define HANDLER(name, decoder, place) \
    uint32_t name(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx, \
                  RSVP_LOCAL_DATA_S *local) \
    { \
        if (RSVP_AnyNull({body, msg, ctx, local})) \
            return RSVP_ERR; \
        return decoder(body, head, place, ctx, local); \
    }
//      class                            decoder                           place
HANDLER(RSVP_ProcHopClass,               RSVP_DecodeHopObj,                &msg->path.hop)
HANDLER(RSVP_ProcTimeValuesClass,        RSVP_DecodeTimeValuesObj,         &msg->path.refreshPeriod)
HANDLER(RSVP_ProcSenderTemplateClass,    RSVP_DecodeSenderTemplateObj,     &msg->path.senderTemplate)
HANDLER(RSVP_ProcSenderTSpecClass,       RSVP_DecodeSenderTSpecObj,        &msg->path.senderTspec)
HANDLER(RSVP_ProcRRClass,                RSVP_DecodeRecordRouteObj,        &msg->path.rro)
HANDLER(RSVP_ProcLRClass,                RSVP_DecodeLabelReqObj,           &msg->path.labelRequest)
HANDLER(RSVP_ProcSessionAttrClass,       RSVP_DecodeSessionAttrObj,        &msg->path.sessionAttr)
HANDLER(RSVP_ProcFastRerouteClass,       RSVP_DecodeFastRerouteObj,        &msg->path.fastReroute)
HANDLER(RSVP_ProcClassTypeClass,         RSVP_DecodeClassTypeObj,          &msg->path.classType)
HANDLER(RSVP_ProcExtendedClassTypeClass, RSVP_DecodeExtendedClassTypeObj,  &msg->path.classType)
HANDLER(RSVP_ProcADSpecClass,            RSVP_DecodeADSpecObj,             &msg->path.adspec)
HANDLER(RSVP_ProcDetourClass,            RSVP_DecodeDetourObj,             &msg->path.detour)
HANDLER(RSVP_ProcDiffServClass,          RSVP_DecodeDiffServObj,           &msg->path.diffServ)
HANDLER(RSVP_ProcGmplsUpstreamLabelClass, RSVP_DecodeGmplsUpStreamLabelObj, &msg->path.upstreamLabel)
HANDLER(RSVP_ProcGmplsProtectionClass,   RSVP_DecodeGmplsProtectionObj,    &msg->path.protection)
HANDLER(RSVP_ProcGmplsNotifyReqClass,    RSVP_DecodeGmplsNotifyRequestObj, &msg->path.notifyNode)
HANDLER(RSVP_ProcGmplsPolicyDataClass,   RSVP_DecodeGmplsPolicyObj,        &msg->path.policy)
static
HANDLER(ProcUnknownClass,                RSVP_DecodeUnknownObj,            &msg->unknownList)
#undef HANDLER

#define ROW(object, rule, handler) {RSVP_CLASS_##object, rule, 0, handler}
static constexpr RSVP_OBJ_ROW_S<RSVP_PATH_HANDLER> kPathRows[] = {
    ROW(NULL,              RSVP_EACH,       RSVP_ProcNullClass),
    ROW(INTEGRITY,         RSVP_EACH,       RSVP_ProcNullClass), // these three are the neighbour side's
    ROW(MESSAGE_ID_ACK,    RSVP_EACH,       RSVP_ProcNullClass),
    ROW(MESSAGE_ID,        RSVP_EACH,       RSVP_ProcNullClass),
    ROW(SESSION,           RSVP_EACH,       RSVP_ProcSessionClass),
    ROW(HOP,               RSVP_EACH,       RSVP_ProcHopClass),
    ROW(TIME_VALUES,       RSVP_EACH,       RSVP_ProcTimeValuesClass),
    ROW(SENDER_TEMPLATE,   RSVP_EACH,       RSVP_ProcSenderTemplateClass),
    ROW(SENDER_TSPEC,      RSVP_EACH,       RSVP_ProcSenderTSpecClass),
    ROW(ERO,               RSVP_FIRST_ONLY, RSVP_ProcERClass),
    ROW(RRO,               RSVP_FIRST_ONLY, RSVP_ProcRRClass),
    ROW(LABEL_REQUEST,     RSVP_EACH,       RSVP_ProcLRClass),
    ROW(SESSION_ATTRIBUTE, RSVP_EACH,       RSVP_ProcSessionAttrClass),
    ROW(FAST_REROUTE,      RSVP_EACH,       RSVP_ProcFastRerouteClass),
    ROW(CLASSTYPE,         RSVP_EACH,       RSVP_ProcClassTypeClass),
    ROW(EXT_CLASSTYPE,     RSVP_EACH,       RSVP_ProcExtendedClassTypeClass),
    ROW(ADSPEC,            RSVP_EACH,       RSVP_ProcADSpecClass),
    ROW(S2L_SUB_LSP,       RSVP_EACH,       RSVP_ProcP2mpS2LSubLSpClass),
    ROW(SERO,              RSVP_EACH,       RSVP_ProcP2mpSeroClass),
    ROW(UPSTREAM_LABEL,    RSVP_EACH,       RSVP_ProcGmplsUpstreamLabelClass),
    ROW(PROTECTION,        RSVP_EACH,       RSVP_ProcGmplsProtectionClass),
    ROW(NOTIFY_REQUEST,    RSVP_EACH,       RSVP_ProcGmplsNotifyReqClass),
    ROW(ADMIN_STATUS,      RSVP_EACH,       RSVP_ProcGmplsAdminStatusClass),
    ROW(POLICY_DATA,       RSVP_EACH,       RSVP_ProcGmplsPolicyDataClass),
    ROW(DETOUR,            RSVP_EACH,       RSVP_ProcDetourClass),
    ROW(DIFFSERV,          RSVP_EACH,       RSVP_ProcDiffServClass),
    ROW(RESV_CONFIRM,      RSVP_EACH,       RSVP_ProcNoNeedContainClass),
    ROW(STYLE,             RSVP_EACH,       RSVP_ProcNoNeedContainClass),
    ROW(FLOWSPEC,          RSVP_EACH,       RSVP_ProcNoNeedContainClass),
    ROW(FILTER_SPEC,       RSVP_EACH,       RSVP_ProcNoNeedContainClass),
    ROW(LABEL,             RSVP_EACH,       RSVP_ProcNoNeedContainClass),
    ROW(HELLO,             RSVP_EACH,       RSVP_ProcNoNeedContainClass),
    ROW(ERROR_SPEC,        RSVP_EACH,       RSVP_ProcNoNeedContainClass),
    ROW(MESSAGE_ID_LIST,   RSVP_EACH,       RSVP_ProcNoNeedContainClass),
    ROW(CHALLENGE,         RSVP_EACH,       RSVP_ProcNoNeedContainClass),
    ROW(RECOVERY_LABEL,    RSVP_EACH,       RSVP_ProcRecoveryLabelClass),
    ROW(XRO,               RSVP_FIRST_ONLY, RSVP_ProcXROClass),
    ROW(PATH_CHECK,        RSVP_EACH,       RSVP_ProcBfdPathCheckClass),
    ROW(LSP_TYPE,          RSVP_EACH,       RSVP_ProcLspTypeClass),
    ROW(PRIVATE,           RSVP_EACH,       RSVP_ProcOperClass255PrivateUse),
    ROW(NBR_INFO,          RSVP_EACH,       RSVP_DecNbrInfoTrkSrcObj),
};
#undef ROW
// clang-format on
constinit const RSVP_OBJ_TABLE_S<RSVP_PATH_HANDLER> g_RSVP_DecodePathMsgTable =
    RSVP_BuildObjTable(kPathRows, "path", ProcUnknownClass);
