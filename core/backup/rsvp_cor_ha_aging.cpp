/*
 * Rids a standby's copy, slice by slice in a background job, of objects whose version is not that
 * of the last batch. RSVP_HA_StartSlaveAging creates the job, and RSVP_BkgdProcSlaveAging runs a
 * slice of the kind that job->step selects; when a kind is complete, RSVP_IsBkgdProcSlaveAging
 * moves on to the next one or ends the aging. The job block carries the position from slice to
 * slice, while counters gather what was aged until the last slice of a kind reports it.
 * RSVP_HA_CancelSlaveAgingJob belongs before the next batch, because it also resets what the start
 * judges that batch by.
 */
#include "core/backup/rsvp_cor_ha_aging.h"

#include <cstdio>
#include <iterator>

#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/capture/rsvp_bas_ha_tracksource.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_walk.h"
#include "basic/socket/rsvp_bas_sock_path.h"
#include "basic/socket/rsvp_bas_sock_path_job.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "core/backup/rsvp_cor_ha_apply_bypass.h"
#include "core/backup/rsvp_cor_ha_apply_if.h"
#include "core/backup/rsvp_cor_ha_apply_lsp.h"
#include "core/backup/rsvp_cor_ha_standby.h"
#include "core/hello/rsvp_cor_gr_nbr.h"
#include "core/smooth/rsvp_cor_ha_smooth_rsvp_aging.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_job.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_trksrc.h"
#include "include/rsvp_walk.h"
#include "platform/log.h"
#include "scheduler/rsvp_bas_job.h"

static constexpr RSVP_SOURCE_S kSource{1194, "rsvp_cor_ha_aging"};

static constexpr uint32_t kPerSlice = 300; // of the kinds for which none is configured
static constexpr size_t kTextSize = 256;

// Not refreshed, and marked before. What is found stale for the first time is marked.
static bool IsDue(uint16_t version, uint8_t &mark, const RSVP_LOCAL_DATA_S *local)
{
    // Only equality counts as fresh, so it does not matter which of the two numbers is larger, as
    // after a wrap from 65535 to 0.
    if (version == local->backup.BatchUpdateVer)
        return false;
    const bool isMarked = mark != 0;
    // The old mark is read before it is set, so one call cannot both mark an object and condemn
    // it. With batch 8 and an object left at 7, this aging marks it and answers false; if batch 9
    // leaves it out too and the mark still stands, the next aging answers true.
    mark = 1;
    return isMarked;
}

// The values are indexes, so a new kind needs room in that array too. Node-identifier neighbours
// and the global socket have no entry here and go into agedTotal without one.
enum COUNTED_KIND : uint32_t { // in RSVP_LOCAL_APPLY_S::agedTotals
    AGED_IF,
    AGED_NBR,
    AGED_SOCKET,
    AGED_BYPASS,
    AGED_LSP,
    AGED_SOCK_PATH,
};
// 'ofThisAging' is zeroed whenever RSVP_HA_StartSlaveAging creates a job; the two totals are not,
// and go on from one aging to the next.
static void Count(COUNTED_KIND kind, uint32_t &ofThisAging, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CountUp(ofThisAging);
    RSVP_CountUp(local->backup.apply.agedTotals[kind]);
    RSVP_CountUp(local->backup.apply.agedTotal);
}

static void Report(const char *kind, uint32_t count, const char *description, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kObjectsAged = 0x0906002E;
    if (count != 0)
        SSP_EventLog(local->RsvpCid, kObjectsAged, "%s%s%x%s%x%s%u%s", "RSVP", "SLAVE_RSVP", local->RsvpCid,
                     "MASTER_RSVP", local->peers.HaPartnerCid, kind, count, description);
}

// Passes on the result of a slice, and reports what was aged once its kind is done. 'count' is a reference, since the
// slice that gives 'ret' may run after the other arguments are taken.
static uint32_t EndSlice(uint32_t ret, const char *kind, const uint32_t &count, RSVP_LOCAL_DATA_S *local)
{
    // Earlier slices stay silent, because the count may still grow until the kind is complete.
    if (ret == RSVP_BKGD_COMPLETE)
        Report(kind, count, "NULL", local);
    return ret;
}

static RSVP_AGED_VERSIONS_S Versions(uint16_t ofObject, const RSVP_LOCAL_DATA_S *local)
{
    return {local->backup.BatchUpdateVer, ofObject};
}
static constexpr const char *kReason = "verification";

