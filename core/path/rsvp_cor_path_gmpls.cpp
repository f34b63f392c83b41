/*
 * Fills the GMPLS side of a PSB from a received ERO and later copies the GMPLS objects of the LSP
 * into a Path that is being formed. The ERO is resolved to a TE link and a next hop, cut to the
 * hops beyond this router and kept in the PSB. At the ingress a label subobject goes in before the
 * last hop, and a label that comes later overwrites it there. The objects of the message come from
 * the LSP and the outgoing branch, not from the PSB itself.
 */
#include "core/path/rsvp_cor_path_gmpls.h"

#include <algorithm>
#include <cstring>

#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_data_route.h"
#include "core/path/rsvp_cor_path_ero.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_route.h"

static constexpr RSVP_SOURCE_S kSource{1191, "rsvp_cor_path_gmpls"};

// Does nothing, and still answers RSVP_OK, for a router that is not the ingress, for RSVP_NONE and
// for a PSB without an ERO. The loop does not stop at the first match: every generalized label
// subobject gets the same label.
uint32_t RSVP_UpdateGmplsPsbEroLabel(uint32_t label, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (!RSVP_IsIngress(psb) || label == RSVP_NONE || RSVP_AnyNull({psb->ero}))
        return RSVP_OK;
    for (uint32_t i = 0; i < psb->ero->count; i++) {
        RSVP_ERO_ENTRY_S &hop = psb->ero->entries[i];
        if (hop.type != RSVP_SUBOBJ_LABEL || hop.labelCType != RSVP_LABEL_GENERALIZED)
            continue;
        hop.label = label;
        RSVP_TRACE(RSVP_DBG_PATH, " update gmpls ero label.(label: 0x%x)", label);
    }
    return RSVP_OK;
}

// The last 'count' hops, with the label of the far end before the last one (RFC 3473 5.1.1).
static RSVP_ERO_INFO_S *EroWithRemoteLabel(const RSVP_ERO_INFO_S *ero, uint32_t count, uint32_t label,
                                           RSVP_LOCAL_DATA_S *local)
{
    constexpr uint8_t kUpstreamLabel = 0x80; // the U bit
    auto *longer = RSVP_NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_SIGNAL, count + 1, local);
    if (!longer)
        return nullptr;
    // Needs 1 <= count <= ero->count, which the caller checks; a count of 0 would wrap. With 5
    // hops and a count of 3, hops 2 and 3 go to places 0 and 1, the label to place 2 and hop 4 to
    // place 3, so the new ERO has 4 entries.
    std::copy_n(ero->entries + (ero->count - count), count - 1, longer->entries);
    RSVP_ERO_ENTRY_S &labelHop = longer->entries[count - 1];
    labelHop.type = RSVP_SUBOBJ_LABEL;
    labelHop.labelFlags = kUpstreamLabel;
    labelHop.labelCType = RSVP_LABEL_GENERALIZED;
    labelHop.label = label;
    longer->entries[count] = ero->entries[ero->count - 1];
    return longer;
}

