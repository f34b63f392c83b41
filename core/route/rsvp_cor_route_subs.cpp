// RSVP does not ask the route manager for each PSB. It subscribes to a destination once, keeps the next hops that are
// reported for it, and lets a job continue the route queries (core/lsp) of the PSBs that wait. A later update changes
// the next hops for later queries only: an LSP that has its route is not moved.
#include "core/route/rsvp_cor_route_subs.h"

#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/route/rsvp_bas_encdec_rmi.h"
#include "basic/route/rsvp_bas_mmgr_rm.h"
#include "core/lsp/rsvp_cor_act_tc.h"
#include "core/path/rsvp_cor_path_ero.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_session.h"
#include "scheduler/rsvp_bas_dbg.h"
#include "scheduler/rsvp_bas_job.h"
#include "scheduler/rsvp_bas_timer.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1150, "rsvp_cor_route_subs"};

// Subscriptions

void RSVP_DestroyRouteSubsNextHopList(RSVP_LIST_S<RSVP_ROUTE_HOP_S> *list, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({list, local}))
        return;
    while (RSVP_ROUTE_HOP_S *hop = RSVP_ListFirst(*list)) {
        RSVP_ListRemove(*list, hop);
        RSVP_Free(&hop, local);
    }
}

static void DeleteNode(RSVP_ROUTE_SUBS_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    while (RSVP_ROUTE_WAITER_S *waiter = RSVP_TreeFirst(node->waiterTree)) {
        RSVP_TreeRemove(node->waiterTree, waiter);
        RSVP_Free(&waiter, local);
    }
    RSVP_StopTimer(&node->agingTimer, local);
    RSVP_DestroyRouteSubsNextHopList(&node->hopList, local);
    RSVP_TreeRemove(local->route.routeSubsTree, node);
    RSVP_Free(&node, local);
}

static uint32_t AddWaiter(RSVP_ROUTE_SUBS_NODE_S *node, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_TreeFind(node->waiterTree, psb->leafKey))
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_PATH, "Insert psb to route subs tree\r\n");
    auto *waiter = RSVP_New<RSVP_ROUTE_WAITER_S>(RSVP_MEM_ROUTE, local);
    if (!waiter)
        return RSVP_FAIL("Insert Route subs psb tree failed(addr:%x, masklen:%d).\r\n", node->key.destination,
                         node->key.prefixLen);
    waiter->leafKey = psb->leafKey;
    RSVP_TreeInsert(node->waiterTree, waiter);
    return RSVP_OK;
}

static uint32_t Subscribe(const RSVP_ROUTE_SUBS_KEY_S &key, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_PATH, "Can not find same route subs node, create one\r\n");
    auto *node = RSVP_New<RSVP_ROUTE_SUBS_NODE_S>(RSVP_MEM_ROUTE, local);
    if (!node)
        return RSVP_FAIL("Insert Route subs tree failed(addr:%x, masklen:%d).\r\n", key.destination, key.prefixLen);
    node->key = key;
    RSVP_TREE_INIT(node->waiterTree, RSVP_CompareS2LLeafKey, leafKey, treeNode);
    RSVP_LIST_INIT(node->hopList, listNode);
    RSVP_TreeInsert(local->route.routeSubsTree, node);

    if (AddWaiter(node, psb, local) == RSVP_OK &&
        RSVP_SendSubscribeRouteMsgToRM4({key.destination}, RSVP_RM_SUBSCRIBE, local) == RSVP_OK)
        return RSVP_OK;
    DeleteNode(node, local);
    return RSVP_ERR;
}

