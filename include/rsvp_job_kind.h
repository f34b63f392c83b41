// The kinds of background jobs: rows of g_astRsvpJobTable, first word of every job control block.
#pragma once
#include "include/rsvp_fwd.h"

enum RSVP_JOB_KIND : uint32_t {
    RSVP_JOB_NONE = 0,
    RSVP_JOB_RESTORE = 1,         // configuration restore at start of work
    RSVP_JOB_RESET_RSVP = 2,      // RSVP switched off, or a new LSR-ID
    RSVP_JOB_DISABLE_TE_LINK = 3, // by interface
    RSVP_JOB_TEAR_ALL_LSP = 4,
    RSVP_JOB_IF_DOWN = 10,    // by interface
    RSVP_JOB_DSTE_CLASS = 13, // TE-class mapping changed
    RSVP_JOB_DSTE_MODEL = 14, // bandwidth-constraint model changed
    RSVP_JOB_UPDATE_MTU = 16, // by interface
    RSVP_JOB_DI_SMOOTH = 18,  // with the other instances; sends are held back
    RSVP_JOB_DI_AGING = 19,
    RSVP_JOB_DI_CLEANUP = 20, // by neighbour
    RSVP_JOB_IFM_SMOOTH = 22,
    RSVP_JOB_TEM_AGING = 24,
    RSVP_JOB_SLAVE_AGING = 25,
    RSVP_JOB_STOP_PRIMARY = 26,
    RSVP_JOB_SOFT_STATE_REFRESH = 27,
    RSVP_JOB_SREFRESH = 28,
    RSVP_JOB_CLEANUP_INSTANCE = 29,
    RSVP_JOB_UNBIND = 30,
    RSVP_JOB_FIND_BYPASS = 31,
    RSVP_JOB_DEL_AUTO_FRR = 32,
    RSVP_JOB_TELL_REPAIRS = 33, // to neighbours and the tunnel manager, after the switches
    RSVP_JOB_BYPASS_MTU = 34,
    RSVP_JOB_UPGRADE_BYPASS = 35,
    RSVP_JOB_GR_AGING = 37, // by neighbour
    RSVP_JOB_STOP_WORK = 38,
    RSVP_JOB_GR_DISABLE = 39,
    RSVP_JOB_SEND_GR_PATH = 40,       // by neighbour; sends are held back
    RSVP_JOB_SEND_RECOVERY_PATH = 41, // by neighbour
    RSVP_JOB_RECOVER_SOCKET = 44,
    RSVP_JOB_QUERY_NODE_ID = 45,
    RSVP_JOB_REFRESH = 46,
    RSVP_JOB_UNBLOCKED_WORK = 47, // resumes sessions that wait for nothing any more
    RSVP_JOB_RRO_POLICY = 48,
    RSVP_JOB_GMPLS_IF_DELETE = 49, // these three by TE link, with one handler
    RSVP_JOB_GMPLS_IF_DOWN = 50,
    RSVP_JOB_GMPLS_IF_PEER = 51, // its LMP peer has changed
    RSVP_JOB_REFRESH_HELLO = 53,
    RSVP_JOB_ROUTE_SUBSCRIBE = 54, // by destination
    RSVP_JOB_TEAR_ALL_P2MP = 55,
    RSVP_JOB_NBR_BFD_DOWN = 56, // by neighbour
    RSVP_JOB_BFD_BATCH_SUBS = 57,
    RSVP_JOB_BFD_SUSPENDED = 58,
    RSVP_JOB_BFD_IF_CAP = 59, // by interface
    RSVP_JOB_BFD_GLOBAL_CAP = 60,
    RSVP_JOB_PATH_WL_AGING = 61,
    RSVP_JOB_IF_P2MP_DISABLE = 62, // by interface
    RSVP_JOB_VISIT_ALL_PSB = 63,
    RSVP_JOB_BYPASS_ATTR = 65,
    RSVP_JOB_FRR_BW_COMPATIBLE = 66,
    RSVP_JOB_NODE_ID_GR_AGING = 67, // by neighbour
    RSVP_JOB_DEL_P2MP_AUTO_FRR = 68,
    RSVP_JOB_CREATE_DETOURS = 69,
    RSVP_JOB_SPARE_1 = 70, // for hot patches
    RSVP_JOB_SPARE_2 = 71,
    RSVP_JOB_HELLO_LOST_DELETE = 72,
    RSVP_JOB_MTU_INDEPENDENT = 73,
    RSVP_JOB_ENTROPY_LABEL = 74,
    RSVP_JOB_RELIABLE = 75,
    RSVP_JOB_RESET_RE_EVAL = 76,
    RSVP_JOB_GRACEFUL_SHUT = 77, // by interface
    RSVP_JOB_IFM_VERIFY_AGED = 78,
    RSVP_JOB_BYPASS_ATTR_IF = 79, // by interface, in the global tree
    RSVP_JOB_TRKSRC_AGING = 80,
    RSVP_JOB_SOCK_PATH_SMOOTH = 81, // 81 to 84 by socket
    RSVP_JOB_SOCK_PATH_AGING = 82,
    RSVP_JOB_SOCK_PATH_SEND_CACHE = 83,
    RSVP_JOB_SOCK_PATH_BATCH_ADD = 84,
    RSVP_JOB_DISABLE_DETOURS = 85,
    RSVP_JOB_MICRO_CAR = 86,
    RSVP_JOB_RECOVER_ALARM = 87,
    RSVP_JOB_CRC_CLASSNUM = 88,
    RSVP_JOB_TRKSRC_SEARCH = 89,
    RSVP_JOB_KINDS = 90,
};

enum RSVP_JOB_TREE : uint32_t { // how a job is found again: one job per kind and key
    RSVP_JOBTREE_IF = 0,        // interface index and class of the job
    RSVP_JOBTREE_NBR = 1,       // kind, local and neighbour address
    RSVP_JOBTREE_GLOBAL = 2,    // kind and global key, as a rule RsvpPid
    RSVP_JOBTREE_ROUTE = 3,     // kind and destination
    RSVP_JOBTREE_SOCKET = 4,    // kind and socket
    RSVP_JOBTREES = 5,
};

// Types of the job library. A higher priority gets its slices first; slow ones pause between theirs.
enum RSVP_JOB_TYPE : uint32_t {
    RSVP_JOBTYPE_HIGHEST_8 = 0,
    RSVP_JOBTYPE_HIGHEST = 1,
    RSVP_JOBTYPE_HIGH = 2,
    RSVP_JOBTYPE_LOWER = 3,
    RSVP_JOBTYPE_LOWEST = 4,
    RSVP_JOBTYPE_SLOW_HIGHEST_8 = 6,
    RSVP_JOBTYPE_SLOW_HIGHEST = 7,
    RSVP_JOBTYPE_SLOW_HIGH = 8,
    RSVP_JOBTYPE_SLOW_LOWER = 9,
    RSVP_JOBTYPE_SLOW_LOWEST = 10,
    RSVP_JOBTYPE_SPARE_FIRST = 11, // registered in groups of two normal and two slow ones for each priority
    RSVP_JOBTYPE_SPARE_LAST = 42,
};

enum : uint32_t { // how the sending of packets is restrained while a handler runs
    RSVP_JOB_PLAIN = 0,
    RSVP_JOB_HOLD = 1, // nothing is sent
    RSVP_JOB_LESS = 2, // no more than a budget
};
struct RSVP_JOB_ROW_S { // of the table of handlers
    uint32_t runFlag;
    uint32_t (*handler)(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local); // RSVP_BKGD_COMPLETE or RSVP_BKGD_CONTINUE
};
