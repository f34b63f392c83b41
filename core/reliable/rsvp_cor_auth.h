// Integrity of RSVP messages (RFC 2747): which configuration applies to a neighbour, the key identifiers and sequence
// numbers of what is sent, and the digest itself, by a configured key or by a keychain.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

struct KEYCH_KEY_S;

inline constexpr uint32_t RSVP_DIGEST_MAX = 64;           // bytes
inline constexpr uint32_t RSVP_DIGEST_AT = 28;            // from the common header, which INTEGRITY follows directly
inline constexpr uint8_t RSVP_INTEGRITY_HANDSHAKE = 0x80; // the H flag

uint32_t RSVP_KeyChInit(RSVP_LOCAL_DATA_S *local);

// The manual peer with this address, if it has a key or keychain; else null.
const RSVP_NBR_S *RSVP_FindAuthPeer(uint32_t address, RSVP_LOCAL_DATA_S *local);
// The configuration that applies to a neighbour; null when there is none. 'isPeer', which may be null, gets 1 when it
// is that of a configured peer. RSVP_ERR: that cannot be told yet.
uint32_t RSVP_GetMatchingAuthInfo(const RSVP_NBR_S *nbr, const RSVP_CFG_AUTH_S **auth, uint32_t *isPeer,
                                  uint32_t skipsInterface, RSVP_LOCAL_DATA_S *local);
// Its second half, for a neighbour whose own address is no peer: a peer may be configured by its node identifier.
// 1: the interface decides; else 'result' is what the first gives back.
uint32_t RSVP_GetMatchingNbrLsrIdAuthInfo(const RSVP_NBR_S *nbr, uint32_t *isPeer, const RSVP_CFG_AUTH_S **auth,
                                          uint32_t *result, RSVP_LOCAL_DATA_S *local);
// The neighbour at the interface, for these two. Where there is none, 'stranger' is filled to stand in for it, so that
// a packet can be judged or signed before anything is created.
const RSVP_NBR_S *RSVP_NbrOrStranger(const RSVP_NBR_KEY_S &key, uint32_t ifIndex, RSVP_NBR_S *stranger,
                                     RSVP_LOCAL_DATA_S *local);

// Sending with a digest
void RSVP_InitAddrSendAuthInfo(RSVP_ADDR_S *addr,
                               RSVP_LOCAL_DATA_S *local); // a new key identifier, numbers from now on
uint32_t RSVP_GetSendAuthKeyId(const RSVP_ADDR_S *sendAddr, const RSVP_CFG_AUTH_S *auth, uint8_t *keyId,
                               RSVP_LOCAL_DATA_S *local);                             // 6 bytes, zeroed by the caller
uint32_t RSVP_GetAuthDigstLen(const RSVP_CFG_AUTH_S *auth, RSVP_LOCAL_DATA_S *local); // 0: none can be had
// Into the packet's INTEGRITY. A digest that cannot be computed stays zero, and the result is RSVP_ERR.
uint32_t RSVP_CalcDigest(const RSVP_CFG_AUTH_S *auth, const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);

// The digests alone
// By whatever is configured: RSVP_GetAuthDigstLen bytes into 'digest', which has room for RSVP_DIGEST_MAX.
uint32_t RSVP_CalcDigestOver(const RSVP_CFG_AUTH_S *auth, const uint8_t *message, uint32_t length, uint8_t *digest,
                             RSVP_LOCAL_DATA_S *local);
bool RSVP_IsSameDigest(const uint8_t *a, const uint8_t *b, uint32_t length); // takes the same time for all differences
uint32_t RSVP_CalcByHmacMd5(const uint8_t *message, uint32_t length, const char *key, uint32_t keyLength,
                            uint8_t *digest,
                            RSVP_LOCAL_DATA_S *local); // 16 bytes
uint32_t RSVP_KeyChComputeMac(const uint8_t *message, uint32_t length, uint16_t keychainId, uint8_t *mac,
                              RSVP_LOCAL_DATA_S *local); // up to RSVP_DIGEST_MAX bytes, by the key that sends now
uint32_t RSVP_GetKeyChActiveKeyIdInfo(uint16_t keychainId, KEYCH_KEY_S *key, RSVP_LOCAL_DATA_S *local);
