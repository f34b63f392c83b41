// Before an LSP is up here the label controller has to connect the label of its in-branch and the bandwidth of its
// out-branch. The first PSB of a branch asks; those that come later wait with it or take its result. The answer is
// handled in core/lsp/rsvp_cor_act_outcome.
#include "core/resv/rsvp_cor_resv_connect.h"

#include "basic/model/rsvp_bas_data_query.h"
#include "core/lsp/rsvp_cor_act_tc.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_session.h"

static constexpr RSVP_SOURCE_S kSource{1090, "rsvp_cor_resv_connect"};

#define STATE_FMT "(S2LLsrRole: 0x%x, PsbResvState: 0x%x, OutBranchState: 0x%x)"
#define STATE_ARGS(psb, branch) (psb)->LsrRole, (psb)->PsbReserveState, (branch)->state

// False for a state that an in-branch cannot have.
static bool JoinInBranch(RSVP_PSB_S *psb, uint8_t *connectType, RSVP_LOCAL_DATA_S *local)
{
    RSVP_IN_BRANCH_S *branch = psb->inBranch;
    switch (branch->state) {
    case RSVP_BRANCH_FREE:
        RSVP_TRACE(RSVP_DBG_RESV, "Start connect label!\r\n");
        *connectType |= RSVP_TC_CONNECT_LABEL;
        branch->state = RSVP_BRANCH_CONNECTING;
        [[fallthrough]];
    case RSVP_BRANCH_CONNECTING:
        psb->PsbReserveState |= RSVP_PSB_LABEL_ASKED;
        return true;
    case RSVP_BRANCH_CONNECTED:
        if (branch->labelToUpstream == RSVP_NONE)
            RSVP_ASSERT("a connected in-branch has no label");
        if ((psb->PsbReserveState & RSVP_PSB_LABEL) == 0)
            psb->LabelToUpStream = branch->labelToUpstream;
        psb->PsbReserveState |= RSVP_PSB_LABEL;
        return true;
    default:
        return false;
    }
}

uint32_t RSVP_ConnectLabelCheck(RSVP_PSB_S *psb, uint8_t *connectType, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, connectType, local}) || RSVP_AnyNull({psb->inBranch, psb->outBranch}))
        return RSVP_ERR;
    bool isIngress = RSVP_IsIngress(psb); // has no label to connect, and was marked when it joined its branch
    if (isIngress && (psb->PsbReserveState & RSVP_PSB_LABEL) != 0)
        return RSVP_OK;
    if (isIngress || !JoinInBranch(psb, connectType, local)) {
        RSVP_TRACE(RSVP_DBG_RESV, "Connect label checking failed. " STATE_FMT "\r\n", STATE_ARGS(psb, psb->inBranch));
        return RSVP_ERR;
    }
    RSVP_TRACE(RSVP_DBG_RESV, "Connect label checking is success. " STATE_FMT "\r\n", STATE_ARGS(psb, psb->inBranch));
    return RSVP_OK;
}

// The egress has no bandwidth to connect.
static uint32_t ConnectEgressBandwidth(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if ((psb->PsbReserveState & RSVP_PSB_RESERVED) == 0) {
        RSVP_TRACE(RSVP_DBG_RESV, "Egress connect bandwidth checking fail. " STATE_FMT "\n",
                   STATE_ARGS(psb, psb->outBranch));
        return RSVP_ERR;
    }
    psb->outBranch->state = RSVP_BRANCH_CONNECTED;
    psb->PsbReserveState &= static_cast<uint8_t>(~RSVP_PSB_BANDWIDTH_ASKED);
    psb->PsbReserveState |= RSVP_PSB_BANDWIDTH;
    return RSVP_OK;
}

static void AskForBandwidth(RSVP_PSB_S *psb, uint8_t *connectType)
{
    *connectType |= RSVP_TC_CONNECT_BANDWIDTH;
    psb->PsbReserveState |= RSVP_PSB_BANDWIDTH_ASKED;
    psb->outBranch->state = RSVP_BRANCH_CONNECTING;
}

uint32_t RSVP_ConnectBandwidthCheck(RSVP_PSB_S *psb, uint8_t *connectType, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, connectType, local}) || RSVP_AnyNull({psb->inBranch, psb->outBranch}))
        return RSVP_ERR;
    if (RSVP_IsEgress(psb))
        return ConnectEgressBandwidth(psb, local);
    const RSVP_OUT_BRANCH_S *branch = psb->outBranch;
    if (branch->isSoftPreempted == 1) {
        RSVP_TRACE(RSVP_DBG_RESV, "outbranch was soft preempted, try connect bandwidth again.");
        AskForBandwidth(psb, connectType);
        return RSVP_OK;
    }

    switch (branch->state) {
    case RSVP_BRANCH_FREE:
    case RSVP_BRANCH_RESERVED:
        AskForBandwidth(psb, connectType);
        break;
    case RSVP_BRANCH_CONNECTING:
        psb->PsbReserveState |= RSVP_PSB_BANDWIDTH_ASKED;
        break;
    case RSVP_BRANCH_CONNECTED:
        psb->PsbReserveState |= RSVP_PSB_BANDWIDTH;
        break;
    default:
        RSVP_TRACE(RSVP_DBG_RESV, "Connect bandwidth checking failed. " STATE_FMT "\r\n", STATE_ARGS(psb, branch));
        return RSVP_ERR;
    }
    RSVP_TRACE(RSVP_DBG_RESV, "Connect bandwidth checking success. " STATE_FMT "\r\n", STATE_ARGS(psb, branch));
    return RSVP_OK;
}

uint32_t RSVP_ConnectResource(RSVP_SESSIONENTRY_S *session, RSVP_PSB_S *psb, uint32_t xcIndex,
                              const RSVP_PSB_NBR_NODE_S *downNode, uint8_t connectType, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kP2pWaits = 5; // how often the controller may ask the connection to wait
    static constexpr uint8_t kP2mpWaits = 125;
    if (RSVP_AnyNull({session, psb, local}) || (!RSVP_IsEgress(psb) && RSVP_AnyNull({downNode})))
        return RSVP_ERR;

    RSVP_TC_ACTION_S *action = RSVP_TreeFind(session->actionTree, psb->leafKey);
    if (action) {
        RSVP_ASSERT("the PSB has an action of type %u already", action->type);
        action->type = connectType;
    } else if (uint32_t ret = RSVP_CreateTcAction(connectType, psb, &action, local); ret != RSVP_OK) {
        if (ret == RSVP_NO_MEMORY)
            RSVP_TRACE(RSVP_DBG_ERROR, "Mem alloc failed when connect resource!\r\n");
        return ret;
    }
    action->waitCount = RSVP_IsP2mp(psb) ? kP2mpWaits : kP2pWaits;
    if (RSVP_IsEgress(psb))
        return RSVP_OK;

    action->nbrKey = downNode->nbrKey;
    action->connectValue = xcIndex;
    RSVP_StartTcActionMonitorTimer(session, local);
    return RSVP_OK;
}
