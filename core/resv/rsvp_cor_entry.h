// Where the session queue hands Path, PathErr, PathTear and Notify to the core: the part that concerns the session and
// the LSP node, before each S2L sub-LSP goes to core/path.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_PATH_PART_S;

// The caller frees the message, whatever the result.
uint32_t RSVP_CoreProcPathMsg(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local); // the result of the last S2L sub-LSP
uint32_t RSVP_CoreProcPathErrMsg(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreProcPathTearMsg(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreProcNotifyMsg(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);

// Refuses a Path for which the session has no room. Always RSVP_ERR.
uint32_t RSVP_ProcLspOverThreshold(RSVP_COMM_MSG_S *msg, RSVP_SESSIONENTRY_S *session, RSVP_LOCAL_DATA_S *local);

// What the PSBs of an LSP share: from its first Path, and from a later one.
uint32_t RSVP_FillPathInfoInLspNode(RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateLspNodeInfo(RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, RSVP_LOCAL_DATA_S *local);
void RSVP_SetLspTypeInLspNode(const RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, RSVP_LOCAL_DATA_S *local);
// Corrects impossible packet sizes, in the Path too.
void RSVP_LspNodeRecordSenderTSpec(RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, RSVP_LOCAL_DATA_S *local);
// Takes over the password of the Path's POLICY_DATA.
uint32_t RSVP_FillGmplsInfoInLspNode(RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, RSVP_LOCAL_DATA_S *local);

// Begins a new round of the Path's sub-group. The caller releases the reference that comes with 'out'.
uint32_t RSVP_UpdateInSubGroup(const RSVP_PATH_PART_S *path, RSVP_LSP_NODE_S *lsp, RSVP_IN_SUBGROUP_S **out,
                               RSVP_LOCAL_DATA_S *local);
