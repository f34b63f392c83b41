// What this router records of itself in a RECORD_ROUTE (RFC 3209 4.4, RFC 4561): in a Path its outgoing address, LSR-ID
// and incoming address; in a Resv what the configured policy lists. The protection flags (RFC 4090 4.4) ride on the
// outgoing address where that is recorded.
#include "core/resv/rsvp_cor_resv_rro.h"

#include <algorithm>
#include <span>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_data_route.h"
#include "core/detour/rsvp_cor_detour_path.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_psb_nbr.h"

static constexpr RSVP_SOURCE_S kSource{1090, "rsvp_cor_resv_rro"};

static constexpr uint8_t kGlobalLabel = 0x01; // flag of a label subobject
static constexpr uint32_t kHostPrefix = 32;

bool RSVP_ChkRecLabelInRro(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return false;
    return RSVP_HasObject(psb->pathObjects, RSVP_HAS_SESSION_ATTRIBUTE) && psb->sessionAttr &&
           (psb->sessionAttr->flags & RSVP_ATTR_LABEL_RECORDING) != 0 && RSVP_IsFullyConnected(psb);
}

static RSVP_RRO_ENTRY_S LabelEntry(uint8_t cType, uint32_t label)
{
    RSVP_RRO_ENTRY_S entry{.type = RSVP_SUBOBJ_LABEL, .flags = kGlobalLabel, .labelCType = cType};
    entry.label = label;
    return entry;
}

void RSVP_FillRroInfoNode(const RSVP_PSB_S *psb, RSVP_RRO_ENTRY_S *entry, uint32_t label, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({psb, entry, local}))
        *entry = LabelEntry(RSVP_LabelCType(psb), label);
}

// False, and nothing appended, for an address that cannot name a router.
static bool AppendAddress(RSVP_RRO_ENTRY_S *entries, uint32_t *count, uint32_t address, uint8_t flags)
{
    if (!RSVP_IsUnicast(address))
        return false;
    RSVP_RRO_ENTRY_S &entry = entries[(*count)++];
    entry = {.type = RSVP_SUBOBJ_IPV4, .flags = flags};
    entry.address = address;
    entry.prefixLength = kHostPrefix;
    return true;
}

// A GMPLS LSP records its data links, not the control channel that it is signalled on.
static uint32_t TeLinkAddr(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    if (!ifEntry)
        RSVP_ASSERT("no interface %u", ifIndex);
    return ifEntry ? ifEntry->MainIpAddr : 0;
}

static uint32_t IncomingAddr(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsMpInUse(psb))
        return psb->frrInfo->mpLocalAddr;
    return RSVP_IsGmpls(psb) ? TeLinkAddr(psb->InIfIndex, local) : psb->InIfAddr;
}

static uint32_t OutgoingAddr(const RSVP_PSB_S *psb, bool isRepaired, RSVP_LOCAL_DATA_S *local)
{
    if (isRepaired)
        return psb->frrInfo->plrOutIfAddr;
    return RSVP_IsGmpls(psb) ? TeLinkAddr(psb->OutIfIndex, local) : psb->OutIfAddr;
}

// In a Path

uint32_t RSVP_AddOutIfRroMsgs(RSVP_PSB_S *psb, RSVP_OBJECT_SET_S *objects, RSVP_RRO_ENTRY_S *entries, uint32_t *count,
                              bool isDetour, RSVP_PSB_NBR_NODE_S *detourNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, objects, entries, count, local}))
        return RSVP_ERR;
    if (RSVP_IsEgress(psb)) {
        RSVP_TRACE(RSVP_DBG_RESV, "Egress no need to add out-going interface.\r\n");
        return RSVP_OK;
    }

    uint32_t address = 0;
    uint8_t flags = psb->RROFlag;
    if (!detourNode) {
        bool isRecovering = psb->mainXc && psb->mainXc->recoverTimer != 0;
        address = OutgoingAddr(psb, RSVP_IsPlrInUse(psb) && !isRecovering, local);
    } else if (!isDetour && (detourNode->FrrRole & RSVP_ROLE_MAIN_XC) != 0) {
        address = detourNode->nbrKey.localAddr;
    } else {
        address = detourNode->downDetour ? detourNode->downDetour->OutIfAddr : 0;
        flags = 0;
    }
    if (!AppendAddress(entries, count, address, flags))
        return RSVP_ERR;
    RSVP_SetObject(*objects, RSVP_HAS_RRO);
    return RSVP_OK;
}

