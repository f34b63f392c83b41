/*
 * Brings a stored PSB into line with a newly received Path, one object at a time: the received
 * object is compared with the kept one, and the PSB is touched where they differ. Differences that
 * count as a change of the Path are added to the caller's 'changes'; bits are only ever set here,
 * so one variable can collect the result of several calls. Functions that can refuse return an
 * error, and the caller has to stop on it. An ingress is treated apart in several places, because
 * there the PSB's own objects take precedence over the message. LSP type and bandwidth extension
 * may also be reported to the label manager.
 */
#include "core/path/rsvp_cor_path_update_obj.h"

#include <algorithm>
#include <cstring>

#include "basic/label/rsvp_bas_mmgr_lsc.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_data_route.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/path/rsvp_cor_path_ero.h"
#include "core/path/rsvp_cor_path_obj.h"
#include "core/path/rsvp_cor_path_psb.h"
#include "core/path/rsvp_cor_path_update.h"
#include "core/path/rsvp_cor_perr.h"
#include "core/smooth/rsvp_cor_ha_smooth_cleanup.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_route.h"

static constexpr RSVP_SOURCE_S kSource{1243, "rsvp_cor_path_update_obj"};

void RSVP_UpdateCommonObjInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, uint32_t *changes, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, changes, local}))
        return;
    // A new refresh period does not set 'changes'. It is stored first, because the cleanup timer
    // and the backup are then handed this PSB and should find the new value in it.
    if (psb->pathRefreshMs != msg->path.refreshPeriod) {
        psb->pathRefreshMs = msg->path.refreshPeriod;
        RSVP_SetObject(psb->pathObjects, RSVP_HAS_TIME_VALUES);
        RSVP_RefreshUpNbrDiCheanUpTimer(psb, msg, local);
        RSVP_HA_RealBkpUpdateLsp(psb, local);
    }
    if (RSVP_UpdateTtls(&psb->pathSendTtl, &psb->pathIpTtl, msg))
        *changes |= RSVP_CHANGED_PATH;
}

// SESSION_ATTRIBUTE

uint32_t RSVP_CheckIfSessAtrCanUpdate(const RSVP_COMM_MSG_S *msg, const RSVP_PSB_S *psb,
                                      const RSVP_S2L_DESC_NODE_S *s2l, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, local}) || RSVP_AnyNull({psb->sessionAttr}))
        return RSVP_ERR;
    const RSVP_SESSION_ATTR_S &received = msg->path.sessionAttr.head;
    // Only the two priorities decide. Name, flags and cType may differ and are taken over later by
    // RSVP_UpdateSessionAttrInPsb.
    if (received.setupPriority == psb->sessionAttr->setupPriority &&
        received.holdingPriority == psb->sessionAttr->holdingPriority)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "Update Session attribue failed in Psb(" RSVP_LEAF_ID_FMT ").",
               RSVP_LEAF_ID_ARGS(psb->leafKey));
    // The PathErr goes out here, so callers just pass the error on and must not answer a second
    // time.
    RSVP_RefuseS2L(msg, s2l, RSVP_ERR_POLICY, RSVP_ERRVAL_NONE, 0, local);
    return RSVP_ERR;
}

// For a name of another length: the name lies in the same block as the attribute, so the block has
// to be allocated anew. The old one is freed only after its fixed part has been copied, and when
// the allocation fails it stays in place with the old name. Expects psb->sessionAttr to be set,
// which RSVP_UpdateSessNameInPsb checks.
uint32_t RSVP_UpdateSessNameInPsbExt(uint8_t length, const char *name, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_SESSION_ATTR_S *attr = RSVP_CreateSessionAttr(length, local);
    if (!attr)
        return RSVP_FAIL("Malloc memory for LspNode failed!");
    *attr = *psb->sessionAttr;
    attr->nameLength = length;
    std::memcpy(RSVP_SessionName(attr), name, length);
    RSVP_Free(&psb->sessionAttr, local);
    psb->sessionAttr = attr;
    return RSVP_OK;
}

// A name of equal length is overwritten in place; any other goes through a new block. With 8 bytes
// stored, a received name of 8 bytes keeps the block, while one of 5 or 12 bytes replaces it.
// Pointers to psb->sessionAttr taken before the call may therefore dangle afterwards.
void RSVP_UpdateSessNameInPsb(uint8_t length, const char *name, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({name, psb, local}) || RSVP_AnyNull({psb->sessionAttr}))
        return;
    if (length == psb->sessionAttr->nameLength)
        std::memcpy(RSVP_SessionName(psb->sessionAttr), name, length);
    else
        RSVP_UpdateSessNameInPsbExt(length, name, psb, local);
}

