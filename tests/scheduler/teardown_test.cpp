// Teardown of an instance in the middle of its work: whatever it holds is released.
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_wl.h"
#include "include/rsvp_type_auth.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_dbg.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_if_stat.h"
#include "include/rsvp_type_job.h"
#include "include/rsvp_type_maintain.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_object.h"
#include "include/rsvp_type_orlu.h"
#include "include/rsvp_type_reorder.h"
#include "include/rsvp_type_route.h"
#include "platform/host.h"
#include "scheduler/rsvp_bas_dbg.h"
#include "scheduler/rsvp_bas_job.h"
#include "scheduler/rsvp_bas_timer_start.h"
#include "scheduler/rsvp_sch_init_data.h"
#include "tests/support/instance.h"

// The fixture checks at its end that no memory is left.
class Teardown : public InstanceTest
{
  protected:
    template <class Elem, class Key> Elem *Add(RSVP_TREE_S<Elem, Key> &tree)
    {
        auto *elem = RSVP_New<Elem>(RSVP_MEM_SIGNAL, local);
        EXPECT_FALSE(RSVP_TreeInsert(tree, elem));
        return elem;
    }
    template <class Elem> Elem *Add(RSVP_LIST_S<Elem> &list)
    {
        auto *elem = RSVP_New<Elem>(RSVP_MEM_SIGNAL, local);
        RSVP_ListPushBack(list, elem);
        return elem;
    }
    void *Block() { return RSVP_NewArray<uint8_t>(RSVP_MEM_SIGNAL, 8, local); }
    template <class T> void Own(T *&field) { field = RSVP_New<T>(RSVP_MEM_SIGNAL, local); }
    void Run(TimerId &timer) // with a parameter of its own
    {
        EXPECT_EQ(RSVP_StartTimer(&timer, {.slot = RSVP_TIMER_PREEMPT}, {60000}, 1u, local), RSVP_OK);
    }
};

TEST_F(Teardown, OfSessionsNeighboursAndInterfaces)
{
    const RSVP_SESSION_KEY_S key{.cType = RSVP_SESSION_P2P, .destination = 9, .tunnelId = 1, .tunnelExtId = 1};
    RSVP_SESSIONENTRY_S *session = nullptr;
    EXPECT_EQ(RSVP_GetOrCreateSessionEntry(&key, &session, local), RSVP_OK);
    EXPECT_EQ(RSVP_AddSession2WhiteList(&key, local), RSVP_OK);

    RSVP_IFENTRY_S *ifEntry = nullptr;
    EXPECT_EQ(RSVP_CreateIfEntry(5, &ifEntry, local), RSVP_OK);
    Own(ifEntry->pstCfgAutu);
    Own(ifEntry->frrAttr);
    Own(ifEntry->statInfo);
    for (auto *tree : {&local->interface.addrTree, &local->interface.teLinkTree}) {
        RSVP_ADDR_S *addr = RSVP_NewAddr(7, 24, 5, local);
        EXPECT_FALSE(RSVP_TreeInsert(*tree, addr));
        RSVP_ListPushBack(ifEntry->addrList, addr);
        Add(addr->socket.waitSessList);
        Run(addr->socket.delayCreateTimer);
        Run(addr->conflictTimer);
    }
    Add(local->interface.loopbackTree);
    Add(local->socket.globalSocket.waitSessList);
    Run(local->socket.globalSocket.delayCreateTimer);
    Add(local->socket.passivePipeList);

    const uint32_t addresses[2] = {7, 8};
    RSVP_NBR_S *nbr = nullptr;
    EXPECT_EQ(RSVP_DATA_CreateNbr(&addresses[0], &addresses[1], 5, &nbr, local), RSVP_OK);
    EXPECT_EQ(RSVP_CreateTempNbrForBfd(nbr, local), RSVP_OK);
    Add(local->model.telinkNbrTree);
    Add(local->bfd.suspendedList);
    RSVP_INET_SESSION_S *inet = Add(local->reliable.inetSessionTree);
    Run(inet->delayTimer);
    Run(inet->delayDelTimer);
}

TEST_F(Teardown, OfJobsLogsAndDiagnosis)
{
    RSVP_JOB_CB_S *job = RSVP_New<RSVP_JOB_CB_S>(RSVP_MEM_JOB, local);
    job->data = Block();
    EXPECT_EQ(RSVP_CreateJob(job, RSVP_JOBTYPE_LOWEST, RSVP_JOBTREE_GLOBAL, local), RSVP_OK);
    EXPECT_EQ(RSVP_AddJobToJobTree(RSVP_New<RSVP_JOB_CB_S>(RSVP_MEM_JOB, local), RSVP_JOBTREE_NBR, local), RSVP_OK);

    RSVP_TraceInfoToBuf(local, "trace");
    Add(local->frame.dbgCondTree);
    Add(local->maintain.dbgTnnlList);
    Add(local->maintain.dbgNbrList);
    Add(local->maintain.errPktList);
    RSVP_SListPushBack(local->maintain.lspDownList, RSVP_New<RSVP_LSP_DOWN_LOG_S>(RSVP_MEM_LOG, local));
    RSVP_LAST_RECORD_CACHE_SESSION_NODE_S *last = Add(local->intake.lastRecordList);
    RSVP_LIST_INIT(last->pktList, listNode);
    Add(last->pktList)->packet = static_cast<uint8_t *>(Block());
    Run(local->maintain.sendAlarmTimer);

    RSVP_RRO_REORDER_CB_S *reorder = Add(local->cspf.rroReorderTree);
    reorder->request = ZIB_MsgAlloc_F(local->RsvpCid, 16, __FILE__, __LINE__);
    Own(reorder->result);
    Run(reorder->timer);

    EXPECT_EQ(RSVP_InitOrluInfoInLocal(local), RSVP_OK);
    RSVP_ORLU_INFO_S *orlu = local->distributed.orlu;
    Add(orlu->dixPeerTree);
    Own(Add(orlu->timeoutTree)->pstLspKeys);
    Add(orlu->capPktTree);
    Add(orlu->capSockTree);
    Run(orlu->abilityTimer);
}
