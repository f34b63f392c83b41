// The core understands RSVP messages only. What the tunnel manager asks for is therefore filled into a message record
// that looks as if a neighbour had sent it: a Path at the ingress (RFC 3209 4.3, RFC 2210, RFC 4124, RFC 6003), a Resv
// at the egress. The TLVs are read by rsvp_bas_encdec_temrsvpi; rsvp_sch_temrsvpi_lsp queues the records.
#include "basic/tunnel/rsvp_bas_tem.h"

#include <bit>

#include "basic/distributed/rsvp_bas_dix_cause.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_tool.h"
#include "core/config/rsvp_cor_cfg.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_session.h"
#include "scheduler/rsvp_bas_dbg.h"

static constexpr RSVP_SOURCE_S kSource{1040, "rsvp_bas_tem"};

static constexpr uint8_t kVersion1 = 0x10;
static constexpr uint8_t kFullTtl = 255;
static constexpr uint16_t kDefaultMtu = 1500;

enum : uint8_t { // services and parameters of RFC 2210
    SERVICE_GENERAL = 1,
    SERVICE_GUARANTEED = 2,
    SERVICE_CONTROLLED_LOAD = 5,
    PARAM_HOP_COUNT = 4,
    PARAM_PATH_BANDWIDTH = 6,
    PARAM_PATH_LATENCY = 8,
    PARAM_PATH_MTU = 10,
    PARAM_TOKEN_BUCKET = 127,
    PARAM_GUARANTEED_RSPEC = 130,
};

// Keys

RSVP_SESSION_KEY_S RSVP_SessionOfTemKey(const RSVP_P2P_LSP_KEY_S &key)
{
    return {
        .cType = key.cType, .destination = key.destination, .tunnelId = key.tunnelId, .tunnelExtId = key.tunnelExtId};
}

RSVP_SENDER_TEMPLATE_KEY_S RSVP_SenderOfTemKey(const RSVP_P2P_LSP_KEY_S &key, const RSVP_S2L_SUB_LSP_KEY_S &leaf)
{
    uint8_t cType = key.cType == RSVP_SESSION_P2MP ? RSVP_SENDER_P2MP : RSVP_SENDER_P2P;
    return {.cType = cType,
            .sender = key.sender,
            .lspId = key.lspId,
            .subGroupId = leaf.subGroupId,
            .subGroupOrigId = leaf.subGroupOrigId};
}

RSVP_S2L_LEAF_KEY_S RSVP_LeafOfTemKey(const RSVP_P2P_LSP_KEY_S &key)
{
    RSVP_S2L_SUB_LSP_KEY_S leaf{.leafDest = key.leafDest};
    if (key.cType == RSVP_SESSION_P2MP)
        leaf = {.subGroupId = key.subGroupId, .subGroupOrigId = key.subGroupOrigId, .leafDest = key.leafDest};
    return {.cType = key.cType,
            .tunnelId = key.tunnelId,
            .lspId = key.lspId,
            .destination = key.destination,
            .sender = key.sender,
            .tunnelExtId = key.tunnelExtId,
            .subLsp = leaf};
}

void RSVP_FillComSessionForDec(const RSVP_P2P_LSP_KEY_S &key, RSVP_SESSION_KEY_S *session, RSVP_COMM_MSG_S *msg,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, msg, local}))
        return;
    *session = RSVP_SessionOfTemKey(key);
    RSVP_MarkPresent(msg, RSVP_HAS_SESSION);
    msg->dstAddr = key.destination;
    msg->srcAddr = key.sender;
    RSVP_DbgSetSession(session, local);
}

void RSVP_FillLSPKeyForDec(const RSVP_P2P_LSP_KEY_S &key, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return;
    RSVP_FillComSessionForDec(key, &msg->path.session, msg, local);
    msg->path.senderTemplate = RSVP_SenderOfTemKey(key);
    RSVP_MarkPresent(msg, RSVP_HAS_SENDER_TEMPLATE);
    RSVP_DbgSetLspId(key.lspId, local);
}

void RSVP_FillS2lLspKeyForTem(const RSVP_COMM_MSG_S *msg, const RSVP_S2L_DESC_NODE_S *s2l, RSVP_S2L_LEAF_KEY_S *key,
                              RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, key, local}))
        return;
    const RSVP_SESSION_KEY_S &session = msg->path.session;
    const RSVP_SENDER_TEMPLATE_KEY_S &sender = msg->path.senderTemplate;
    *key = {.cType = session.cType,
            .tunnelId = session.tunnelId,
            .lspId = sender.lspId,
            .destination = session.destination,
            .sender = sender.sender,
            .tunnelExtId = session.tunnelExtId,
            .subLsp = {.subGroupId = sender.subGroupId, .subGroupOrigId = sender.subGroupOrigId}};

    if (session.cType == RSVP_SESSION_P2P)
        key->subLsp.leafDest = session.destination;
    else if (const RSVP_S2L_DESC_NODE_S *leaf = s2l ? s2l : RSVP_ListFirst(msg->path.s2lList))
        key->subLsp.leafDest = leaf->destination;
    else
        RSVP_ASSERT("a P2MP Path without a leaf");
}