// RSVP_NONE when no label follows the LSR-ID.
static uint32_t LabelAfterLsrId(const RSVP_PSB_S *psb, bool isLabelRecorded, const RSVP_PSB_NBR_NODE_S *detourNode,
                                bool isMainPath)
{
    if (isMainPath)
        return isLabelRecorded ? psb->LabelToUpStream : RSVP_NONE;
    if (detourNode)
        return isLabelRecorded && detourNode->upDetour ? detourNode->upDetour->LabelToUpStream : RSVP_NONE;
    return RSVP_IsIngress(psb) ? RSVP_NONE : psb->LabelToUpStream;
}

uint32_t RSVP_AddLsrIdRroMsg(const RSVP_PSB_S *psb, RSVP_RRO_ENTRY_S *entries, RSVP_OBJECT_SET_S *objects,
                             bool isLabelRecorded, uint32_t *count, const RSVP_PSB_NBR_NODE_S *detourNode,
                             bool isMainPath, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, entries, objects, count, local}) ||
        !AppendAddress(entries, count, local->LsrId, RSVP_RRO_NODE_ID))
        return RSVP_ERR;
    RSVP_SetObject(*objects, RSVP_HAS_RRO);
    if (uint32_t label = LabelAfterLsrId(psb, isLabelRecorded, detourNode, isMainPath); label != RSVP_NONE)
        RSVP_FillRroInfoNode(psb, &entries[(*count)++], label, local);
    return RSVP_OK;
}

uint32_t RSVP_AddInIfRroMsg(const RSVP_PSB_S *psb, RSVP_RRO_ENTRY_S *entries, RSVP_OBJECT_SET_S *objects,
                            bool isLabelRecorded, uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, entries, objects, count, local}) ||
        !AppendAddress(entries, count, IncomingAddr(psb, local), RSVP_RRO_INCOMING))
        return RSVP_ERR;
    RSVP_SetObject(*objects, RSVP_HAS_RRO);
    if (isLabelRecorded)
        RSVP_FillRroInfoNode(psb, &entries[(*count)++], psb->LabelToUpStream, local);
    return RSVP_OK;
}

uint32_t RSVP_AddDetourInIfRroMsg(const RSVP_PSB_NBR_NODE_S *upNode, RSVP_RRO_ENTRY_S *entries, bool isLabelRecorded,
                                  uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({upNode, entries, count, local}) ||
        !AppendAddress(entries, count, upNode->nbrKey.localAddr, RSVP_RRO_INCOMING))
        return RSVP_ERR;
    if (isLabelRecorded && upNode->upDetour)
        entries[(*count)++] = LabelEntry(RSVP_LABEL_MPLS, upNode->upDetour->LabelToUpStream);
    return RSVP_OK;
}

// In a Resv

static bool IsOutIfPolicy(uint32_t policy)
{
    return policy == RSVP_RRO_POLICY_OUT_IF || policy == RSVP_RRO_POLICY_OUT_IF_LABEL;
}

static bool IsLabelPolicy(uint32_t policy)
{
    return policy == RSVP_RRO_POLICY_IN_IF_LABEL || policy == RSVP_RRO_POLICY_OUT_IF_LABEL ||
           policy == RSVP_RRO_POLICY_LSR_ID_LABEL;
}

// The protection flags for the LSR-ID and the incoming address: only where no outgoing address carries them.
static uint8_t SpareProtectionFlags(const RSVP_PSB_S *psb, const RSVP_LOCAL_DATA_S *local)
{
    const auto &policy = local->resv.rroPolicy.transit;
    bool isSpare = psb->LsrRole == RSVP_LSR_TRANSIT && std::none_of(policy, std::end(policy), IsOutIfPolicy);
    return isSpare ? psb->RROFlag : uint8_t{0};
}