uint32_t RSVP_UpdateSessionAttrInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                                     RSVP_LOCAL_DATA_S *local)
{
    bool isPresent = RSVP_IsPresent(msg, RSVP_HAS_SESSION_ATTRIBUTE);
    // When the object appears or disappears, or the PSB has no attribute yet, the attribute is
    // replaced as a whole. The priority check is not reached on this way, as it only makes sense
    // between two Paths that both carry the object.
    if (isPresent != RSVP_HasObject(psb->pathObjects, RSVP_HAS_SESSION_ATTRIBUTE) || !psb->sessionAttr) {
        if (RSVP_ReplaceSessionAttr(&psb->sessionAttr, msg, local) != RSVP_OK)
            return RSVP_ERR;
        RSVP_MarkObject(psb->pathObjects, RSVP_HAS_SESSION_ATTRIBUTE, isPresent);
        return RSVP_OK;
    }
    // Absent before and now: the attribute that the PSB holds is left alone.
    if (!isPresent)
        return RSVP_OK;
    if (RSVP_CheckIfSessAtrCanUpdate(msg, psb, s2l, local) != RSVP_OK)
        return RSVP_ERR;

    const RSVP_SESSION_ATTR_S *received = &msg->path.sessionAttr.head;
    RSVP_UpdateSessNameInPsb(received->nameLength, RSVP_SessionName(received), psb, local);
    // Read only after the name update, which may have freed the former block.
    RSVP_SESSION_ATTR_S *attr = psb->sessionAttr;
    if (!RSVP_IsIngress(psb)) // the ingress may have lowered it for a router that knows no affinities
        attr->cType = received->cType;
    // A PLR clears these in the Path over its bypass (RFC 4090 6.4.3); downstream still needs them.
    constexpr uint8_t kProtection =
        RSVP_ATTR_LOCAL_PROTECTION | RSVP_ATTR_BANDWIDTH_PROTECTION | RSVP_ATTR_NODE_PROTECTION;
    // Protection bits that were stored survive while the LSP is repaired; all other bits follow
    // the message. If local and node protection are stored and the Path over the bypass carries
    // neither, both stay set, but a label recording bit missing there is dropped. Outside a repair
    // 'kept' is 0 and the received flags replace the stored ones entirely.
    uint8_t kept = RSVP_IsBypassMpInUse(psb) ? attr->flags & kProtection : 0;
    attr->flags = received->flags | kept;
    return RSVP_OK;
}

// Routes

uint32_t RSVP_UpdateRroInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, uint32_t *changes, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, changes, local}))
        return RSVP_ERR;
    if (!RSVP_IsPresent(msg, RSVP_HAS_RRO)) {
        // Only the loss of a recorded RRO is a change; a Path that never had one passes here on
        // every update without setting the bit.
        if (RSVP_HasObject(psb->pathObjects, RSVP_HAS_RRO))
            *changes |= RSVP_CHANGED_PATH;
        RSVP_FreeRroInfo(&psb->pathRro);
        RSVP_ClearObject(psb->pathObjects, RSVP_HAS_RRO);
        return RSVP_OK;
    }
    // The ingress keeps the RRO in its PSB whatever the message carries.
    if (!RSVP_IsIngress(psb) && !RSVP_IsSameRro(psb->pathRro, msg->path.rro)) {
        if (RSVP_ReplaceRro(&psb->pathRro, msg->path.rro, local) != RSVP_OK)
            return RSVP_ERR;
        // Marked by what is now stored, so that the bit and the pointer agree even if the
        // replacement left no RRO.
        RSVP_MarkObject(psb->pathObjects, RSVP_HAS_RRO, psb->pathRro != nullptr);
        *changes |= RSVP_CHANGED_PATH;
    }
    // Runs for an unchanged RRO too. Its result is not used: it cannot cause the Path to be
    // refused.
    if (RSVP_IsFacilityProtected(psb))
        RSVP_ChkRroForMpAvail(psb, psb->pathRro, local);
    return RSVP_OK;
}