// Neighbours

uint32_t RSVP_HA_SlaveAgingNodeIdNbr(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_BKGD_COMPLETE;
    // Kept in the job, so that the count lasts from one slice to the next.
    uint32_t &count = job->param[0];
    auto age = [&count](RSVP_NODEID_NBR_S *nbr, RSVP_LOCAL_DATA_S *instance) {
        if (IsDue(nbr->BatchUpdateVer, nbr->agingState, instance)) {
            RSVP_CountUp(count);
            RSVP_CountUp(instance->backup.apply.agedTotal);
            RSVP_DeleteNodeIdNbr(&nbr, instance);
        }
        return 1u;
    };
    return RSVP_WalkSlice(local->hello.nodeIdNbrTree, job->resumeNbrAddr, local->peers.haCfg.NbrSliceNum, age, local);
}

uint32_t RSVP_BkgdProcSlaveNodeIdNbrAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    return EndSlice(RSVP_HA_SlaveAgingNodeIdNbr(job, local), "NodeId", job->param[0], local);
}

static bool IsInUse(const RSVP_NBR_S *nbr)
{
    // A PSB in either tree or a remaining reference keeps the neighbour; a configured one stays
    // even without users.
    return !RSVP_TreeIsEmpty(nbr->upPsbTree) || !RSVP_TreeIsEmpty(nbr->downPsbTree) || nbr->refCount != 0 ||
           nbr->nbrType == RSVP_NBR_CONFIGURED;
}

static void AgeNbr(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    // IsDue comes first, so a stale neighbour is marked even while it is in use. Once its last
    // user is gone, the next aging can delete it without another round of marking.
    if (!IsDue(nbr->BatchUpdateVer, nbr->agingState, local) || IsInUse(nbr))
        return;
    Count(AGED_NBR, local->backup.NsrNbrAgingCount, local);
    char text[kTextSize];
    std::snprintf(text, sizeof(text), "Nbr: LocalAddr:0x%x, NbrAddr:0x%x;", nbr->key.localAddr, nbr->key.nbrAddr);
    RSVP_RecordObjAgingLog(RSVP_AGED_NBR, local->backup.BatchUpdateVer, nbr->BatchUpdateVer, text, kReason, local);
    RSVP_DeleteNbr(&nbr, local);
}

uint32_t RSVP_HA_SlaveAgingNbr(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_BKGD_COMPLETE;
    auto age = [](RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *instance) {
        AgeNbr(nbr, instance);
        return 1u;
    };
    // The position is a pair of addresses, rebuilt from two job fields and written back after the
    // walk. If it were not written back, the next slice would start from the old place, meet
    // neighbours that this same aging has marked, and take them for twice left out.
    RSVP_NBR_KEY_S resume{job->resumeLocalAddr, job->resumeNbrAddr};
    const uint32_t ret = RSVP_WalkSlice(local->model.nbrTree, resume, local->peers.haCfg.NbrSliceNum, age, local);
    job->resumeLocalAddr = resume.localAddr;
    job->resumeNbrAddr = resume.nbrAddr;
    return ret;
}

uint32_t RSVP_BkgdProcSlaveNbrAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    return EndSlice(RSVP_HA_SlaveAgingNbr(job, local), "Nbr", local->backup.NsrNbrAgingCount, local);
}

// LSPs and bypass tunnels

uint32_t RSVP_ProcAgingPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    // A deletion weighs as much as four looks, so a slice with many deletions handles fewer LSPs:
    // 60 that stay and 10 that go come to 60 + 40 = 100.
    constexpr uint32_t kLooked = 1;
    constexpr uint32_t kDeleted = 4; // times as long
    if (!IsDue(psb->backupVer, psb->agingState, local))
        return kLooked;
    Count(AGED_LSP, local->backup.NsrLspAgingCount, local);
    // A copy, since RSVP_HA_DelP2PLsp gets the key by address and the PSB with the original may be
    // gone before that call is done with it.
    const RSVP_S2L_LEAF_KEY_S key = psb->leafKey;
    RSVP_RecordAgedPsb("NsrLspPsb", key, Versions(psb->backupVer, local), kReason, local);
    RSVP_HA_DelP2PLsp(&key, local);
    return kDeleted;
}

static uint32_t VisitPsb(RSVP_PSB_S *psb, void *, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_ProcAgingPsb(psb, local);
}

