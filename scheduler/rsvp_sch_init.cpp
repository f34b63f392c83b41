// Construction takes its steps in a fixed order, since later ones allocate from the handles of earlier ones. Teardown
// runs every step whatever was built.
#include "scheduler/rsvp_sch_init.h"

#include <cstring>

#include "basic/bfd/rsvp_bas_data_bfd.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/interface/rsvp_bas_dsync.h"
#include "basic/maintain/rsvp_bas_black_box.h"
#include "basic/maintain/rsvp_bas_kpi.h"
#include "basic/maintain/rsvp_bas_maintain.h"
#include "basic/maintain/rsvp_bas_patch.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "basic/peers/rsvp_bas_mmgr_ssp.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "core/bfd/rsvp_cor_bfd_cfghandler.h"
#include "core/bfd/rsvp_cor_bfd_sessionm.h"
#include "core/bfd/rsvp_cor_bfd_statehandler.h"
#include "core/bfd/rsvp_cor_bfd_subsm.h"
#include "core/interface/rsvp_cor_if_lib.h"
#include "core/lsp/rsvp_cor_lsp_bkgd.h"
#include "core/lsp/rsvp_cor_lsp_path.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/maintain/rsvp_cor_msg.h"
#include "core/peers/rsvp_cor_ha.h"
#include "core/reliable/rsvp_cor_auth.h"
#include "core/route/rsvp_cor_route_subs.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_dbg.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_maintain.h"
#include "platform/channel.h"
#include "platform/host.h"
#include "platform/secrets.h"
#include "platform/sockets.h"
#include "platform/supervisor.h"
#include "scheduler/rsvp_bas_dbg.h"
#include "scheduler/rsvp_bas_dbg_classcont.h"
#include "scheduler/rsvp_bas_job.h"
#include "scheduler/rsvp_sch_init_data.h"
#include "scheduler/rsvp_sch_job.h"
#include "scheduler/rsvp_sch_pipe.h"
#include "scheduler/rsvp_sch_timer.h"

static constexpr RSVP_SOURCE_S kSource{1099, "rsvp_sch_init"};

static constexpr uint32_t kNoLocalData = 0x22801075;

