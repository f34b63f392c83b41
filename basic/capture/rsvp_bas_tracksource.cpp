/*
 * Keeps one record for each neighbour that track source has learnt something about, in a tree
 * under local->capture. The two update functions create or change a record and pass the change to
 * the standby. On the master, every 60th pulse starts a job that walks the tree in slices; for
 * each peer it first brings the idle count up to date and then deletes the record if it has been
 * idle long enough. No record is created unless trkSrcSwitch is 1.
 */
#include "basic/capture/rsvp_bas_tracksource.h"

#include "basic/capture/rsvp_bas_ha_tracksource.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_local.h"
#include "include/rsvp_order.h"
#include "include/rsvp_type_trksrc.h"
#include "include/rsvp_walk.h"
#include "scheduler/rsvp_bas_job.h"

static constexpr RSVP_SOURCE_S kSource{1227, "rsvp_bas_tracksource"};

int32_t RSVP_CompareNbrForPktTrkSrc(const RSVP_NBR_KEY_S *a, const RSVP_NBR_KEY_S *b)
{
    return RSVP_OrderBy(a, b, &RSVP_NBR_KEY_S::nbrAddr, &RSVP_NBR_KEY_S::localAddr);
}

// Traces a miss. The functions below search the tree themselves, because there an unknown
// neighbour is an ordinary case.
RSVP_TRKSRC_PEER_S *RSVP_GetTrkSrcPeer(const RSVP_NBR_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return nullptr;
    RSVP_TRKSRC_PEER_S *peer = RSVP_TreeFind(local->capture.trkSrcPeerTree, *key);
    if (!peer)
        RSVP_TRACE(RSVP_DBG_EVENT, "[TRACK SOURCE]get track src peer fail nbr[0x%x, 0x%x].", key->localAddr,
                   key->nbrAddr);
    return peer;
}

RSVP_TRKSRC_PEER_S *RSVP_CreateTrkSrcPeer(const RSVP_NBR_KEY_S *key, uint32_t hasAbility, uint32_t isIncompatible,
                                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}) || local->capture.trkSrcSwitch != 1)
        return nullptr;
    auto *peer = RSVP_New<RSVP_TRKSRC_PEER_S>(RSVP_MEM_SIGNAL, local);
    if (!peer)
        return nullptr;
    peer->key = *key;
    peer->hasAbility = hasAbility;
    peer->isIncompatible = isIncompatible != 0;
    peer->backupVer = local->backup.BatchUpdateVer;
    // A result other than null means that the key is taken: the new record is freed and the
    // present one stays as it was.
    if (!RSVP_TreeInsert(local->capture.trkSrcPeerTree, peer))
        return peer;
    RSVP_ASSERT("track source peer 0x%x 0x%x exists", key->localAddr, key->nbrAddr);
    RSVP_Free(&peer, local);
    return nullptr;
}

void RSVP_DeleteTrkSrcPeer(const RSVP_NBR_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return;
    RSVP_TRKSRC_PEER_S *peer = RSVP_TreeFind(local->capture.trkSrcPeerTree, *key);
    if (!peer)
        return;
    RSVP_TreeRemove(local->capture.trkSrcPeerTree, peer);
    RSVP_Free(&peer, local);
}

void RSVP_DestroyPktTrkSrcPeerTree(RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}))
        RSVP_FreeAll(local->capture.trkSrcPeerTree, local);
}

// What is learnt

void RSVP_UpdateNbrTrackSourceAbility(const RSVP_NBR_KEY_S *key, uint32_t hasAbility, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return;
    RSVP_TRKSRC_PEER_S *peer = RSVP_TreeFind(local->capture.trkSrcPeerTree, *key);
    // An unknown neighbour without the ability needs no record, and a known one is touched only by
    // a change. So 0 for an unknown neighbour ends here, 1 creates a record, and a second 1 ends
    // here again.
    if (peer ? peer->hasAbility == hasAbility : hasAbility == 0)
        return;
    if (peer)
        peer->hasAbility = hasAbility;
    else
        peer = RSVP_CreateTrkSrcPeer(key, hasAbility, 0, local);
    if (!peer)
        return;
    RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]Nbr[%x][%x] new TrackSourceAbility[%u]", key->localAddr, key->nbrAddr,
               hasAbility);
    RSVP_HA_SendUpdateTrkSrcPeerToSlave(peer, local);
    // Clearing the refusal sends the standby a second update, after the one for the ability.
    if (hasAbility == 1 && peer->isIncompatible != 0) // it understands the object after all
        RSVP_UpdateNbrPrivateNbrInfoUncompatibility(key, 0, local);
}

void RSVP_UpdateNbrPrivateNbrInfoUncompatibility(const RSVP_NBR_KEY_S *key, uint32_t isIncompatible,
                                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return;
    RSVP_TRKSRC_PEER_S *peer = RSVP_TreeFind(local->capture.trkSrcPeerTree, *key);
    // Ends the call for a repeated value, so that the aging scan can clear the refusal each time
    // without flooding the standby.
    if (peer && peer->isIncompatible == isIncompatible)
        return;
    if (peer)
        peer->isIncompatible = isIncompatible != 0;
    else
        peer = RSVP_CreateTrkSrcPeer(key, 0, isIncompatible, local);
    if (!peer)
        return;
    RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]Nbr[%x][%x] new Private NbrInfoUncompatibility[%u]", key->localAddr,
               key->nbrAddr, isIncompatible);
    RSVP_HA_SendUpdateTrkSrcPeerToSlave(peer, local);
}

