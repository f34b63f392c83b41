// Diffserv-aware TE (RFC 4124): whether the class type and the priorities of an LSP are TE classes of this router.
// The settings are in rsvp_cor_dste_cfg.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_CLASSTYPE_S;
struct RSVP_SESSION_ATTR_S;

enum : uint32_t { // bandwidth-constraint models
    RSVP_BC_NONE = 0,
    RSVP_BC_RDM = 1,
    RSVP_BC_MAM = 2,
    RSVP_BC_EMAM = 3, // leaves CT0 unchecked
};

enum : uint32_t { // why an LSP does not fit, besides RSVP_ERR for a priority or class type that cannot be
    RSVP_DSTE_NO_CLASS_TYPE = 4,
    RSVP_DSTE_BAD_SETUP_PRIORITY = 5,
    RSVP_DSTE_BAD_HOLDING_PRIORITY = 6,
    RSVP_DSTE_BAD_PRIORITIES = 7,
};
// RSVP_OK when it fits. The second form is the part that looks at the class types with a bandwidth.
uint32_t RSVP_CheckTEClassMapping(const RSVP_CLASSTYPE_S *classType, const RSVP_SESSION_ATTR_S *attr, uint32_t lsrRole,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckTEClassMappingPrio(const RSVP_CLASSTYPE_S *classType, const RSVP_SESSION_ATTR_S *attr,
                                      RSVP_LOCAL_DATA_S *local);

// For a Path that would create an LSP. RSVP_ERR after a PathErr 28 when its class type and priorities are no TE class.
uint32_t RSVP_ProcTEClassMapping(const RSVP_COMM_MSG_S *msg, uint32_t lsrRole, RSVP_LOCAL_DATA_S *local);
// Makes the SENDER_TSPEC of a Path and the bandwidth of its class type agree. Call it before the TSpec is copied.
uint32_t RSVP_ProcDsteBandWidth(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