uint32_t RSVP_FillGmplsEroInPsb(const RSVP_COMM_MSG_S *msg, RSVP_ERO_INFO_S *ero, RSVP_PSB_S *psb,
                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, ero, psb, local}))
        return RSVP_ERR;
    // The old ERO goes first, so each failure below leaves the PSB without one rather than with a
    // route that no longer applies.
    RSVP_SetPsbEro(psb, nullptr, local);
    RSVP_ROUTE_EXIT_S exit{};
    uint32_t remoteCount = RSVP_GetGmplsOutifAndNexthopFromEro(ero, psb->InIfIndex, &exit.outIf, &exit.outIfAddr,
                                                               &exit.nextHop, &exit.errorCode, local);
    if (exit.errorCode != 0)
        return exit.errorCode;
    const RSVP_IFENTRY_S *teLink = exit.outIf;
    if (!teLink || exit.nextHop == 0)
        return RSVP_FAIL("Can no find OutIf or Next Hop.");
    bool isUndoing = (teLink->IfFlag & RSVP_IF_TASK_GMPLS_CHANGE) != 0;
    bool isDown = (teLink->IfFlag & RSVP_IF_TASK_GMPLS_DOWN) != 0;
    if (isUndoing || isDown)
        RSVP_TRACE(RSVP_DBG_ERROR, "Need to send patherr for OutIf %u gmpls undoing %d, Phy down %d.", teLink->IfIndex,
                   isUndoing, isDown);

    // RSVP_AddressDownstream sends to NextHopAddr and builds the RSVP_HOP from gmplsOutIfId, so
    // the control address and the data address must stay in separate fields.
    psb->NextHopAddr = teLink->LmpPeerAddr; // messages go by the control channel, data by the link
    psb->OutIfAddr = 0;
    psb->gmplsNextHop = exit.nextHop;
    psb->gmplsOutIfId = exit.outIfAddr;
    psb->OutIfIndex = teLink->IfIndex;
    psb->outTeLinkId = RSVP_NONE;
    // Guards the count - 1 and the array offset in EroWithRemoteLabel. The interface and next hop
    // fields are already set when this fails.
    if (remoteCount == 0 || remoteCount > ero->count)
        return RSVP_FAIL("Failed to fill Gmpls local ero in PSB(NonLocalEroCount:%d, EroNum:%d).\r\n", remoteCount,
                         ero->count);
    RSVP_SetPsbEro(psb,
                   RSVP_IsIngress(psb) ? EroWithRemoteLabel(ero, remoteCount, msg->path.remoteLabel, local)
                                       : RSVP_CopyEro(ero, remoteCount, local),
                   local);
    return psb->ero ? RSVP_OK : RSVP_FAIL("Memory malloc failed!\r\n");
}

// The message gets a password text of its own, which is wiped with it.
static void AddPolicy(RSVP_COMM_MSG_S *msg, const RSVP_POLICY_DATA_S &policy, RSVP_LOCAL_DATA_S *local)
{
    char *password = nullptr;
    if (policy.passwordText) {
        size_t size = std::strlen(policy.passwordText) + 1;
        password = RSVP_NewArray<char>(RSVP_MEM_GMPLS, size, local);
        if (!password) {
            RSVP_TRACE(RSVP_DBG_ERROR, "MemAlloc Policy Password Failed!\r\n");
            return;
        }
        std::memcpy(password, policy.passwordText, size);
    }
    // The assignment also copies the pointer to the LSP's own text, so the next line must follow
    // it at once; otherwise message and LSP would share one text. When the allocation above fails,
    // the object is not marked and the Path goes without it.
    msg->path.policy = policy;
    msg->path.policy.passwordText = password;
    RSVP_MarkPresent(msg, RSVP_HAS_POLICY_DATA);
}

void RSVP_AddGmplsInfoInPathMsg(RSVP_COMM_MSG_S *msg, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    // The checks come in stages because the list is evaluated before the call: psb must be tested
    // before psb->lsp is read, and lsp before lsp->gmpls.
    if (RSVP_AnyNull({msg, psb, local}) || RSVP_AnyNull({psb->lsp, psb->outBranch}) || RSVP_AnyNull({psb->lsp->gmpls}))
        return;
    const RSVP_OBJECT_SET_S &held = psb->lsp->pathObjects;
    const RSVP_GMPLS_INFO_S *gmpls = psb->lsp->gmpls;
    msg->path.upstreamLabel = {RSVP_LABEL_GENERALIZED, psb->outBranch->reverseLabel};
    RSVP_MarkPresent(msg, RSVP_HAS_UPSTREAM_LABEL);
    msg->path.adminStatus = gmpls->pathAdminStatus;
    // The value is copied in either case; this mark, taken from what the LSP holds, decides
    // whether the object counts as present.
    RSVP_MarkObject(msg->mask, RSVP_HAS_ADMIN_STATUS, RSVP_HasObject(held, RSVP_HAS_ADMIN_STATUS));
    msg->path.notifyNode = gmpls->pathNotifyAddr;
    RSVP_MarkObject(msg->mask, RSVP_HAS_NOTIFY_REQUEST, RSVP_HasObject(held, RSVP_HAS_NOTIFY_REQUEST));
    if (RSVP_HasObject(held, RSVP_HAS_POLICY_DATA))
        AddPolicy(msg, gmpls->policy, local);
}
