#include "basic/model/rsvp_bas_data_car.h"

#include <algorithm>

#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_wl.h"
#include "basic/socket/rsvp_bas_socket_spec.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb.h"
#include "scheduler/rsvp_bas_timer.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1007, "rsvp_bas_data_car"};

static constexpr uint32_t kLspsPerStep = 1024;
static constexpr uint32_t kDelayMs = 300000;
static constexpr uint32_t kAnyAddr = 0; // the local address of all inet sessions of neighbours and path sources

// Rates

static uint32_t CountLsps(const RSVP_INET_SESSION_S *session, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_INET_SESSION_KEY_S &key = session->key;
    if (const RSVP_PATH_SRC_WL_CB_S *source = RSVP_GetPathSrcWlCb(&key.peerAddr, local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]Path session, lsp num = %u.", source->lspNum);
        return source->lspNum;
    }
    const RSVP_NBR_S *nbr = RSVP_GetNbr(&key.originalLocalAddr, &key.peerAddr, local);
    if (!nbr)
        return 0;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP-TE session car]Nbr session, lsp num = %u originalLocalAddr = 0x%x stInetSessPeerAddr = 0x%x.",
               nbr->downPsbNum, key.originalLocalAddr, key.peerAddr);
    return nbr->downPsbNum;
}

// The base for each step, but no less than one base and no more than the ceiling.
static uint32_t Scale(uint64_t steps, uint32_t base, uint32_t ceiling)
{
    uint64_t rate = steps * base;
    return rate > ceiling ? ceiling : std::max(static_cast<uint32_t>(rate), base);
}

void RSVP_SessionCarDynCalcCir(const RSVP_INET_SESSION_S *session, uint32_t *cir, uint32_t *cbs,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, cir, cbs, local}))
        return;
    const RSVP_CAR_DEFAULT_S &car = local->config.sessionCar;
    uint32_t lspNum = CountLsps(session, local);
    uint32_t steps = lspNum / kLspsPerStep + (lspNum % kLspsPerStep != 0);
    *cir = Scale(steps, car.cir, car.pir);
    *cbs = Scale(steps, car.cbs, car.pbs);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP-TE session car]dyn calc cir result. newCir = %u, newCbs = %u, dynamicCarMulti = %u, lspNum = %u",
               steps * car.cir, steps * car.cbs, steps, lspNum);
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]dyn calc cir result. cir = %u, cbs = %u", *cir, *cbs);
}

// Inet sessions and their sockets

RSVP_INET_SESSION_S *RSVP_GetInetSessionEntry(const uint32_t *localAddr, const uint32_t *peerAddr,
                                              const uint32_t *socketId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({localAddr, peerAddr, socketId, local}))
        return nullptr;
    RSVP_INET_SESSION_KEY_S key{*localAddr, *peerAddr, *socketId, 0, 0};
    RSVP_INET_SESSION_S *session = RSVP_TreeFind(local->reliable.inetSessionTree, key);
    if (!session)
        RSVP_TRACE(RSVP_DBG_ERROR, "[RSVP-TE session car]Rsvp get inet session entry, but inet session is null.");
    RSVP_TRACE(RSVP_DBG_ERROR, "[RSVP-TE session car]Rsvp get inet session entry.(SockId = 0x%x, PeerIpAddr = 0x%x).",
               *socketId, *peerAddr);
    return session;
}

void RSVP_UpdateInetSessionEntryOriginalAddr(const RSVP_NBR_S *nbr, const uint32_t *socketId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, socketId, local}))
        return;
    RSVP_INET_SESSION_S *session = RSVP_GetInetSessionEntry(&kAnyAddr, &nbr->key.nbrAddr, socketId, local);
    if (!session)
        return;
    session->key.originalLocalAddr = nbr->key.localAddr;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP-TE session car]rsvp update session car session entry original address, originalLocalAddr = "
               "0x%x, nbrPeerAddr = 0x%x.",
               nbr->key.localAddr, nbr->key.nbrAddr);
}

RSVP_SOCKET_CB_S *RSVP_SessionCarGetSockCb(const uint32_t *origLocalAddr, const uint32_t *peerAddr,
                                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({origLocalAddr, peerAddr, local}))
        return nullptr;
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]Get sock Cb, origLocalAddr = 0x%x, peerAddr = 0x%x.",
               *origLocalAddr, *peerAddr);
    if (RSVP_GetPathSrcWlCb(peerAddr, local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]Get path inet session global sock Cb.");
        return &local->socket.globalSocket;
    }

    const RSVP_NBR_S *nbr = RSVP_GetNbr(origLocalAddr, peerAddr, local);
    if (!nbr) {
        RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]Get Nbr inet session sock Cb, rsvpNbr is null.");
        return nullptr;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]Get Nbr inet session sock Cb, NbrAddrPair.stLocalAddr = 0x%x",
               nbr->key.localAddr);
    RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, nbr->key.localAddr);
    if (!addr) {
        RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]Get session car sock Cb, but sockCb is null.");
        return nullptr;
    }
    return &addr->socket;
}

