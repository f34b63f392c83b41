// The integrity check of received packets (RFC 2747 4.2).
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_INTEGRITY_S;

inline constexpr uint32_t RSVP_AUTH_ASKS = 2; // another instance or path computation; the packet may come again

// Every packet passes here after its first pass; everything but RSVP_OK drops it. 'ifEntry' may be null. A packet
// whose claim to come over a bypass is not believed loses that mark.
uint32_t RSVP_NmProcAuthMsg(RSVP_PKT_INFO_S *pkt, RSVP_MSG_PART_S *part, const RSVP_IFENTRY_S *ifEntry,
                            RSVP_LOCAL_DATA_S *local);
// All but Challenge and Response.
uint32_t RSVP_NmProcIntegrityMsg(RSVP_PKT_INFO_S *pkt, RSVP_MSG_PART_S *part, RSVP_LOCAL_DATA_S *local);
// Digest, then sequence number. The sender becomes a neighbour with a receive state once the digest is good, unless
// only the IP header says who it is.
uint32_t RSVP_ProcIntegrity(const RSVP_PKT_INFO_S *pkt, const RSVP_CFG_AUTH_S *auth, const RSVP_MSG_PART_S *part,
                            bool isRemote, RSVP_LOCAL_DATA_S *local);
// Whether a packet that has passed may act on the LSP of a path cache. Where a key applies to the cache's neighbour,
// the packet must have been checked by that same configuration or by that of a manual peer.
bool RSVP_IsAuthorisedFor(const RSVP_PKT_INFO_S *pkt, const RSVP_CACHE_S *path, RSVP_LOCAL_DATA_S *local);

// The packet is afterwards as it was.
uint32_t RSVP_CheckRecvDigest(const RSVP_CFG_AUTH_S *auth, const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_KeyChValidateAuthPacket(const uint8_t *message, uint32_t length, uint16_t keychainId, uint16_t keyId,
                                      const uint8_t *digest, uint32_t digestLength, RSVP_LOCAL_DATA_S *local);

// Whether the configuration can check packets now. RSVP_ERR: its keychain has no key that accepts.
inline constexpr uint32_t RSVP_KEYCHAIN_UNKNOWN = 1; // the keychain service could not tell
uint32_t RSVP_GetRecieveAuthKeyId(const RSVP_CFG_AUTH_S *auth, RSVP_LOCAL_DATA_S *local);

uint64_t RSVP_SeqNumOf(const RSVP_INTEGRITY_S *integrity);