// Same interface and next hop: what lies beyond is taken over.
static uint32_t ReplaceEroTail(const RSVP_ERO_INFO_S *received, uint32_t remoteCount, RSVP_PSB_S *psb,
                               uint32_t *changes, RSVP_LOCAL_DATA_S *local)
{
    // The copy is made before the PSB is touched, so a failed allocation leaves the old ERO in
    // use. Once set, the copy belongs to the PSB.
    if (RSVP_CheckEroChange(received, psb->ero, remoteCount, local)) {
        RSVP_ERO_INFO_S *ero = RSVP_CopyEro(received, remoteCount, local);
        if (!ero)
            return RSVP_ERR;
        RSVP_SetPsbEro(psb, ero, local);
        *changes |= RSVP_CHANGED_PATH;
    }
    // Dropped even if the tail is unchanged: IsSameOpenEro prefers recvEro to psb->ero, and would
    // otherwise compare a later open ERO with an outdated list.
    RSVP_Free(&psb->recvEro, local);
    return RSVP_OK;
}

// For an ERO that leaves the next hop open: whether it still asks for the hops that the PSB was routed by.
static bool IsSameOpenEro(const RSVP_ERO_INFO_S *received, uint32_t remoteCount, const RSVP_PSB_S *psb,
                          RSVP_LOCAL_DATA_S *local)
{
    const RSVP_ERO_INFO_S *known = psb->recvEro ? psb->recvEro : psb->ero;
    // The stored list may be one entry longer, with the next hop in front. Stored N, A, B with N
    // equal to NextHopAddr and received A, B: count 3 is remoteCount 2 plus 1, so only the last
    // two hops are compared and the EROs match. In other cases the lists are compared directly.
    if (known->count == remoteCount + 1 && known->entries[0].address == psb->NextHopAddr) // put there by this router
        return RSVP_EndWithSameHops(received, known, remoteCount);
    return !RSVP_CheckEroChange(received, known, remoteCount, local);
}

// Records why it fails, and sends nothing.
static uint32_t UpdateEro(RSVP_ERO_INFO_S *received, RSVP_PSB_S *psb, uint32_t *changes, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_S2L_LEAF_KEY_S &key = psb->leafKey;
    if (!psb->ero)
        return RSVP_RecordPathFault(RSVP_LASTERR_WRONG_ERO, psb->InIfIndex, key, local, "Psb ero info is null.");
    RSVP_ROUTE_EXIT_S exit;
    uint32_t remoteCount = RSVP_GetOutifAndNexthopFromEro(received, psb->InIfIndex, &exit, local);
    // The code is returned as it is, since RSVP_UpdateEroInPsb picks the PathErr by it.
    if (exit.errorCode != 0) {
        RSVP_RecordPathFault(RSVP_LASTERR_WRONG_ERO, psb->InIfIndex, key, local, "Unrecognized subtype.");
        return exit.errorCode;
    }
    // The ERO names no exit, so there is nothing to hold against the PSB, and its ERO stays.
    if (!exit.outIf)
        return RSVP_OK;

    bool isSameIf = exit.outIf->IfIndex == psb->OutIfIndex;
    // A next hop of 0 means that the ERO leaves it open, and must not match a PSB whose own next
    // hop is 0. GMPLS LSPs keep theirs in a separate field.
    if (exit.nextHop != 0 && exit.nextHop == (RSVP_IsGmpls(psb) ? psb->gmplsNextHop : psb->NextHopAddr)) {
        if (!isSameIf)
            return RSVP_RecordPathFault(RSVP_LASTERR_WRONG_ERO, exit.outIf->IfIndex, key, local,
                                        "Same nexthop but diff outifindex(psb outifindex:0x%x).", psb->OutIfIndex);
        // Renewed even when the ERO itself is the same, as the owner of the interface may have
        // changed.
        psb->downNmPid = exit.outIf->ownerPid;
        return ReplaceEroTail(received, remoteCount, psb, changes, local);
    }
    // With the next hop open or different, the PSB keeps its route, provided the exit interface is
    // the same and either no hops remain or they are those already known. Nothing is copied then
    // and 'changes' stays as it was. Everything else counts as rerouting and is refused.
    if (isSameIf && (remoteCount == 0 || IsSameOpenEro(received, remoteCount, psb, local)))
        return RSVP_OK;
    return RSVP_RecordPathFault(RSVP_LASTERR_WRONG_ERO, psb->InIfIndex, key, local, "Ero info changed.");
}