static void SetIdentity(uint32_t pid, uint32_t cid, RSVP_LOCAL_DATA_S *local)
{
    local->RsvpPid = pid;
    local->RsvpCid = cid;
    local->Rsvp0Pid = pid; // until the first instance is known
    local->RsvpPidRole = RSVP_PIDROLE_UNKNOWN;
    local->RsvpWorkMode = RSVP_ROLE_NOT_WORKING;
    local->frame.OpenSwitchId = RSVP_NONE;

    CpuTick boot = {};
    QOD_GetCpuTick(&boot);
    local->RsvpBootSecHigh = boot.high;
    local->RsvpBootSecLow = boot.low;

    ZIB_GetEnvValue(ZIB_ENV_LOCATION, &local->LocationId);
    uint32_t ret = ZIB_GetEnvValue(ZIB_ENV_VIRTUAL_ROUTER, &local->VrId);
    if (ret != ZIB_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get VRID.(ErrCode = %u)", ret);
    ret = ZIB_GetEnvValue(ZIB_ENV_LOGICAL_ROUTER, &local->LrId);
    if (ret != ZIB_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get LRID.(ErrCode = %u)", ret);
}

static void InitBfd(RSVP_LOCAL_DATA_S *local)
{
    RSVP_BFD_RegisterNbrProtector(RSVP_ProcNbrBfdDown, local);
    RSVP_BFD_InitSessionFsm(local);
    RSVP_BFD_InitStateSubsFsm(local);
    local->bfd.GfdReady = 0;
    local->bfd.uiBfdSmoothState = RSVP_SMOOTH_INIT;
    local->bfd.uiGlobalBfdCap = RSVP_BFD_NOT_ALLOWED;
    local->bfd.uiGlobalBfdCapCfg = RSVP_BFD_CFG_BLOCKED;
    RSVP_BFD_SetBfdParamWithDefaultValue(&local->bfd.stGlobalBfdParam, local);
}

static uint32_t InitLibraries(RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = RSVP_InitJob(local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP: Failed to initiate job.[ErrCode:%u]", ret);
        return ret;
    }
    RSVP_HA_Init(local);
    ret = RSVP_TimerInit(local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP: Failed to initiate timer[ErrCode:%u].", ret);
        return ret;
    }
    ret = RSVP_CreatMmgrLib(local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP: Failed to initiate mmgr lib.[ErrCode:%u]", ret);
        return ret;
    }
    RSVP_DI_RSVP_CB_S *self = nullptr;
    ret = RSVP_HA_AddDiRsvpCmCb(local->RsvpPid, local->RsvpCid, &self, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[RSVP_HA]: Failed to create a control block for current instance![ErrCode:%u]",
                   ret);
        return RSVP_ERR;
    }
    ret = RSVP_KeyChInit(local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_AUTH:Failed to initiate keyChain!");
    return ret;
}

uint32_t RSVP_CreateDefaultIf(RSVP_LOCAL_DATA_S *local)
{
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(RSVP_DEFAULT_IF, local);
    if (ifEntry)
        return RSVP_OK;
    if (RSVP_CreateIfEntry(RSVP_DEFAULT_IF, &ifEntry, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP: Failed to create default interface.");
        return RSVP_ERR;
    }
    ifEntry->ownerPid = local->RsvpPid;
    ifEntry->IfState = 1;
    ifEntry->rsvpEnable = 1;
    ifEntry->teLinkEnable = 1;
    ifEntry->isGmplsTeLink = 1;
    ifEntry->p2mpState = 1;
    return RSVP_OK;
}

static uint32_t InitStores(RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = RSVP_CreateIndexPool(local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to initiate gresm index pool!");
        return ret;
    }
    ret = RSVP_CreatePipeDataPacket(local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to create pipe date packet!");
        return ret;
    }
    if (RSVP_CreateDefaultIf(local) != RSVP_OK || RSVP_CreateGlobalMem(local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_DbgHeadNameInit(local);
    RSVP_InitLastError(local);
    RSVP_InitGenDebugLib(local);
    RSVP_InitFlowStat(local);
    return RSVP_OK;
}

uint32_t RSVP_InitLocal(uint32_t pid, uint32_t cid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    std::memset(local, 0, sizeof(*local));
    SetIdentity(pid, cid, local);
    local->display = {.recordsPerBatch = RSVP_RECORDS_PER_BATCH, .elementsPerBatch = RSVP_ELEMENTS_PER_BATCH};
    uint32_t ret = RSVP_InitDataHandle(local);
    RSVP_InitTreesInLocal(local); // these two in any case, since teardown walks them whatever fails
    RSVP_InitSocketCb(&local->socket.globalSocket, RSVP_GLOBAL_SOCKET_ADDR, 0);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to init memory handle(ErrCode = %u)", ret);
        return RSVP_ERR;
    }
    RSVP_InitConfigInLocal(local);
    InitBfd(local);

    ret = InitLibraries(local);
    if (ret == RSVP_OK)
        ret = InitStores(local);
    if (ret != RSVP_OK)
        return ret;
    ret = RSVP_CreateSspMmgrInst(local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Create Ssp Mmgr Inst fail, the code = %u.", ret);
        return ret;
    }
    RSVP_InitBlackBoxInfo(local);
    RSVP_DSYNC_InitLib(local);
    RSVP_IFM_InitLib(local);
    RSVP_InitMsgRecord(local);
    RSVP_SetMaxMsgNumLimit(local);
    return RSVP_OK;
}

static uint32_t ConstructData(uint32_t pid, uint32_t cid, RSVP_LOCAL_DATA_S *local)
{
    if (!local)
        local = ZIB_CompLocalCreate(cid, sizeof(RSVP_LOCAL_DATA_S));
    if (!local)
        return kNoLocalData;
    uint32_t ret = RSVP_InitLocal(pid, cid, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP: Failed to initiate local data[ErrCode:%u].\r\n", ret);
        RSVP_Destruct(local);
        return RSVP_ERR;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Success to process rsvp construct stage 1, now (PID=%u, CID=%u)\r\n", pid,
               cid);
    ret = RTF_PipeMsgProcessFuncRegister(cid, RSVP_PipeRecv);
    if (ret != ZIB_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "pipe register fail! uiRet = %u\r\n", ret);
        RSVP_Destruct(local);
        return RSVP_ERR;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Success to Register pipe to Sock\r\n");
    return RSVP_OK;
}

static uint32_t JoinPlatform(RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Start to process rsvp construct stage 3\r\n");
    SSP_JoinNmCgroupByCid(local->RsvpCid);
    if (SSP_SubscribeCpuReliOvLoad(local->RsvpCid, 1) != ZIB_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Subscribe SSP CPU Overload failed");
    if (SSP_SetThreshold(local->RsvpCid, 30, 1) != ZIB_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "SSP CPU Overload DEFAULTCPUREGION failed");
    RSVP_InitPmLib(local);
    uint32_t ret = RSVP_PAT_WillBePatchedFuncWhenPatchDeactive(local);
    RSVP_TRACE(RSVP_DBG_EVENT, "\n rsvp patch deactive in the stage3 !uiRet = %u \n", ret);
    ret = RSVP_PAT_WillBePatchedFuncWhenPatchActive(local);
    RSVP_TRACE(RSVP_DBG_EVENT, "\n rsvp patch active in the stage3 !uiRet = %u \n", ret);
    return RSVP_OK;
}

uint32_t RSVP_Construct(uint32_t phase, uint32_t pid, uint32_t cid, RSVP_LOCAL_DATA_S *local)
{
    if (phase == 0)
        return ConstructData(pid, cid, local);
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    switch (phase) {
    case 1:
        RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Start to process rsvp construct stage 2\r\n");
        return RSVP_OK;
    case 2:
        return JoinPlatform(local);
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "Unknown phase (phase = %u) of construct.\r\n", phase);
        RSVP_Destruct(local);
        return RSVP_ERR;
    }
}

static void ReleasePeers(RSVP_LOCAL_DATA_S *local)
{
    RSVP_FreeAll(local->maintain.dbgTnnlList, local);
    RSVP_HA_Deinit(local); // still knows the instances
    while (const RSVP_DI_RSVP_CB_S *instance = RSVP_ListFirst(local->peers.rsvpList))
        RSVP_HA_DelDiRsvpCmCb(instance->pid, local);
    RSVP_FreeAll(local->maintain.dbgNbrList, local);

    // The library ends the channels that are left; nothing may reach them afterwards.
    APPMMGR_DestroyLib(local->peers.mmgrLib);
    local->peers.mmgrLib = nullptr;
    local->peers.sspInst = nullptr;
    for (RSVP_PEER_S *peer : {&local->peers.tem, &local->peers.lsc, &local->peers.cspf, &local->peers.rm,
                              &local->peers.ifm, &local->peers.gfd, &local->peers.dix})
        peer->inst = nullptr;
    local->socket.sockMmgrInst = nullptr;
    local->bfd.bfdInst = nullptr;
    local->backup.haiInst = nullptr;
    local->IsStartWork = 0;
}

static void ReleaseLogs(RSVP_LOCAL_DATA_S *local)
{
    RSVP_DeinitGenDebugLib(local);
    RSVP_ReleaseLastRecordCacheList(local);
    RSVP_FreeMaintainRecords(local);
}

uint32_t RSVP_Destruct(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Rsvp_Destruct:Rsvp destoryed now!\r\n");
    if (!local->frame.dbgCondTree.info) // never constructed: there is nothing in it
        return RSVP_OK;
    ReleasePeers(local);
    RSVP_DestructGlobelTree(local);
    RSVP_DestroyRouteSubsTree(local);
    RSVP_DestroyOrluInfoInLocal(local);
    RSVP_Free(&local->distributed.dixLib, local); // its services have just been withdrawn
    RSVP_BFD_ClearSuspendedSessionBuffer(local);

    RSVP_DestroyJob(local);
    ZIB_JOB_Terminate(local->frame.jobLib);
    local->frame.jobLib = nullptr;
    KEYCH_DeInitialize(local->reliable.keychainLib);
    local->reliable.keychainLib = nullptr;
    RSVP_DeleteIndexPool(local);
    RSVP_DestroyPipeDataPacket(local);

    ReleaseLogs(local);
    RSVP_DestroyDbgCondTree(local);
    RSVP_PmLibDeInit(local);
    RSVP_DSYNC_DeInitLib(local);
    RSVP_IFM_UnInitLib(local); // stops timers of its own
    RSVP_TimerDeInit(local);
    RSVP_FreeGlobalMem(local);
    RSVP_DeInitDataHandle(local); // last: every block above came from them
    return RSVP_OK;
}