// Aging

void RSVP_ProcTrkSrcPeerAging(RSVP_LOCAL_DATA_S *local)
{
    constexpr uint8_t kPulsesPerScan = 60;
    if (RSVP_AnyNull({local}) || local->capture.trkSrcSwitch != 1 || !RSVP_IsMaster(local))
        return;
    // Calls 1 to 59 only count, the 60th starts the scan. The count returns to 0 even if the job
    // could not be created; the next try then comes 60 pulses later.
    if (++local->capture.trkSrcPulse < kPulsesPerScan)
        return;
    RSVP_CreateAgingPktTrkSrcPeerJob(local);
    local->capture.trkSrcPulse = 0;
}

static constexpr RSVP_JOB_DEF_S kAgingJob{.jobType = RSVP_JOBTYPE_LOWER};

uint32_t RSVP_CreateAgingPktTrkSrcPeerJob(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (!RSVP_IsMaster(local))
        return RSVP_OK;
    const RSVP_TRKSRC_PEER_S *first = RSVP_TreeFirst(local->capture.trkSrcPeerTree);
    if (!first) {
        RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]None  trkSrcPeer, no need to create job.");
        return RSVP_OK;
    }
    // The job holds a key and not a pointer, as the peer may be deleted before the job runs.
    const RSVP_JOB_CB_S wanted{
        .kind = RSVP_JOB_TRKSRC_AGING, .resumeLocalAddr = first->key.localAddr, .resumeNbrAddr = first->key.nbrAddr};
    const uint32_t ret = RSVP_StartJob(kAgingJob, wanted, local);
    // A scan that is still under way is left to finish, and that counts as success.
    return ret == RSVP_EXISTS ? RSVP_OK : ret;
}

uint32_t RSVP_ProcAgingPktTrkSrcAbility(RSVP_TRKSRC_PEER_S *peer, const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({peer, local}))
        return RSVP_BKGD_COMPLETE;
    // Without a neighbour record both flags are false: the peer counts as idle and loses its
    // refusal.
    const bool sendsPaths =
        nbr && (!RSVP_TreeIsEmpty(nbr->upPsbTree) || RSVP_ListSize(nbr->cacheLists[RSVP_CACHE_PATH_RECV]) != 0);
    const bool getsPaths =
        nbr && (!RSVP_TreeIsEmpty(nbr->downPsbTree) || RSVP_ListSize(nbr->cacheLists[RSVP_CACHE_PATH_SEND]) != 0);
    // Counts scans in a row; a single scan that finds a Path from the neighbour starts it again
    // from 0.
    peer->idleCount = sendsPaths ? 0 : peer->idleCount + 1;
    // The refusal goes as soon as no Path is sent to the neighbour. If it stayed,
    // RSVP_ProcAgingPktTrkSrcPeer would keep a peer without the ability for good.
    if (!getsPaths)
        RSVP_UpdateNbrPrivateNbrInfoUncompatibility(&peer->key, 0, local);
    return RSVP_BKGD_COMPLETE;
}

uint32_t RSVP_ProcAgingPktTrkSrcPeer(RSVP_TRKSRC_PEER_S *peer, RSVP_LOCAL_DATA_S *local)
{
    // 200 scans of 60 pulses make 12000 pulses, which is 40 minutes if a pulse takes 200 ms.
    constexpr uint32_t kIdleScans = 200;
    // At 199 the peer stays, at 200 it goes, unless it has refused the object and shows no
    // ability.
    if (RSVP_AnyNull({peer, local}) || peer->idleCount < kIdleScans ||
        (peer->hasAbility == 0 && peer->isIncompatible != 0))
        return RSVP_BKGD_COMPLETE;
    const RSVP_NBR_KEY_S key = peer->key;
    RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]Aging trk src peer(local=0x%x,remote=0x%x).", key.localAddr, key.nbrAddr);
    // Comes before the deletion, because the message is made from the record.
    RSVP_HA_SendDeleteTrkSrcPeerToSlave(peer, local);
    RSVP_DeleteTrkSrcPeer(&key, local);
    return RSVP_BKGD_COMPLETE;
}

static uint32_t AgePeer(RSVP_TRKSRC_PEER_S *peer, RSVP_LOCAL_DATA_S *local)
{
    // The count goes first, so that the scan that brings it to 200 also deletes the peer. The
    // record may be gone after the second call and must not be used any more.
    RSVP_ProcAgingPktTrkSrcAbility(peer, RSVP_GetNbr(&peer->key.localAddr, &peer->key.nbrAddr, local), local);
    RSVP_ProcAgingPktTrkSrcPeer(peer, local);
    return 1;
}

uint32_t RSVP_BkdgProcScanAgingPktTrkSrcPeer(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kPeersPerRun = 120;
    if (RSVP_AnyNull({job, local}))
        return RSVP_BKGD_COMPLETE;
    // The position travels in the job as a key, so peers may come and go between two runs. It is
    // written back after the slice, or the next run would begin at the same place again.
    RSVP_NBR_KEY_S resume{job->resumeLocalAddr, job->resumeNbrAddr};
    const uint32_t ret = RSVP_WalkSlice(local->capture.trkSrcPeerTree, resume, kPeersPerRun, AgePeer, local);
    job->resumeLocalAddr = resume.localAddr;
    job->resumeNbrAddr = resume.nbrAddr;
    return ret;
}