uint32_t RSVP_HA_SlaveAgingLsp(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_BKGD_COMPLETE;
    return RSVP_WalkPsbSlice(&job->resumeLeaf, local->peers.haCfg.LspSliceNum, VisitPsb, nullptr, local, false);
}

uint32_t RSVP_BkgdProcSlaveLspAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    return EndSlice(RSVP_HA_SlaveAgingLsp(job, local), "LSP", local->backup.NsrLspAgingCount, local);
}

void RSVP_ProcAgingBypass(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    if (!IsDue(bypass->backupVer, bypass->agingMark, local))
        return;
    Count(AGED_BYPASS, local->backup.NsrBypassTnlAgingCount, local);
    // Recorded first, because the key and the version are read from the bypass tunnel that the
    // next call deletes.
    RSVP_RecordAgedBypass(bypass->key, Versions(bypass->backupVer, local), kReason, local);
    RSVP_HA_DeleteBypass(bypass, local);
}

uint32_t RSVP_HA_SlaveAgingBypass(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_BKGD_COMPLETE;
    auto age = [](RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *instance) {
        RSVP_ProcAgingBypass(bypass, instance);
        return 1u;
    };
    return RSVP_WalkSlice(local->bypass.bypassTree, job->resumeSession, kPerSlice, age, local);
}

uint32_t RSVP_BkgdProcSlaveBypassAgind(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    return EndSlice(RSVP_HA_SlaveAgingBypass(job, local), "BypassTunnel", local->backup.NsrBypassTnlAgingCount, local);
}

// Sockets and their paths

// The last socket that a slice has aged
struct AGED_SOCKET_S {
    uint32_t socketId;
    uint32_t pipeId;
    uint32_t ipAddr;
    uint32_t state;
};

static bool AgeOneSocket(RSVP_SOCKET_CB_S *socket, AGED_SOCKET_S *last, RSVP_LOCAL_DATA_S *local)
{
    // An idle socket is passed over before IsDue is asked, so it gets no mark either.
    if (socket->sockState == RSVP_SSOCK_IDLE || !IsDue(socket->sockBackupVersion, socket->agingState, local))
        return false;
    *last = {socket->socketId, socket->pipeId, socket->ipAddr, socket->sockState};
    // The details for the report are saved before this, because the state machine may change them
    // while it closes the socket.
    RSVP_RunSlaverSocketFsm(socket, RSVP_SSOCK_EV_CLOSE_NOTICE, local);
    return true;
}

uint32_t RSVP_BkgdProcSlaveSocketAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_BKGD_COMPLETE;
    AGED_SOCKET_S last{};
    // The global socket is not reached through addrTree, so it is looked at here, while the
    // position is still the 0 that RSVP_IsBkgdProcSlaveAging sets. A second look in the same aging
    // would find the mark of the first and close the socket too early.
    if (job->resumeIndex == 0 && AgeOneSocket(&local->socket.globalSocket, &last, local))
        RSVP_CountUp(local->backup.apply.agedTotal);
    auto age = [&last](RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *instance) {
        if (AgeOneSocket(&addr->socket, &last, instance))
            Count(AGED_SOCKET, instance->backup.NsrSocketAgingCount, instance);
        return 1u;
    };
    const uint32_t ret =
        RSVP_WalkSlice(local->interface.addrTree, job->resumeIndex, local->peers.haCfg.SocketSliceNum, age, local);
    // Does what EndSlice does for other kinds, which cannot be used because this event also
    // describes a socket.
    if (ret != RSVP_BKGD_COMPLETE)
        return ret;
    char text[kTextSize];
    // The identifier is stored unsigned but printed signed, so 0xFFFFFFFF reads as -1.
    std::snprintf(text, sizeof(text), "SOCK FD %d PIPE %u IP 0x%08x STATE %u", static_cast<int32_t>(last.socketId),
                  last.pipeId, last.ipAddr, last.state);
    Report("Socket", local->backup.NsrSocketAgingCount, text, local);
    return ret;
}