static uint8_t OutgoingFlags(const RSVP_PSB_S *psb)
{
    return psb->SoftPreempted == 1 ? psb->RROFlag | RSVP_RRO_PREEMPTION_PENDING : psb->RROFlag;
}

void RSVP_FillResvRroByRroPolicy(uint32_t policy, RSVP_RRO_ENTRY_S *entries, uint32_t *count, const RSVP_PSB_S *psb,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({entries, count, psb, local}))
        return;
    uint32_t address = 0;
    uint8_t flags = 0;
    switch (policy) {
    case RSVP_RRO_POLICY_IN_IF:
    case RSVP_RRO_POLICY_IN_IF_LABEL:
        address = IncomingAddr(psb, local);
        flags = SpareProtectionFlags(psb, local) | RSVP_RRO_INCOMING;
        break;
    case RSVP_RRO_POLICY_OUT_IF:
    case RSVP_RRO_POLICY_OUT_IF_LABEL:
        address = OutgoingAddr(psb, RSVP_IsPlrInUse(psb), local);
        flags = OutgoingFlags(psb);
        break;
    case RSVP_RRO_POLICY_LSR_ID:
    case RSVP_RRO_POLICY_LSR_ID_LABEL:
        address = local->LsrId;
        flags = SpareProtectionFlags(psb, local) | RSVP_RRO_NODE_ID;
        break;
    default:
        return;
    }

    if (!AppendAddress(entries, count, address, flags))
        RSVP_TRACE(RSVP_DBG_RESV, "Is invalid ipv4 address 0x%x", address);
    else if (IsLabelPolicy(policy) && RSVP_ChkRecLabelInRro(psb, local))
        RSVP_FillRroInfoNode(psb, &entries[(*count)++], psb->LabelToUpStream, local);
}

void RSVP_FillDetourResvRroByRroPolicy(uint32_t policy, bool isLabelRecorded, RSVP_RRO_ENTRY_S *entries,
                                       uint32_t *count, const RSVP_PSB_NBR_NODE_S *upNode,
                                       const RSVP_PSB_NBR_NODE_S *downNode, const RSVP_PSB_S *psb,
                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({entries, count, psb, local}) || policy == RSVP_RRO_POLICY_NONE ||
        policy > RSVP_RRO_POLICY_LSR_ID_LABEL)
        return;
    uint32_t address = local->LsrId;
    uint8_t flags = RSVP_RRO_NODE_ID;
    if (IsOutIfPolicy(policy)) { // a merged detour goes on as the LSP does
        address = downNode ? downNode->nbrKey.localAddr : OutgoingAddr(psb, RSVP_IsPlrInUse(psb), local);
        flags = downNode ? uint8_t{0} : OutgoingFlags(psb);
    } else if (policy == RSVP_RRO_POLICY_IN_IF || policy == RSVP_RRO_POLICY_IN_IF_LABEL) {
        address = upNode ? upNode->nbrKey.localAddr : IncomingAddr(psb, local);
        flags = RSVP_RRO_INCOMING;
    }

    uint32_t label = RSVP_IsIngress(psb) ? RSVP_NONE : psb->LabelToUpStream;
    if (upNode && upNode->upDetour)
        label = upNode->upDetour->LabelToUpStream;
    if (!AppendAddress(entries, count, address, flags))
        RSVP_TRACE(RSVP_DBG_RESV, "Is invalid ipv4 address 0x%x", address);
    else if (IsLabelPolicy(policy) && isLabelRecorded && label != RSVP_NONE)
        entries[(*count)++] = LabelEntry(RSVP_LABEL_MPLS, label);
}

// The ingress records nothing, unless another router's detour passes through it.
static std::span<const uint32_t> PolicyOf(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *detourNode,
                                          const RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsEgress(psb))
        return local->resv.rroPolicy.egress;
    if (!RSVP_IsIngress(psb) || (detourNode && (detourNode->FrrRole & RSVP_ROLE_DETOUR_XC) != 0))
        return local->resv.rroPolicy.transit;
    return {};
}