// What a Path and a Resv have in common

static void FillHeaders(RSVP_COMM_MSG_S *msg, uint8_t msgType, uint8_t ipTtl)
{
    msg->head.versionFlags = kVersion1;
    msg->head.msgType = msgType;
    msg->head.sendTtl = kFullTtl;
    msg->recordType = msgType;
    msg->ipTtl = ipTtl;
    msg->dstAddr = 0;
    msg->srcAddr = 0;
    msg->localAddr = 0;
    msg->inIfIndex = RSVP_NONE;
}

RSVP_HOP_S RSVP_NoHopForTem(uint8_t sessionFlags)
{
    uint8_t cType = (sessionFlags & RSVP_SESSION_GMPLS) != 0 ? RSVP_HOP_IF_ID : RSVP_CTYPE_IPV4;
    return {.cType = cType, .lih = RSVP_NONE};
}

static uint32_t JitteredRefreshPeriod(const RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kJitterMs = 10000;
    return local->intake.refreshInterval + RSVP_Random(kJitterMs);
}

// Path

void RSVP_FillTSpecForTemCreate(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return;
    float bandwidth = msg->path.classType.bandwidth[0];
    msg->path.senderTspec.cType = RSVP_TSPEC_INTSERV;
    msg->path.senderTspec.bucket = {
        .message = {.words = 7},
        .service = {.service = SERVICE_GENERAL, .words = 6},
        .param = {.param = PARAM_TOKEN_BUCKET, .words = 5},
        .rate = bandwidth,
        .size = 1000,
        .peakRate = bandwidth,
        .minPolicedUnit = 1,
        .maxPacketSize = INT32_MAX,
    };
    RSVP_MarkPresent(msg, RSVP_HAS_SENDER_TSPEC);
}

void RSVP_FillGmplsEthTspecForTemCreate(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint8_t kDataChannelSwitching = 125; // RFC 6002
    constexpr uint8_t kEvplSwitching = 30;         // RFC 6004
    constexpr uint16_t kPortGranularity = 1;
    constexpr uint16_t kFrameGranularity = 2;
    constexpr uint16_t kBandwidthProfileTlv = 2;

    if (RSVP_AnyNull({msg, local}))
        return;
    msg->path.senderTspec.cType = RSVP_TSPEC_ETHERNET;
    uint8_t switchingType = msg->path.labelRequest.switchingType;
    if (switchingType != kDataChannelSwitching && switchingType != kEvplSwitching) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Do not support this switching Type %d!\r\n", switchingType);
        return;
    }
    msg->path.senderTspec.ethernet = {
        .switchingGranularity = switchingType == kDataChannelSwitching ? kPortGranularity : kFrameGranularity,
        .mtu = kDefaultMtu,
        .tlvType = kBandwidthProfileTlv,
        .tlvLength = 24,
        .cir = msg->path.classType.bandwidth[0],
    };
    RSVP_MarkPresent(msg, RSVP_HAS_SENDER_TSPEC);
}

static void FillOrluAbility(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint8_t kAble = 0x01;
    constexpr uint8_t kDiagnosing = 0x02;
    if (RSVP_ORLU_CmdIsOpen(local) == 0 ||
        RSVP_IsSupportOrluDiag(&msg->path.session, nullptr, nullptr, nullptr, local) == 0)
        return;
    msg->path.orluAbility = msg->path.hasDiagnoseInfo == 1 ? kAble | kDiagnosing : kAble;
    RSVP_MarkPresent(msg, RSVP_HAS_DIAGNOSE);
}

void RSVP_FillPathComPartFromTem(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint16_t kL3pidIpv4 = 0x0800;
    if (RSVP_AnyNull({msg, local}))
        return;
    RSVP_PATH_PART_S &path = msg->path;
    FillHeaders(msg, RSVP_MSG_PATH, kFullTtl);
    path.refreshPeriod = JitteredRefreshPeriod(local);
    RSVP_MarkPresent(msg, RSVP_HAS_TIME_VALUES);

    if ((path.session.flags & RSVP_SESSION_GMPLS) != 0) {
        RSVP_FillGmplsEthTspecForTemCreate(msg, local);
        path.upstreamLabel = {RSVP_LABEL_GENERALIZED, RSVP_NONE}; // nobody is upstream; see localLabel
    } else {
        path.labelRequest = {.cType = RSVP_LABEL_REQUEST_PLAIN, .protocol = kL3pidIpv4};
        RSVP_MarkPresent(msg, RSVP_HAS_LABEL_REQUEST);
        RSVP_FillTSpecForTemCreate(msg, local);
    }
    path.hop = RSVP_NoHopForTem(path.session.flags);
    RSVP_MarkPresent(msg, RSVP_HAS_HOP);
    FillOrluAbility(msg, local);
}