uint32_t RSVP_ProcRMQueryRoute(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    RSVP_ROUTE_SUBS_KEY_S key{};
    uint32_t ret = upNode && (upNode->FrrRole & RSVP_ROLE_DETOUR_XC) != 0
                       ? RSVP_GetDetourDestAddrForRmRouteQuery(psb, upNode, &key.destination, &key.prefixLen, local)
                       : RSVP_GetDestAddrForRmRouteQuery(psb, &key.destination, &key.prefixLen, local);
    if (ret != RSVP_OK)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "Get subs route destaddr:(addr:%x, masklen:%d).\r\n", key.destination, key.prefixLen);

    RSVP_ROUTE_SUBS_NODE_S *node = RSVP_TreeFind(local->route.routeSubsTree, key.destination);
    if (!node)
        return Subscribe(key, psb, local);
    if (AddWaiter(node, psb, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_StopTimer(&node->agingTimer, local);
    if (node->hasResult)
        RSVP_CreateRouteSubsJob(node, local);
    return RSVP_OK;
}

void RSVP_ProcRouteFromRM4(RSVP_RM_ROUTE_S *route, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({route, local}))
        return;
    const RSVP_ROUTE_SUBS_KEY_S &key = route->key;
    RSVP_ROUTE_SUBS_NODE_S *node = RSVP_TreeFind(local->route.routeSubsTree, key.destination);
    if (!node) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Can not find route node when receive route from RM4.");
        if (RSVP_SendSubscribeRouteMsgToRM4({key.destination}, RSVP_RM_UNSUBSCRIBE, local) != RSVP_OK)
            RSVP_TRACE(RSVP_DBG_ERROR,
                       "Send unsubscribe msg to rm4 failed when proc route from rm4.(destAddr = %x, maskLen = %d)",
                       key.destination, key.prefixLen);
        return;
    }

    RSVP_DestroyRouteSubsNextHopList(&node->hopList, local);
    while (RSVP_ROUTE_HOP_S *hop = RSVP_ListFirst(route->hopList)) { // back into the order of the message
        RSVP_ListRemove(route->hopList, hop);
        RSVP_ListPushFront(node->hopList, hop);
    }
    node->activeFlags = route->activeFlags;
    node->hasResult = true;
    if (!RSVP_TreeIsEmpty(node->waiterTree))
        RSVP_CreateRouteSubsJob(node, local);
}

// The PSBs that wait

#define SESSION_FMT "dest addr = 0x%x, tunnel id = %d, tunnel ext-id = 0x%x"
#define SESSION_ARGS(key) (key)->destination, (key)->tunnelId, (key)->tunnelExtId

uint32_t RSVP_TriggerRouteSubsPsb(const RSVP_ROUTE_SUBS_NODE_S *node, const RSVP_S2L_LEAF_KEY_S *key,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({node, key, local}))
        return RSVP_ERR;
    RSVP_DbgSetLsp(key, local);
    RSVP_TRACE(RSVP_DBG_PATH, "Psb process rm route query rsp (" SESSION_FMT ", LspID = %d)!\r\n", SESSION_ARGS(key),
               key->lspId);
    RSVP_SESSION_KEY_S sessionKey = RSVP_SessionOfLeafKey(*key);
    RSVP_SESSIONENTRY_S *session = RSVP_GetSessionEntry(&sessionKey, local);
    if (!session)
        return RSVP_FAIL("Can not Get session entry(" SESSION_FMT ")!\r\n", SESSION_ARGS(key));
    RSVP_TC_ACTION_S *action = RSVP_TreeFind(session->actionTree, *key);
    if (!action)
        return RSVP_FAIL("Tc Action List in Empty(" SESSION_FMT ")!\r\n", SESSION_ARGS(key));
    if (action->type != RSVP_TC_QUREY_ROUTE || action->queryKind != RSVP_QUERY_RM)
        return RSVP_FAIL("Tc Action type isn't correct:%u, %u.\r\n", action->type, action->queryKind);
    if (!action->psb)
        return RSVP_ASSERT("an action without its PSB");

    action->inBranch = action->psb->inBranch;
    action->lsrRole = static_cast<uint8_t>(action->psb->LsrRole);
    action->rmRoute = node;
    RSVP_TcContinue(action, local);
    return RSVP_OK;
}

// False when nobody waited.
static bool ContinueFirstWaiter(RSVP_ROUTE_SUBS_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    RSVP_ROUTE_WAITER_S *waiter = RSVP_TreeFirst(node->waiterTree);
    if (!waiter)
        return false;
    RSVP_TreeRemove(node->waiterTree, waiter);
    RSVP_TriggerRouteSubsPsb(node, &waiter->leafKey, local);
    RSVP_Free(&waiter, local);
    return true;
}

static constexpr RSVP_JOB_DEF_S kSubscribeJob{.jobType = RSVP_JOBTYPE_HIGH,
                                              .tree = RSVP_JOBTREE_ROUTE,
                                              .exists = "Route subs job already existed.No need to create.",
                                              .noMemory = "Alloc memory for Route subs job failed!\r\n",
                                              .refused = RSVP_CALLER_LOGS,
                                              .source = &kSource};

