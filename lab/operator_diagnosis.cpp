// Displays of diagnosis: why LSPs went down, how the peers are, what the instance holds.
#include "include/rsvp_config_class.h"
#include "include/rsvp_show_diagnosis.h"
#include "lab/operator.h"

// clang-format off
static constexpr OperatorDisplay kDisplays[] = {
    {"last errors",      RSVP_QUERY_LAST_ERR,                  TextOf<RSVP_SHW_LASTERR_S>,
        {{"interface", 1}, {"tunnel", 6}, {"isTree", 11}}},
    {"errors and tears", RSVP_QUERY_RSVP_MSG,                  TextOf<RSVP_SHW_MSG_S>,
        {{"ingress", 1}, {"tunnel", 2}, {"egress", 3}, {"isTree", 4}, {"isOwn", 6}, {"leaf", 12}}},
    {"refused packets",  RSVP_QUERY_ERR_PKT,                   TextOf<RSVP_SHW_ERRPKT_S>},
    {"health errors",    RSVP_QUERY_TE_HEALTH_INFO,            TextOf<RSVP_SHW_HEALTH_S>,
        {{"information", 1}}},
    {"black box",        RSVP_QUERY_RSVP_BLACK_BOX_INFO,       TextOf<RSVP_SHW_BLACK_BOX_S>,
        {{"kind", 1}, {"name", 3}}},
    {"debug switch",     RSVP_QUERY_DEBUG_SWITCH_QUERY_REQ,    TextOf<RSVP_SHW_DEBUG_SWITCH_S>},
    {"debug lsps",       RSVP_QUERY_DEBUG_TNNL_COND_QUERY_REQ, TextOf<RSVP_SHW_DEBUG_LSP_S>},
    {"debug neighbours", RSVP_QUERY_DEBUG_NBR_COND_QUERY_REQ,  TextOf<RSVP_SHW_DEBUG_NBR_S>},
    {"components",       RSVP_QUERY_TE_COMM_INFO,              TextOf<RSVP_COMM_INFO_S>,
        {{"component", 1}}},
    {"verifications",    RSVP_QUERY_TE_COMM_VFY_INFO,          TextOf<RSVP_TEM_VFY_INFO_S>,
        {{"component", 1}}},
};
// clang-format on
constinit const std::span<const OperatorDisplay> kDiagnosisDisplays = kDisplays;
