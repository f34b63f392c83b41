// What a Path does with each class of object.
#pragma once
#include "basic/codec/rsvp_bas_decode_walk.h"

using RSVP_PATH_HANDLER = uint32_t(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                   RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
extern const RSVP_OBJ_TABLE_S<RSVP_PATH_HANDLER> g_RSVP_DecodePathMsgTable;

RSVP_PATH_HANDLER RSVP_ProcNullClass; // passes it over
RSVP_PATH_HANDLER RSVP_ProcSessionClass;
RSVP_PATH_HANDLER RSVP_ProcHopClass;
RSVP_PATH_HANDLER RSVP_ProcTimeValuesClass;
RSVP_PATH_HANDLER RSVP_ProcSenderTemplateClass;
RSVP_PATH_HANDLER RSVP_ProcSenderTSpecClass;
RSVP_PATH_HANDLER RSVP_ProcERClass;
RSVP_PATH_HANDLER RSVP_ProcRRClass;
RSVP_PATH_HANDLER RSVP_ProcLRClass;
RSVP_PATH_HANDLER RSVP_ProcSessionAttrClass;
RSVP_PATH_HANDLER RSVP_ProcFastRerouteClass;
RSVP_PATH_HANDLER RSVP_ProcClassTypeClass;
RSVP_PATH_HANDLER RSVP_ProcExtendedClassTypeClass;
RSVP_PATH_HANDLER RSVP_ProcADSpecClass;
RSVP_PATH_HANDLER RSVP_ProcDetourClass;
RSVP_PATH_HANDLER RSVP_ProcDiffServClass;
RSVP_PATH_HANDLER RSVP_ProcXROClass;
RSVP_PATH_HANDLER RSVP_ProcNoNeedContainClass; // not allowed in a Path: recorded and skipped
RSVP_PATH_HANDLER RSVP_ProcRecoveryLabelClass; // skipped

// The leaves: each S2L_SUB_LSP begins a descriptor, to which the following objects belong.
RSVP_PATH_HANDLER RSVP_ProcP2mpS2LSubLSpClass;
RSVP_PATH_HANDLER RSVP_ProcP2mpSeroClass;
RSVP_PATH_HANDLER RSVP_ProcGmplsAdminStatusClass;

RSVP_PATH_HANDLER RSVP_ProcGmplsUpstreamLabelClass;
RSVP_PATH_HANDLER RSVP_ProcGmplsProtectionClass;
RSVP_PATH_HANDLER RSVP_ProcGmplsNotifyReqClass;
RSVP_PATH_HANDLER RSVP_ProcGmplsPolicyDataClass;

// Private classes: an object that cannot be read is kept and sent on like an unknown one.
RSVP_PATH_HANDLER RSVP_ProcBfdPathCheckClass;
RSVP_PATH_HANDLER RSVP_ProcLspTypeClass;
RSVP_PATH_HANDLER RSVP_ProcOperClass255PrivateUse; // by C-Type