uint32_t RSVP_UpdateEroInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                             uint32_t *changes, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, s2l, changes, local}))
        return RSVP_ERR;
    // During a repair the received ERO is ignored, not refused: RSVP_OK lets the rest of the
    // update go on with the stored route.
    if (psb->FastRerouteInUseFlag & (RSVP_FRR_PLR_IN_USE | RSVP_FRR_MP_IN_USE)) {
        RSVP_TRACE(RSVP_DBG_PATH, "RSVP prohibit updating ero when PLR/MP in use");
        return RSVP_OK;
    }
    // No ERO to compare, or a node where it is not applied: the egress, which has no next hop, and
    // the ingress of a GMPLS LSP.
    if (!s2l->ero || RSVP_IsEgress(psb) || (RSVP_IsGmpls(psb) && RSVP_IsIngress(psb)))
        return RSVP_OK;
    uint32_t ret = UpdateEro(s2l->ero, psb, changes, local);
    if (ret == RSVP_OK)
        return RSVP_OK;
    // UpdateEro only records the fault; the answer is chosen here. An unusable subobject becomes a
    // routing error, any other failure a policy error.
    if (ret == RSVP_ERO_BAD_SUBOBJECT)
        RSVP_RefuseS2L(msg, s2l, RSVP_ERR_ROUTING, RSVP_ROUTING_BAD_ERO, 0, local);
    else
        RSVP_RefuseS2L(msg, s2l, RSVP_ERR_POLICY, RSVP_ERRVAL_NONE, 0, local);
    return RSVP_ERR;
}

// Compares field by field, so bytes outside these fields, such as padding, cannot make two equal
// entries differ.
static bool IsSameXroEntry(const RSVP_XRO_ENTRY_S &a, const RSVP_XRO_ENTRY_S &b)
{
    return a.type == b.type && a.loose == b.loose && a.attribute == b.attribute && a.isSent == b.isSent &&
           a.address == b.address && a.prefixLength == b.prefixLength;
}

uint32_t RSVP_UpdateXroInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, uint32_t *changes, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, changes, local}))
        return RSVP_ERR;
    const RSVP_XRO_INFO_S *received = RSVP_IsPresent(msg, RSVP_HAS_XRO) ? msg->path.xro : nullptr;
    const RSVP_XRO_INFO_S *kept = psb->xro;
    // An ingress keeps its XRO when the message has none. Elsewhere a missing XRO clears the
    // stored one, so this returns only if there is none to clear.
    if (!received && (RSVP_IsIngress(psb) || !kept)) {
        RSVP_TRACE(RSVP_DBG_PATH, "No XRO in Path and Psb.");
        return RSVP_OK;
    }
    // Length and order count as well: the same entries in another order are a change.
    if (received && kept &&
        std::equal(kept->entries, kept->entries + kept->count, received->entries, received->entries + received->count,
                   IsSameXroEntry))
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_PATH, "%s", received ? "Update XRO in PSB." : "Clear XRO in Psb.");
    *changes |= RSVP_CHANGED_PATH;
    // A null 'received' clears the XRO. The change bit is already set at this point and stays set
    // if the replacement fails.
    return RSVP_ReplacePsbXro(psb, received, local);
}

// The rest

void RSVP_UpdateLspRoleInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, uint32_t *changes, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, changes, local}))
        return;
    const RSVP_PATH_CHECK_S &check = msg->path.pathCheck;
    bool hasType = RSVP_IsPresent(msg, RSVP_HAS_LSP_TYPE);
    bool hasCheck = RSVP_IsPresent(msg, RSVP_HAS_PATH_CHECK);
    // Must be read before the next line overwrites the bit; the comparisons below need the former
    // state.
    bool hadType = RSVP_HasObject(psb->pathObjects, RSVP_HAS_LSP_TYPE);
    RSVP_MarkObject(psb->pathObjects, RSVP_HAS_LSP_TYPE, hasType);
    uint32_t lspType = 0;
    // LSP_TYPE wins over the type within PATH_CHECK, which counts only if both of its sides are
    // non-zero. Without LSP_TYPE, left 5, right 7 and type 2 give 2, while left 5 and right 0 give
    // 0.
    if (hasType) {
        lspType = msg->path.lspType;
        psb->CrcCompatibleFlag = msg->path.isCompatLspType;
    } else if (hasCheck && check.left != 0 && check.right != 0) {
        lspType = check.type;
    }
    // A 0 from a Path that carries one of the objects is an error, and the stored type is kept. A
    // Path with neither object passes on and resets the type to 0.
    if (lspType == 0 && (hasType || hasCheck)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "The LspRole in the path message is error.");
        return;
    }

    // A type that stays the same but now comes from the other object is a change too, because the
    // Path then carries different objects.
    if (lspType != psb->lspType || hasType != hadType)
        *changes |= RSVP_CHANGED_PATH;
    psb->lspType = lspType;
    RSVP_TRACE(RSVP_DBG_PATH, "update lsp type :%u", lspType);
    // The label manager is told only when LSP_TYPE appears or disappears, not when its value alone
    // changes. A failed send is traced, and the PSB keeps the new type.
    uint32_t ret = hasType == hadType ? RSVP_OK : RSVP_LsciSendUpdateMsgTommgr(psb, RSVP_LSC_UPDATE_PLAIN, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Send lsc crc lsp update msg failed(ErrCode = %u)", ret);
}