void RSVP_ConstructResvRroByRroPolicy(RSVP_PSB_S *psb, RSVP_RRO_ENTRY_S *entries, uint32_t *count,
                                      RSVP_PSB_NBR_NODE_S *detourNode, bool isDetour, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, entries, count, local}))
        return;
    *count = 0;
    std::span<const uint32_t> policies = PolicyOf(psb, detourNode, local);
    RSVP_TRACE(RSVP_DBG_RESV, "Get Policy(uiRroPolicyNum %u)", static_cast<uint32_t>(policies.size()));
    if (!isDetour) {
        for (uint32_t policy : policies)
            RSVP_FillResvRroByRroPolicy(policy, entries, count, psb, local);
        return;
    }

    const RSVP_PSB_NBR_NODE_S *upNode = detourNode && detourNode->upDetour ? detourNode : nullptr;
    const RSVP_PSB_NBR_NODE_S *downNode = upNode ? nullptr : detourNode;
    bool isLabelRecorded = false;
    RSVP_DetourChkRecLabelInRro(upNode, psb, &isLabelRecorded, local);
    for (uint32_t policy : policies)
        RSVP_FillDetourResvRroByRroPolicy(policy, isLabelRecorded, entries, count, upNode, downNode, psb, local);
}

uint32_t RSVP_AssembleResvRro(RSVP_RRO_INFO_S **out, const RSVP_RRO_ENTRY_S *own, uint32_t ownCount,
                              const RSVP_RRO_INFO_S *downstream, RSVP_LOCAL_DATA_S *local)
{
    uint32_t downCount = downstream ? downstream->count : 0;
    if (RSVP_AnyNull({out, own, local}) || ownCount + downCount == 0)
        return RSVP_ERR;
    auto *rro = RSVP_NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_SIGNAL, ownCount + downCount, local);
    if (rro && downCount != 0 &&
        RSVP_CopyRroNodes(rro->entries + ownCount, downstream->entries, downCount, local) != RSVP_OK)
        RSVP_FreeRroInfo(&rro);
    if (!rro) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to malloc Mem for add rro in resv msg.");
        return RSVP_NO_MEMORY;
    }
    std::copy_n(own, ownCount, rro->entries);
    *out = rro;
    return RSVP_OK;
}

uint32_t RSVP_AddRroInResvMsgByRroPolicy(RSVP_PSB_S *psb, const RSVP_RRO_INFO_S *downstream, RSVP_RRO_INFO_S **out,
                                         RSVP_OBJECT_SET_S *objects, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, out, objects, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_RESV, "Rro Policy Add Rro In Resv Msg.");
    *out = nullptr;
    bool isLabelRecorded = RSVP_ChkRecLabelInRro(psb, local);
    if (!RSVP_HasObject(psb->pathObjects, RSVP_HAS_RRO) && !isLabelRecorded) {
        RSVP_TRACE(RSVP_DBG_RESV, "No need to add RRO in Resv msg!");
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_RESV, "Get info about psb(Lsr Role %u bRecordLabel %u)", psb->LsrRole, isLabelRecorded);
    if (!downstream && !psb->pathRro && !isLabelRecorded)
        return RSVP_OK;

    RSVP_RRO_ENTRY_S own[RSVP_OWN_RRO_MAX];
    uint32_t ownCount = 0;
    uint32_t downCount = downstream ? downstream->count : 0;
    RSVP_ConstructResvRroByRroPolicy(psb, own, &ownCount, nullptr, false, local);
    RSVP_TRACE(RSVP_DBG_RESV, "Rro num info(uiRsbRroNodeNum %u, uiFillRroNodeNum %u)", downCount, ownCount);
    if (ownCount + downCount == 0)
        return RSVP_OK;
    RSVP_SetObject(*objects, RSVP_HAS_RRO);
    return RSVP_AssembleResvRro(out, own, ownCount, downstream, local);
}