void RSVP_FillControlledAdSpec(RSVP_ADSPEC_S *adspec, RSVP_LOCAL_DATA_S *local)
{
    constexpr float kPathBandwidth = 1250000; // 10 Mbit/s
    if (RSVP_AnyNull({adspec, local}))
        return;
    *adspec = {
        .words = 10,
        .general = {.service = SERVICE_GENERAL, .words = 8},
        .generalParams = {{{.param = PARAM_HOP_COUNT, .words = 1}, 1},
                          {{.param = PARAM_PATH_BANDWIDTH, .words = 1}, std::bit_cast<uint32_t>(kPathBandwidth)},
                          {{.param = PARAM_PATH_LATENCY, .words = 1}, 0},
                          {{.param = PARAM_PATH_MTU, .words = 1}, 0}},
        .hasControlledLoad = 1,
        .controlledLoad = {.service = SERVICE_CONTROLLED_LOAD},
    };
}

uint32_t RSVP_CountDsteNumber(uint8_t classTypeMask, RSVP_LOCAL_DATA_S *)
{
    return static_cast<uint32_t>(std::popcount(classTypeMask));
}

uint32_t RSVP_FillCTAndAdSpecForTemCreate(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_FillControlledAdSpec(&msg->path.adspec, local);
    RSVP_MarkPresent(msg, RSVP_HAS_ADSPEC);

    RSVP_READER_S in = tlv.value;
    uint8_t mask;
    RSVP_WireTemClassTypeMask(in, mask);
    if (!in.ok)
        return RSVP_TEM_REFUSE("Invalid DsteBandwidth length:%d.", tlv.length);
    if (mask == 0)
        return RSVP_OK;
    uint32_t count = RSVP_CountDsteNumber(mask, local);
    auto region = static_cast<uint32_t>(RSVP_Left(in));
    if (region % count != 0)
        return RSVP_TEM_REFUSE("The number of Dste [%u] is not divide into the length[%u].", count, region);
    uint32_t entrySize = region / count;
    if (entrySize < sizeof(uint32_t))
        return RSVP_TEM_REFUSE("Invalid DsteBandwidth length:%d.", entrySize);

    RSVP_CLASSTYPE_S &classType = msg->path.classType;
    classType = {.count = static_cast<uint8_t>(count)};
    for (uint8_t ct = 0; ct < RSVP_TEM_CLASS_TYPES; ct++) {
        uint32_t kbps = (mask >> ct & 1) != 0 ? RSVP_ReadTemWord(RSVP_Nested(in, entrySize)) : 0;
        classType.bandwidth[ct] = RSVP_BYTES_PER_KBIT * static_cast<float>(kbps);
        if (kbps != 0)
            classType.classType = ct;
    }
    RSVP_MarkPresent(msg, RSVP_HAS_CLASSTYPE);
    return RSVP_OK;
}

// Resv

static bool IsInSession(const RSVP_PSB_S *psb)
{
    return !RSVP_AnyNull({psb->lsp}) && !RSVP_AnyNull({psb->lsp->session});
}

uint32_t RSVP_GetStyleByPsb(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->sessionAttr}) || !IsInSession(psb))
        return RSVP_ERR;
    return (psb->sessionAttr->flags & RSVP_ATTR_SE_STYLE) != 0 ? RSVP_STYLE_SE : RSVP_STYLE_FF;
}

void RSVP_FillResvComPartFromTem(const RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint8_t kOneHop = 1;
    if (RSVP_AnyNull({psb, msg, local}) || !IsInSession(psb))
        return;
    RSVP_RESV_PART_S &resv = msg->resv;
    FillHeaders(msg, RSVP_MSG_RESV, kOneHop);
    msg->isFormed = 1;
    msg->outIfIndex = RSVP_NONE;
    resv.isLocallyFormed = 1;

    resv.session = psb->lsp->session->key;
    resv.hop = RSVP_NoHopForTem(psb->leafKey.flags);
    resv.refreshPeriod = JitteredRefreshPeriod(local);
    bool isShared =
        RSVP_HasObject(psb->pathObjects, RSVP_HAS_SESSION_ATTRIBUTE) && RSVP_GetStyleByPsb(psb, local) == RSVP_STYLE_SE;
    resv.style = {.style = isShared ? RSVP_STYLE_SE : RSVP_STYLE_FF};
    RSVP_MarkPresent(msg, RSVP_HAS_SESSION | RSVP_HAS_HOP | RSVP_HAS_TIME_VALUES | RSVP_HAS_STYLE);

    if (local->resv.egressResv == 1 && RSVP_IsEgress(psb)) {
        resv.confirmReceiver = RSVP_IsP2mp(psb) ? local->LsrId : resv.session.destination;
        RSVP_MarkPresent(msg, RSVP_HAS_RESV_CONFIRM);
    }
}