uint32_t RSVP_HA_SlaveAgingSocketPathForOneSock(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_KEY_S *resume,
                                                uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, resume, count, local}))
        return RSVP_BKGD_COMPLETE;
    // Without this stop the allowance below, kPerSlice - *count, would be 0 or, being unsigned,
    // wrap to a huge number. After 120 paths of earlier sockets this one may use 180; after 300 it
    // has to wait for the next slice.
    if (*count >= kPerSlice) // by the sockets before
        return RSVP_BKGD_CONTINUE;
    // 'count' rises with each path looked at, aged or not, since it measures the work of the
    // slice. What was aged goes into nsrSockPathAgingCount.
    auto age = [socket, count](RSVP_SOCKET_PATH_NODE_S *path, RSVP_LOCAL_DATA_S *instance) {
        (*count)++;
        if (IsDue(path->backupVersion, path->agingFlag, instance)) {
            Count(AGED_SOCK_PATH, instance->backup.nsrSockPathAgingCount, instance);
            // A copy, because the release may free the node that holds the key.
            const RSVP_SOCKET_PATH_KEY_S key = path->key;
            RSVP_ReleaseSocketPathForSocketCb(socket, &key, instance);
        }
        return 1u;
    };
    return RSVP_WalkSlice(socket->sockPathTree, *resume, kPerSlice - *count, age, local);
}

uint32_t RSVP_HA_SlaveAgingSocketPath(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_BKGD_COMPLETE;
    // Between slices resumeNbrAddr carries the destination of the path and resumeIndex the handle
    // of the socket. The other two fields of the path key are not kept and start from 0 each time.
    RSVP_SOCK_PATH_CURSOR_S cursor{{0, job->resumeNbrAddr, 0}, job->resumeIndex};
    const uint32_t ret = RSVP_ProcSockPathByFunc(&cursor, RSVP_HA_SlaveAgingSocketPathForOneSock, local);
    job->resumeNbrAddr = cursor.path.destAddr;
    job->resumeIndex = cursor.sockHandle;
    return ret;
}

uint32_t RSVP_BkgdProcSlaveSocketPathAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    return EndSlice(RSVP_HA_SlaveAgingSocketPath(job, local), "SocketPath", local->backup.nsrSockPathAgingCount, local);
}

// Interfaces

uint32_t RSVP_HA_SlaveAgingIfEntry(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_BKGD_COMPLETE;
    auto age = [](RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *instance) {
        // No mark is used here: an interface goes the first time that its version differs. The
        // entry of RSVP_DEFAULT_IF is exempt, whatever its version.
        if (ifEntry->IfIndex != RSVP_DEFAULT_IF && ifEntry->BatchUpdateVer != instance->backup.BatchUpdateVer) {
            Count(AGED_IF, instance->backup.NsrIfAgingCount, instance);
            RSVP_HA_FreeIf(ifEntry, instance);
        }
        return 1u;
    };
    return RSVP_WalkSlice(local->interface.ifTree, job->resumeIndex, local->peers.haCfg.IfEntrySliceNum, age, local);
}

uint32_t RSVP_BkgdProcSlaveIfAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    return EndSlice(RSVP_HA_SlaveAgingIfEntry(job, local), "IfEntry", local->backup.NsrIfAgingCount, local);
}

// Track-source peers

uint32_t RSVP_BkgdProcSlaveTrackDropSourceAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_NBR_KEY_S resume{job->resumeLocalAddr, job->resumeNbrAddr};
    const RSVP_TRKSRC_PEER_S *next = RSVP_HA_SlaveAgingTrkSrcPeer(&resume, local);
    // Null means that no peer is left. Otherwise the key of the peer returned is where the next
    // slice begins.
    if (!next)
        return RSVP_BKGD_COMPLETE;
    job->resumeLocalAddr = next->key.localAddr;
    job->resumeNbrAddr = next->key.nbrAddr;
    return RSVP_BKGD_CONTINUE;
}

// The job

static constexpr uint32_t (*kKinds[])(RSVP_JOB_CB_S *, RSVP_LOCAL_DATA_S *) = {
    RSVP_BkgdProcSlaveNodeIdNbrAging,       RSVP_BkgdProcSlaveLspAging,
    RSVP_BkgdProcSlaveBypassAgind,          RSVP_BkgdProcSlaveNbrAging,
    RSVP_BkgdProcSlaveSocketAging,          RSVP_BkgdProcSlaveIfAging,
    RSVP_BkgdProcSlaveTrackDropSourceAging, RSVP_BkgdProcSlaveSocketPathAging,
    RSVP_HA_BkgdProcPathWlAgingJob,
};

