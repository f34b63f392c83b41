// Route queries to path computation: which TLVs each service sends, in their order.
#pragma once
#include "basic/cspf/rsvp_bas_encdec_teci_cspf.h"

uint32_t RSVP_EncCspfQueryRouteMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncCspfQueryRouteTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local); // joins a message

// Fills in the neighbour nodes that the request names. RSVP_TECI_NOT_ENCODED when what its service needs has gone.
uint32_t RSVP_FindDetourPsbNbrAndCheckInfo(RSVP_TECI_QUERY_S *query, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetMsgLenForEncCspfQueryRouteMsg(const RSVP_TECI_QUERY_S &query, RSVP_LOCAL_DATA_S *local);

// The containers
uint32_t RSVP_EncMsgQueryRoute(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncMsgQueryRouteForDetourTransit(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query,
                                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncMsgQueryRouteForRro(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncMsgQueryRouteForAutoUpgrade(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query,
                                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncMsgQueryRouteForDetourPath(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query,
                                            RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncMsgQueryRouteForDetourFinalPath(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query,
                                                 RSVP_LOCAL_DATA_S *local);