// Adjustment

static uint32_t SendRate(RSVP_SOCKET_CB_S *socket, uint32_t localAddr, uint32_t peerAddr, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_SendInetSessOptMsg(socket, localAddr, peerAddr, RSVP_INET_SESS_ADD, RSVP_SOCK_OPT_SESSION_CAR, local);
}

uint32_t RSVP_DynamicAdjustSessionCar(const uint32_t *localAddr, const uint32_t *peerAddr, RSVP_SOCKET_CB_S *socket,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({localAddr, peerAddr, socket, local}))
        return RSVP_ERR;
    if (!RSVP_HasSocket(socket)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]socketID is invalid.");
        return RSVP_OK;
    }
    RSVP_INET_SESSION_S *session = RSVP_GetInetSessionEntry(localAddr, peerAddr, &socket->socketId, local);
    if (!session) {
        RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]inet session entry is null.");
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP-TE session car]inetSessEntry key: inetSessLocalAddr = 0x%x, inetSessPeerAddr = 0x%x, "
               "originalAddr = 0x%x, sockId = %u.",
               session->key.localAddr, session->key.peerAddr, session->key.originalLocalAddr, session->key.socketId);

    if (session->isAddQueued) // a rate alone would take its place; the add computes its rate when it is sent
        return RSVP_OK;

    uint32_t cir = 0;
    uint32_t cbs = 0;
    uint32_t curCir = session->curCir;
    RSVP_SessionCarDynCalcCir(session, &cir, &cbs, local);
    if (cir == curCir) {
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "[RSVP-TE session car]no need send session car msg,newCir is same with currentCir, newCir = %u.",
                   cir);
        RSVP_DeleteSessionCarDelayTimer(session, local);
    } else if (cir > curCir) {
        RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]newCir > currentCir.");
        RSVP_DeleteSessionCarDelayTimer(session, local);
        SendRate(socket, *localAddr, *peerAddr, local);
    } else {
        RSVP_StartSessionCarDelayTimer(session, local);
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]newCir = %u, newCbs = %u, currentCir = %u", cir, cbs, curCir);
    return RSVP_OK;
}

static constexpr RSVP_TIMER_DEF_S kSessionCarTimer{.slot = RSVP_TIMER_SESSION_CAR,
                                                   .ms = kDelayMs,
                                                   .area = RSVP_MEM_SIGNAL,
                                                   .noMemory = RSVP_CALLER_LOGS,
                                                   .refused = RSVP_CALLER_LOGS};

uint32_t RSVP_StartSessionCarDelayTimer(RSVP_INET_SESSION_S *session, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_ERROR, "[RSVP-TE session car]: start session car delay timer.");
    if (RSVP_IsSlave(local))
        return RSVP_ERR;
    if (session->delayTimer != 0) {
        RSVP_TRACE(RSVP_DBG_TIMER,
                   "[RSVP-TE session car]Delay session car delay timer have already created, no need create again.");
        return RSVP_OK;
    }

    uint32_t ret = RSVP_StartTimer(&session->delayTimer, kSessionCarTimer, session->key, local);
    if (ret == RSVP_NO_MEMORY)
        RSVP_TRACE(RSVP_DBG_ERROR, "[RSVP-TE session car]: Failed to allocate memory.");
    else if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "[RSVP-TE session car]Failed to create session car delay timer.");
    else
        RSVP_TRACE(RSVP_DBG_TIMER, "[RSVP-TE session car]Created session car delay timer.");
    return ret;
}

uint32_t RSVP_ProcSessionCarDelayTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    const auto key = RSVP_TakeTimerParam<RSVP_INET_SESSION_KEY_S>(param, local);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP-TE session car]Proc session car delay timer, inetSessionKey info: stInetSessLocalAddr = 0x%x, "
               "stInetSessPeerAddr = 0x%x, stSocketId = 0x%x, originalLocalAddr = 0x%x.",
               key.localAddr, key.peerAddr, key.socketId, key.originalLocalAddr);
    RSVP_INET_SESSION_S *session = RSVP_TreeFind(local->reliable.inetSessionTree, key);
    if (!session) {
        RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]proc session car delay timer.inet session entry is null.");
        return RSVP_OK;
    }
    session->delayTimer = 0;

    uint32_t cir = 0;
    uint32_t cbs = 0;
    RSVP_SessionCarDynCalcCir(session, &cir, &cbs, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]newCir = %u, curentCir = %u.", cir, session->curCir);
    if (cir == session->curCir)
        return RSVP_OK;
    RSVP_SOCKET_CB_S *socket = RSVP_SessionCarGetSockCb(&session->key.originalLocalAddr, &key.peerAddr, local);
    if (socket && RSVP_HasSocket(socket))
        SendRate(socket, key.localAddr, key.peerAddr, local);
    return RSVP_OK;
}

void RSVP_UncountLspOfSource(uint32_t sender, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PATH_SRC_WL_CB_S *source = RSVP_AnyNull({local}) ? nullptr : RSVP_GetPathSrcWlCb(&sender, local);
    if (!source)
        return;
    RSVP_CountDown(source->lspNum);
    RSVP_DynamicAdjustSessionCar(&kAnyAddr, &sender, &local->socket.globalSocket, local);
}

void RSVP_DynamicAdjustCirForDelLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return;
    const RSVP_S2L_LEAF_KEY_S &key = psb->leafKey;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP-TE session car]Del lsp, lspkey info: ingress = 0x%x, egress = 0x%x, extId = 0x%x, lspid = %u, "
               "tunnelid = %u, addToPathInetSession = %u",
               key.sender, key.destination, key.tunnelExtId, key.lspId, key.tunnelId, psb->addToPathInetSession);
    if (psb->addToPathInetSession == 0) {
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "[RSVP-TE session car]Dynamic adjust cir for del lsp, addToPathInetSession is FALSE.");
        return;
    }
    RSVP_PATH_SRC_WL_CB_S *source = RSVP_GetPathSrcWlCb(&key.sender, local);
    if (!source) {
        RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]Dynamic adjust cir for del lsp, wlCb is null.");
        return;
    }

    RSVP_CountDown(source->lspNum);
    psb->addToPathInetSession = 0;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP-TE session car]Dynamic adjust cir for del lsp, lspNum = %u, addToPathInetSession = %u.",
               source->lspNum, psb->addToPathInetSession);
    RSVP_SOCKET_CB_S *socket = &local->socket.globalSocket;
    RSVP_DynamicAdjustSessionCar(&kAnyAddr, &key.sender, socket, local);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP-TE session car]Delete Psb dynmic cir, lspNum = %u, addToPathInetSession = %u, sockId = 0x%x.",
               source->lspNum, psb->addToPathInetSession, socket->socketId);
}

// The option of a neighbour

static void AdjustSentOption(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]Send Nbr sock inet session, butinet sess flag sent.");
    RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, nbr->key.localAddr);
    if (!addr)
        return;
    RSVP_UpdateInetSessionEntryOriginalAddr(nbr, &addr->socket.socketId, local);
    RSVP_DynamicAdjustSessionCar(&kAnyAddr, &nbr->key.nbrAddr, &addr->socket, local);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP-TE session car]Send Nbr sock inet session opt, dynmic cir, nbrLocalAddr = 0x%x, nbrPeerAddr = "
               "0x%x, sockId = 0x%x.",
               nbr->key.localAddr, nbr->key.nbrAddr, addr->socket.socketId);
}

uint32_t RSVP_SetNbrSockInetSessOpt(RSVP_NBR_S *nbr, uint32_t action, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return RSVP_ERR;
    if (RSVP_IsSlave(local))
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE session car]Send Nbr sock inet session begin.");
    if (nbr->inetSessFlag != 0 && action == RSVP_INET_SESS_ADD) {
        AdjustSentOption(nbr, local);
        return RSVP_OK;
    }

    RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, nbr->key.localAddr);
    if (!addr) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to find socket cb(IpAddr = 0x%x).", nbr->key.localAddr);
        return RSVP_OK;
    }
    if (addr->socket.socketId == RSVP_NO_SOCKET) { // sent as soon as the socket is there
        RSVP_AddInetSessionInfoToSocketCb(nbr->key.nbrAddr, &addr->socket, action, local);
        return RSVP_OK;
    }
    uint32_t ret = RSVP_SendInetSessOptMsgToSock(&addr->socket, kAnyAddr, nbr->key.nbrAddr, action,
                                                 RSVP_SOCK_OPT_INET_SESS | RSVP_SOCK_OPT_SESSION_CAR, local);
    if (ret == RSVP_OK && action == RSVP_INET_SESS_ADD)
        nbr->inetSessFlag = 1;
    return ret;
}

static bool IsWaiting(const RSVP_SOCKET_CB_S *socket, uint32_t peerAddr)
{
    for (const RSVP_SOCK_WAIT_PEER_S &waiting : socket->waitSessList)
        if (waiting.peerAddr == peerAddr)
            return true;
    return false;
}

void RSVP_AddInetSessionInfoToSocketCb(uint32_t peerAddr, RSVP_SOCKET_CB_S *socket, uint32_t action,
                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return;
    if (action == RSVP_INET_SESS_ADD && !IsWaiting(socket, peerAddr)) { // asked for with every cache of the peer
        auto *waiting = RSVP_New<RSVP_SOCK_WAIT_PEER_S>(RSVP_MEM_SIGNAL, local);
        if (!waiting)
            return;
        waiting->peerAddr = peerAddr;
        RSVP_ListPushBack(socket->waitSessList, waiting);
    }
    if (action != RSVP_INET_SESS_DELETE)
        return;
    for (RSVP_SOCK_WAIT_PEER_S &waiting : socket->waitSessList) {
        if (waiting.peerAddr != peerAddr)
            continue;
        RSVP_ListRemove(socket->waitSessList, &waiting);
        RSVP_SOCK_WAIT_PEER_S *gone = &waiting;
        RSVP_Free(&gone, local);
    }
}
