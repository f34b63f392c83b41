/*
 * Gives the PSB of a P2MP LSP its sub-groups and keeps the status words that arrive with its S2L
 * descriptor. A new PSB joins the incoming sub-group of its Path and gets an outgoing one of its
 * own, whose identifier is either that of the incoming one or a fresh one from the pool. The
 * status functions store a word, mark or unmark its object and report a change to the caller; some
 * transitions into or out of deletion also send an update through RSVP_LsciSendUpdateMsgTommgr.
 */
#include "core/path/rsvp_cor_path_p2mp.h"

#include "basic/label/rsvp_bas_mmgr_lsc.h"
#include "basic/model/rsvp_bas_data_branch.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/path/rsvp_cor_path_update.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_msg.h"
#include "platform/ids.h"

static constexpr RSVP_SOURCE_S kSource{1192, "rsvp_cor_path_p2mp"};

// Sub-groups

// At the ingress the tunnel manager numbers sub-groups under the same originator, so an identifier that is free in the
// pool may be in use in the LSP. The pool goes round, and the LSP has fewer sub-groups than PSBs.
uint32_t RSVP_TakeSubGroupId(const RSVP_LSP_NODE_S *lsp, RSVP_SUBGROUP_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    uint32_t answer = GRESM_EXHAUSTED;
    // One attempt more than there are PSBs: with 3 PSBs there are 4 attempts, so identifiers in
    // use cannot take up all of them as long as the pool gives a different one each time.
    for (uint32_t attempt = 0; attempt <= lsp->psbCount; attempt++) {
        uint32_t id = 0;
        answer = GRESM_AllocOneResID(local->frame.pathSubGroupPool, &id);
        if (answer != GRESM_ALLOCATED)
            break;
        *key = {.subGroupId = static_cast<uint16_t>(id), .subGroupOrigId = local->LsrId};
        if (!RSVP_GetOutSubGroup(lsp, key, local))
            return RSVP_OK;
        // An identifier that the LSP already uses goes back at once. The next attempt relies on
        // the pool not handing out the same one again.
        GRESM_FreeOneResID(local->frame.pathSubGroupPool, id);
        // Sets the reason for the log line in case this was the last attempt.
        answer = GRESM_TAKEN;
    }
    return RSVP_FAIL("Get path sub group id failed!(retCode = %d)", answer);
}

uint32_t RSVP_SetSubGroupId(const RSVP_COMM_MSG_S *msg, const RSVP_LSP_NODE_S *lsp, const RSVP_SUBGROUP_KEY_S *inKey,
                            RSVP_SUBGROUP_KEY_S *outKey, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, lsp, inKey, outKey, local}))
        return RSVP_ERR;
    uint32_t s2lCount = RSVP_ListSize(msg->path.s2lList);
    // An outgoing sub-group belongs to one PSB, so the incoming key can be kept only for a Path
    // with a single S2L, and only while no outgoing sub-group of the LSP has that key. A Path with
    // 2 S2Ls takes a new identifier even if the incoming one is free.
    if (s2lCount > 1 || RSVP_GetOutSubGroup(lsp, inKey, local))
        return RSVP_TakeSubGroupId(lsp, outKey, local);
    *outKey = {RSVP_SUBGROUP_REUSED, inKey->subGroupId, inKey->subGroupOrigId};
    RSVP_TRACE(RSVP_DBG_PATH, "s2l num: %u, outsubgroup reuse insubgroup[subgroupOriID:%x subgroupID:%u]", s2lCount,
               inKey->subGroupOrigId, inKey->subGroupId);
    return RSVP_OK;
}