static void SetService(RSVP_TOKEN_BUCKET_S &bucket, uint8_t service, uint16_t serviceWords)
{
    bucket.message.words = static_cast<uint16_t>(serviceWords + 1);
    bucket.service.service = service;
    bucket.service.words = serviceWords;
}

// The egress reserves what the sender offers, in the service that the ADSPEC allows (RFC 2210 3.2).
static void FillFlowSpec(const RSVP_LSP_NODE_S *lsp, RSVP_FLOWSPEC_S &flowSpec)
{
    if (lsp->senderTspec.cType == RSVP_TSPEC_ETHERNET) {
        flowSpec.cType = RSVP_TSPEC_ETHERNET;
        flowSpec.ethernet = lsp->senderTspec.ethernet;
        return;
    }
    flowSpec.cType = RSVP_TSPEC_INTSERV;
    flowSpec.bucket = lsp->senderTspec.bucket;
    const RSVP_ADSPEC_S *adspec = RSVP_HasObject(lsp->pathObjects, RSVP_HAS_ADSPEC) ? lsp->adspec : nullptr;
    if (adspec) {
        uint32_t mtu = adspec->generalParams[RSVP_ADSPEC_MTU].value;
        flowSpec.bucket.maxPacketSize = mtu != 0 ? mtu : kDefaultMtu;
    }

    if (!adspec || adspec->hasControlledLoad != 0) {
        SetService(flowSpec.bucket, SERVICE_CONTROLLED_LOAD, 6);
    } else if (adspec->hasGuaranteed != 0) {
        SetService(flowSpec.bucket, SERVICE_GUARANTEED, 9);
        flowSpec.guaranteed = {.param = PARAM_GUARANTEED_RSPEC, .words = 2};
        flowSpec.guaranteedRate = flowSpec.bucket.rate;
        flowSpec.slack = 0;
    }
}

void RSVP_SetOutSubGroupForTem(const RSVP_PSB_S *psb, RSVP_SENDER_TEMPLATE_KEY_S *filterSpec)
{
    if (!psb || !psb->outSubGroup)
        return;
    filterSpec->subGroupId = psb->outSubGroup->key.subGroupId;
    filterSpec->subGroupOrigId = psb->outSubGroup->key.subGroupOrigId;
}

uint32_t RSVP_FillFilterDescFromTem(const RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kOwnSender = 0; // neither direction
    if (RSVP_AnyNull({psb, msg, local}) || !IsInSession(psb))
        return RSVP_ERR;
    RSVP_FLOW_DESC_NODE_S *flow = RSVP_FirstOrNewNode(msg->resv.flowList, local);
    if (!flow)
        return RSVP_ERR;
    FillFlowSpec(psb->lsp, flow->flowSpec);
    RSVP_MarkPresent(msg, RSVP_HAS_FLOWSPEC);

    RSVP_FILTER_SPEC_NODE_S *filter = RSVP_FirstOrNewNode(flow->filterList, local);
    if (!filter || (RSVP_IsP2mp(psb) && RSVP_AnyNull({psb->inSubGroup})))
        return RSVP_ERR;
    RSVP_GetSenderTemplateByPsb(psb, &filter->filterSpec, kOwnSender, local);
    RSVP_DbgSetLspId(filter->filterSpec.lspId, local);
    if (RSVP_IsP2mp(psb))
        RSVP_SetOutSubGroupForTem(psb, &filter->filterSpec);
    filter->label.label = RSVP_NONE;

    RSVP_S2L_FLOW_NODE_S *s2l = RSVP_FirstOrNewNode(filter->s2lList, local);
    if (!s2l || (!RSVP_IsP2mp(psb) && psb->leafKey.cType != RSVP_SESSION_P2P))
        return RSVP_ERR;
    s2l->destination = RSVP_IsP2mp(psb) ? psb->leafKey.subLsp.leafDest : psb->leafKey.destination;
    RSVP_MarkPresent(msg, RSVP_HAS_FILTER_SPEC);
    return RSVP_OK;
}
