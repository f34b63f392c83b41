// Integrity of RSVP messages (RFC 2747): which configuration applies to a neighbour, the key identifiers and sequence
// numbers of what is sent, and the digest itself, by a configured key or by a keychain.
#pragma once
#include "include/rsvp_fwd.h"

struct KEYCH_KEY_S;

inline constexpr uint32_t RSVP_DIGEST_MAX = 64; // bytes

uint32_t RSVP_KeyChInit(RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyKeyChainTree(RSVP_LOCAL_DATA_S *local);

void RSVP_DerefrKeychain(uint16_t keychainId, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteNbrAuth(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local); // frees and clears nbr->recvAuth

// The configuration that applies to a neighbour; null when there is none. 'isPeer', which may be null, gets 1 when it
// is that of a configured peer. RSVP_ERR: that cannot be told yet.
uint32_t RSVP_GetMatchingAuthInfo(const RSVP_NBR_S *nbr, const RSVP_CFG_AUTH_S **auth, uint32_t *isPeer,
                                  uint32_t skipsInterface, RSVP_LOCAL_DATA_S *local);
// Its second half, for a neighbour whose own address is no peer: a peer may be configured by its node identifier.
// 1: the interface decides; else 'result' is what the first gives back.
uint32_t RSVP_GetMatchingNbrLsrIdAuthInfo(const RSVP_NBR_S *nbr, uint32_t *isPeer, const RSVP_CFG_AUTH_S **auth,
                                          uint32_t *result, RSVP_LOCAL_DATA_S *local);

// Sending with a digest
void RSVP_InitAddrSendAuthInfo(RSVP_ADDR_S *addr,
                               RSVP_LOCAL_DATA_S *local); // a new key identifier, numbers from now on
uint32_t RSVP_GetSendAuthKeyId(const RSVP_ADDR_S *sendAddr, const RSVP_CFG_AUTH_S *auth, uint8_t *keyId,
                               RSVP_LOCAL_DATA_S *local);                             // 6 bytes, zeroed by the caller
uint32_t RSVP_GetAuthDigstLen(const RSVP_CFG_AUTH_S *auth, RSVP_LOCAL_DATA_S *local); // 0: none can be had
enum : uint32_t {                                                                     // what a digest is for
    RSVP_DIGEST_INTEGRITY = 0,
    RSVP_DIGEST_COOKIE = 1, // of a Challenge
};
// Into the packet, where its INTEGRITY or CHALLENGE stands behind the common header. A digest that cannot be computed
// stays zero, and the receiver drops the packet.
void RSVP_CalcDigest(const RSVP_CFG_AUTH_S *auth, const RSVP_PKT_INFO_S *pkt, uint32_t purpose,
                     RSVP_LOCAL_DATA_S *local);

// The digests alone
void RSVP_CalcByHmacMd5(const uint8_t *message, uint32_t length, const char *key, uint32_t keyLength, uint8_t *digest,
                        RSVP_LOCAL_DATA_S *local); // 16 bytes
uint32_t RSVP_KeyChComputeMac(const uint8_t *message, uint32_t length, uint16_t keychainId, uint8_t *mac,
                              RSVP_LOCAL_DATA_S *local); // up to RSVP_DIGEST_MAX bytes, by the key that sends now
uint32_t RSVP_GetKeyChActiveKeyIdInfo(uint16_t keychainId, KEYCH_KEY_S *key, RSVP_LOCAL_DATA_S *local);

// Integrity of a received packet. Everything but RSVP_OK drops it. 'ifEntry' may be null.
uint32_t RSVP_NmProcAuthMsg(RSVP_PKT_INFO_S *pkt, RSVP_MSG_PART_S *part, RSVP_IFENTRY_S *ifEntry,
                            RSVP_LOCAL_DATA_S *local);
// Sends the Response or Challenge that has waited for the neighbour's node identifier.
uint32_t RSVP_ContinueAuthProcess(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
