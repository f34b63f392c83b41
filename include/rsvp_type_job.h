// The control block of a background job. The feature that starts the job allocates and fills it; the frame frees it
// when the job ends.
#pragma once
#include "include/rsvp_job_kind.h"
#include "include/rsvp_type_key.h"
#include "platform/avl.h"

struct RSVP_JOB_CB_S {
    uint32_t kind;      // RSVP_JOB_KIND, selects the handler
    uint32_t tree;      // RSVP_JOB_TREE, set by RSVP_CreateJob
    uint32_t globalKey; // second key of the global tree: an instance; 0 at the start or look-up means this one
    uint32_t jobId;     // of the job library; 0 until it has created the job, and for the standby's mirror blocks
    AVL3_NODE treeNode;

    // Keys of the other trees
    uint32_t ifIndex;
    uint32_t localAddr;
    uint32_t nbrAddr;
    uint32_t socketId;
    uint32_t routeDest;
    uint32_t routePrefixLen;

    // Where the next slice goes on. Records may have gone meanwhile, so these are keys and never pointers.
    RSVP_SESSION_KEY_S resumeSession;
    RSVP_S2L_LEAF_KEY_S resumeLeaf;
    uint64_t resumePsb;   // serial number of a neighbour's PSB
    uint32_t resumePhase; // of the walk over a neighbour's PSBs
    uint32_t resumeLocalAddr;
    uint32_t resumeNbrAddr;
    uint32_t resumeIndex; // interface, socket, or another plain number

    uint32_t dbSelect; // open selection of the configuration database, 0 or all ones for none; ended with the job
    uint32_t step;     // of a job that goes through several
    uint32_t param[4]; // what the kind was started with, or counts
    void *data;        // further state of the kind; owned, freed with the block
};