uint32_t RSVP_ProcSubGroup(const RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, lsp, psb, local}))
        return RSVP_ERR;
    const RSVP_SENDER_TEMPLATE_KEY_S &sender = msg->path.senderTemplate;
    const RSVP_SUBGROUP_KEY_S inKey{.subGroupId = sender.subGroupId, .subGroupOrigId = sender.subGroupOrigId};
    RSVP_IN_SUBGROUP_S *inSubGroup = RSVP_GetInSubGroup(lsp, &inKey, local);
    // The incoming sub-group must already be in the LSP; it is looked up here, not created.
    if (RSVP_AnyNull({inSubGroup}) || RSVP_AddPsbToInSubGroup(inSubGroup, psb, local) != RSVP_OK)
        return RSVP_ERR;
    psb->inSubGroupIndex = inSubGroup->index;

    RSVP_SUBGROUP_KEY_S outKey{};
    if (RSVP_SetSubGroupId(msg, lsp, &inKey, &outKey, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_OUT_SUBGROUP_S *outSubGroup = nullptr;
    if (RSVP_CreateOutSubGroup(&outSubGroup, &outKey, local) != RSVP_OK) {
        // A reused identifier did not come from the pool and must not be given back to it. The
        // flag in the key tells the two cases apart; a key from RSVP_TakeSubGroupId has no flags
        // set.
        if ((outKey.flags & RSVP_SUBGROUP_REUSED) == 0)
            GRESM_FreeOneResID(local->frame.pathSubGroupPool, outKey.subGroupId);
        return RSVP_FAIL("Malloc memory for Out SubGroup failed!\r\n");
    }
    if (RSVP_AddOutSubGroupToLspNode(lsp, outSubGroup, local) != RSVP_OK) {
        RSVP_DeleteOutSubGroup(&outSubGroup, local);
        return RSVP_ERR;
    }
    // PSB and sub-group are linked after the LSP has accepted the sub-group, so the failure above
    // cannot leave the PSB with a pointer to a deleted one.
    outSubGroup->psb = psb;
    psb->outSubGroup = outSubGroup;
    psb->outSubGroupId = outKey.subGroupId;
    RSVP_TRACE(RSVP_DBG_PATH, "Rsvp allocated out subgrp id for psb.\r\n" RSVP_PSB_FMT, RSVP_PSB_ARGS(psb));
    return RSVP_OK;
}

// ADMIN_STATUS and traffic operation, which have the same bits

static bool IsDeletion(uint32_t status)
{
    constexpr uint32_t kReflectedDeletion = 0x80000001; // RFC 3471 8
    // Both bits are needed: 0x80000001 is a deletion, while 0x00000001 or 0x80000000 alone is not.
    return (status & kReflectedDeletion) == kReflectedDeletion;
}

// True when the value differs. An object with the value 0 is not sent.
static bool Keep(uint32_t value, uint32_t *kept, RSVP_OBJECT_SET_S &objects, uint32_t object)
{
    bool isChanged = *kept != value;
    *kept = value;
    // A value that goes back to 0 also clears the mark, so the object disappears from what is
    // sent.
    RSVP_MarkObject(objects, object, value != 0);
    return isChanged;
}

uint32_t RSVP_UpdateP2mpPathAdminStatus(RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l, uint32_t *changes,
                                        RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, s2l, changes, local}) || !RSVP_IsP2mp(psb) || !RSVP_IsFullyConnected(psb))
        return RSVP_ERR;
    // Saved before Keep overwrites it, since the test for a deletion below compares old and new.
    uint32_t old = psb->pathAdminStatus;
    RSVP_TRACE(RSVP_DBG_PATH, "RSVP Update P2MP Path Admin status in Psb, From 0x%x to 0x%x.\r\n" RSVP_PSB_FMT, old,
               s2l->adminStatus, RSVP_PSB_ARGS(psb));
    if (Keep(s2l->adminStatus, &psb->pathAdminStatus, psb->pathObjects, RSVP_HAS_ADMIN_STATUS))
        *changes |= RSVP_CHANGED_PATH;
    // Acts on the step into deletion: 0 to 0x80000001 sends the update, and a refresh that repeats
    // 0x80000001 does not. The branch can be used here because the PSB was found fully connected
    // above.
    if (!IsDeletion(old) && IsDeletion(s2l->adminStatus)) {
        psb->inBranch->isDeletion = 1;
        RSVP_LsciSendUpdateMsgTommgr(psb, RSVP_LSC_UPDATE_PLAIN, local);
    }
    // The egress answers with the same value in its Resv. The order of the test matters: on other
    // routers Keep is not called and the Resv status stays as it was.
    if (RSVP_IsEgress(psb) && Keep(s2l->adminStatus, &psb->resvAdminStatus, psb->resvObjects, RSVP_HAS_ADMIN_STATUS))
        *changes |= RSVP_CHANGED_RESV;
    return RSVP_OK;
}

uint32_t RSVP_UpdateP2mpPathTrafficOper(RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l, uint32_t *changes,
                                        RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, s2l, changes, local}) || !RSVP_IsP2mp(psb) || !RSVP_IsFullyConnected(psb))
        return RSVP_ERR;
    uint32_t old = psb->trafficOper;
    RSVP_TRACE(RSVP_DBG_PATH, "RSVP Update P2MP Path Traffic Oper in Psb, From 0x%x to 0x%x.\r\n" RSVP_PSB_FMT, old,
               s2l->trafficOper, RSVP_PSB_ARGS(psb));
    if (Keep(s2l->trafficOper, &psb->trafficOper, psb->pathObjects, RSVP_HAS_TRAFFIC_OPERATION))
        *changes |= RSVP_CHANGED_PATH;
    // The reverse of the ADMIN_STATUS case: the update goes out when the value leaves deletion, as
    // from 0x80000001 to 0, and not when it enters it. The Resv side is not touched.
    if (IsDeletion(old) && !IsDeletion(s2l->trafficOper))
        RSVP_LsciSendUpdateMsgTommgr(psb, RSVP_LSC_UPDATE_TRAFFIC_OPER, local);
    return RSVP_OK;
}

uint32_t RSVP_UpdateP2mpPathTrafficOperWhenCreatePsb(RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                                                     RSVP_LOCAL_DATA_S *local)
{
    // Unlike the update function, this does not ask for a fully connected PSB, since it serves one
    // that is still being created.
    if (RSVP_AnyNull({psb, s2l, local}) || !RSVP_IsP2mp(psb))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH,
               "RSVP Update P2MP Path Traffic oper in Psb when creating psb, From 0x%x to 0x%x.\r\n" RSVP_PSB_FMT,
               psb->trafficOper, s2l->trafficOper, RSVP_PSB_ARGS(psb));
    // The answer is dropped on purpose: there is no change word to set here, and no update is sent
    // for a first value.
    Keep(s2l->trafficOper, &psb->trafficOper, psb->pathObjects, RSVP_HAS_TRAFFIC_OPERATION);
    return RSVP_OK;
}