// Compares the two sides only. The type inside the object is handled by RSVP_UpdateLspRoleInPsb,
// and the trace prints the type that the PSB holds at that moment.
void RSVP_UpdatePathCheckInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, uint32_t *changes, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, changes, local}))
        return;
    const RSVP_PATH_CHECK_S &check = msg->path.pathCheck;
    if (check.left != psb->pathCheckLeft || check.right != psb->pathCheckRight)
        *changes |= RSVP_CHANGED_PATH;
    psb->pathCheckLeft = check.left;
    psb->pathCheckRight = check.right;
    RSVP_MarkObject(psb->pathObjects, RSVP_HAS_PATH_CHECK, RSVP_IsPresent(msg, RSVP_HAS_PATH_CHECK));
    RSVP_TRACE(RSVP_DBG_PATH, "update path check L:%u R:%u T:%u", check.left, check.right, psb->lspType);
}

uint32_t RSVP_UpdateUnknownObjInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, uint32_t *changes,
                                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, changes, local}))
        return RSVP_ERR;
    // RSVP_OK means that both lists agree. Otherwise the received list is recorded in the PSB, and
    // any failure in that is reduced to RSVP_ERR.
    if (RSVP_CompareUnknownObj(&psb->pathUnknownList, &msg->unknownList, local) == RSVP_OK)
        return RSVP_OK;
    *changes |= RSVP_CHANGED_PATH;
    return RSVP_RecordUnknownObjInPsb(msg, psb, local) == RSVP_OK ? RSVP_OK : RSVP_ERR;
}

void RSVP_UpdateBwExtInLspNode(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, local}) || RSVP_AnyNull({psb->lsp}))
        return;
    RSVP_LSP_NODE_S *lsp = psb->lsp;
    if (!lsp->bwExt)
        RSVP_TRACE(RSVP_DBG_EVENT, "no need to update bw ext");
    // A copy by value, because the fill writes to the LSP node and would otherwise destroy what is
    // compared. A node without the extension counts as all zeros, so receiving one with only zeros
    // sends no update.
    const RSVP_BW_EXT_S old = lsp->bwExt ? *lsp->bwExt : RSVP_BW_EXT_S{};
    if (RSVP_FillBwExtInLspNode(msg, lsp, local) != RSVP_OK || std::memcmp(&old, lsp->bwExt, sizeof(old)) == 0)
        return;
    uint32_t ret = RSVP_LsciSendUpdateMsgTommgr(psb, RSVP_LSC_UPDATE_PLAIN, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Send lsc bw ext update msg failed(ErrCode = %u)", ret);
}

// Acts only on messages from the tunnel manager; the priority in any other Path is ignored.
void RSVP_UpdateSrvPriInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, local}) || msg->path.usRecvFromTem != RSVP_FROM_TEM ||
        msg->path.servicePriority == psb->servicePriority)
        return;
    RSVP_NBR_S *downNbr = RSVP_GetNextHopNbrByPsb(psb, local);
    // Without a downstream neighbour the new priority is not stored either, so a later update
    // still sees the difference and can try again.
    if (!downNbr)
        return;
    // The order matters: the PSB has to leave the neighbour's tree while it still carries the
    // priority it was filed under, and is added again under the new one. Changing the field first
    // could make the node impossible to find.
    RSVP_DeleteSrvPriPsbNode(psb, downNbr, local);
    psb->servicePriority = msg->path.servicePriority;
    RSVP_AddPsbSrvPriInDownStreamNbrTree(downNbr, psb, local);
}
