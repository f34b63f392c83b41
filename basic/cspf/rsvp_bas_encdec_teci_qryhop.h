// Hop queries to path computation: questions about routes that exist, about the owner of an address, and about the TE
// database. Each has one encoder that begins a message and one that joins a message.
#pragma once
#include "basic/cspf/rsvp_bas_encdec_teci_cspf.h"

// Which bypass tunnels protect the LSP? MMGR_NOTHING_TO_SEND when its outgoing interface is not protected.
uint32_t RSVP_EncCspfQueryHopBypassCheckMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncCspfQueryHopTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncMsgQueryHopInfo(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query, RSVP_LOCAL_DATA_S *local);

// Whose are the next hops of an LSP with node protection?
uint32_t RSVP_EncCspfQueryHopCheckNpInuseMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncCspfQueryHopCheckNpInuseTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncMsgQueryHopCheckNpInuse(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query, RSVP_LOCAL_DATA_S *local);

// Does a detour merge here?
uint32_t RSVP_EncCspfQueryHopDetourMpCheckMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncCspfQueryHopDetourMpTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncMsgQueryHopInfoForDetourMpCheck(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query,
                                                 RSVP_LOCAL_DATA_S *local);

// The addresses whose owners are asked for: 'first', then those of the RRO, which may be null; seven at most.
void RSVP_EncTlvHopProperty(RSVP_WRITER_S &out, const RSVP_RRO_INFO_S *rro, uint32_t first, uint16_t type);

// Which LSR-ID has this address? Writes a whole request of this size, and returns its length and transaction number.
inline constexpr uint16_t RSVP_TECI_NODE_ID_SIZE = 64;
uint32_t RSVP_EncQueryNodeIdTLV(uint8_t *body, uint16_t *length, uint32_t *transactionNumber, uint32_t address,
                                uint32_t serviceNumber, RSVP_LOCAL_DATA_S *local);

// Has the TE database changed?
inline constexpr uint16_t RSVP_TECI_TEDB_VERSION_SIZE = 28; // of the container
uint32_t RSVP_EncQueryTEDBVersionMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncQueryTEDBVersionTLV(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query, RSVP_LOCAL_DATA_S *local);