uint32_t RSVP_CreateRouteSubsJob(const RSVP_ROUTE_SUBS_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({node, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Create Route subs job.\r\n");
    if (RSVP_IsSlave(local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "No need to create Route subs job on slave.");
        return RSVP_OK;
    }
    uint32_t ret = RSVP_StartJob(
        kSubscribeJob,
        {.kind = RSVP_JOB_ROUTE_SUBSCRIBE, .routeDest = node->key.destination, .routePrefixLen = node->key.prefixLen},
        local);
    if (ret == RSVP_ERR)
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to create Route subs job.Job type:%d", RSVP_JOB_ROUTE_SUBSCRIBE);
    return ret == RSVP_EXISTS ? RSVP_OK : ret;
}

uint32_t RSVP_BkgdRouteSubscribe(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kPsbsPerRun = 21;
    if (RSVP_AnyNull({job, local}))
        return RSVP_BKGD_COMPLETE;
    RSVP_TRACE(RSVP_DBG_EVENT, "Background process route subscribe begin...\r\n");
    RSVP_ROUTE_SUBS_NODE_S *node = RSVP_TreeFind(local->route.routeSubsTree, job->routeDest);
    if (!node || !node->hasResult) // the subscription has ended, or begun anew
        return RSVP_BKGD_COMPLETE;

    uint32_t continued = 0;
    while (continued < kPsbsPerRun && ContinueFirstWaiter(node, local))
        continued++;
    if (!RSVP_TreeIsEmpty(node->waiterTree))
        return RSVP_BKGD_CONTINUE;
    RSVP_CreateRouteAgingTimer(node, local);
    return RSVP_BKGD_COMPLETE;
}

// Aging

static constexpr RSVP_TIMER_DEF_S kAgingTimer{.slot = RSVP_TIMER_ROUTE_AGING,
                                              .ms = 600000,
                                              .area = RSVP_MEM_ROUTE,
                                              .noMemory =
                                                  "[RSVP]: Failed to create Route aging timer for memory shortage.",
                                              .refused = "Fail to create Route aging timer\r\n",
                                              .source = &kSource};

uint32_t RSVP_CreateRouteAgingTimer(RSVP_ROUTE_SUBS_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({node, local}))
        return RSVP_ERR;
    if (node->agingTimer != 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Route aging timer existed!");
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_TIMER, "Create Route aging timer.");
    return RSVP_StartTimer(&node->agingTimer, kAgingTimer, node->key, local);
}

uint32_t RSVP_ProcRouteAgingTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    auto key = RSVP_TakeTimerParam<RSVP_ROUTE_SUBS_KEY_S>(param, local);
    RSVP_ROUTE_SUBS_NODE_S *node = RSVP_TreeFind(local->route.routeSubsTree, key.destination);
    if (!node) {
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "Can not find route subs node when aging timer timeout.(destAddr = %x, maskLen = %d)",
                   key.destination, key.prefixLen);
        return RSVP_OK;
    }
    node->agingTimer = 0;
    if (!RSVP_TreeIsEmpty(node->waiterTree))
        return RSVP_OK;
    if (RSVP_SendSubscribeRouteMsgToRM4({key.destination}, RSVP_RM_UNSUBSCRIBE, local) != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "Send unsubscribe msg to rm4 failed when aging timer timeout.(destAddr = %x, maskLen = %d)",
                   key.destination, key.prefixLen);
    DeleteNode(node, local);
    return RSVP_OK;
}

// The route manager's service

void RSVP_DestroyRouteSubsTree(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    while (RSVP_ROUTE_SUBS_NODE_S *node = RSVP_TreeFirst(local->route.routeSubsTree)) {
        while (ContinueFirstWaiter(node, local)) {
        }
        DeleteNode(node, local);
    }
}

void RSVP_ProcRMApplyService(uint32_t result, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    if (result != 0) {
        RSVP_CreateRmApplyServiceTimer(local);
        return;
    }
    local->route.isServiceApplied = 1;
    RSVP_DestroyRouteSubsTree(local); // the route manager knows none of them
}

uint32_t RSVP_ProcRmApplyServiceTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    local->route.applyTimer = 0;
    RSVP_SendCtrlMsgToRM4(RSVP_RM_APPLY_SERVICE, local);
    return RSVP_OK;
}