// After the last slice of a kind: the next one begins, or the copy is in its normal state again.
uint32_t RSVP_IsBkgdProcSlaveAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_BKGD_COMPLETE;
    // Steps 0 to 8 are the entries of kKinds. Their order matters: LSPs are served before
    // neighbours, since AgeNbr keeps a neighbour whose PSB trees still hold something.
    job->step++;
    // The kinds share these fields but read them differently: resumeIndex is a place among
    // addresses for the sockets and among interfaces for the kind after them. A value left over
    // would make the next kind skip the start of its tree. resumeLeaf and resumeSession are left
    // alone, as the LSP and the bypass walk do not share them with the other walks above.
    job->resumeNbrAddr = job->resumeLocalAddr = job->resumeIndex = 0;
    if (job->step < std::size(kKinds))
        return RSVP_BKGD_CONTINUE;
    // Read before it is overwritten, since the log wants the state that was left.
    const uint32_t oldState = local->peers.HaCommState;
    local->peers.HaCommState = RSVP_HA_COMM_NORMAL;
    RSVP_HA_LogCommState(oldState, "NONE", local);
    return RSVP_BKGD_COMPLETE;
}

uint32_t RSVP_BkgdProcSlaveAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_BKGD_COMPLETE;
    // The bound is checked before the table is indexed, so a step past the end goes straight to
    // the finish. Any result of a kind other than RSVP_BKGD_CONTINUE counts as its end.
    if (job->step < std::size(kKinds) && kKinds[job->step](job, local) == RSVP_BKGD_CONTINUE)
        return RSVP_BKGD_CONTINUE;
    return RSVP_IsBkgdProcSlaveAging(job, local);
}

static constexpr RSVP_JOB_DEF_S kAgingJob{.jobType = RSVP_JOBTYPE_SLOW_LOWER,
                                          .ifExists = RSVP_JOB_KEEP,
                                          .exists = "Slave aging job is existed!",
                                          .noMemory = "malloc memory failed",
                                          .source = &kSource};
// Start and cancel have to name the job by the same key, or the cancel would not find it.
static constexpr RSVP_JOB_CB_S kAgingJobKey{.kind = RSVP_JOB_SLAVE_AGING};

static uint32_t LostObjects(const RSVP_LOCAL_APPLY_S &apply)
{
    return apply.failedMsgs + apply.malformedTlvs + apply.failedLsps;
}

uint32_t RSVP_HA_StartSlaveAging(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    // The totals run on over many batches, so the share of this one is a difference: 12 now and 9
    // at its begin make 3. It is reported before the check below, and thus also when nothing will
    // be aged.
    Report("NotApplied", LostObjects(local->backup.apply) - local->backup.apply.lostBefore,
           "unreadable here, and lost in a switchover", local);
    // RSVP_HA_ProcRealBackupMsg sets the flag, and it stands until RSVP_HA_CancelSlaveAgingJob
    // clears it, so starting again without a new batch is refused as well.
    if (local->backup.apply.isBatchBroken) { // what was not refreshed may well be there
        RSVP_TRACE(RSVP_DBG_ERROR, "Nothing is aged, since memory ran out during the batch.");
        return RSVP_ERR;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Start Slave Aging now!");
    const uint32_t ret = RSVP_StartJob(kAgingJob, kAgingJobKey, local);
    // A job that is already there goes on with its counts, which is why they are zeroed only
    // further down, for a new one.
    if (ret == RSVP_EXISTS)
        return RSVP_OK;
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Slave Create Aging Job fail(ErrCode = %u).", ret);
        return ret;
    }
    RSVP_LOCAL_BACKUP_S &own = local->backup;
    // The count of node-identifier neighbours is not among these, since it is in the job itself.
    for (uint32_t *count : {&own.NsrIfAgingCount, &own.NsrNbrAgingCount, &own.NsrSocketAgingCount,
                            &own.NsrBypassTnlAgingCount, &own.NsrLspAgingCount, &own.nsrSockPathAgingCount})
        *count = 0;
    return RSVP_OK;
}

void RSVP_HA_CancelSlaveAgingJob(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    local->backup.apply.isBatchBroken = false; // another batch begins
    local->backup.apply.lostBefore = LostObjects(local->backup.apply);
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Cancel aging lsp background task.");
    // A job that ran on into the next batch would meet objects which that batch has yet to
    // refresh, and take them for stale.
    const uint32_t ret = RSVP_DelJobByKey(&kAgingJobKey, RSVP_JOBTREE_GLOBAL, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_EVENT, "RSVP slave del aging job failed!!, err=%u", ret);
}
