// Integrity of RSVP messages: keys, keychains, sequence numbers.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_KeyChInit(RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyKeyChainTree(RSVP_LOCAL_DATA_S *local);

void RSVP_DerefrKeychain(uint16_t keychainId, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteNbrAuth(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local); // frees and clears nbr->recvAuth

// Sending with a digest
uint32_t RSVP_GetSendAuthKeyId(const RSVP_ADDR_S *sendAddr, const RSVP_CFG_AUTH_S *auth, uint8_t *keyId,
                               RSVP_LOCAL_DATA_S *local); // 6 bytes
uint32_t RSVP_GetAuthDigstLen(const RSVP_CFG_AUTH_S *auth, RSVP_LOCAL_DATA_S *local);
enum : uint32_t { // what a digest is for
    RSVP_DIGEST_INTEGRITY = 0,
    RSVP_DIGEST_COOKIE = 1,
};
void RSVP_CalcDigest(const RSVP_CFG_AUTH_S *auth, const RSVP_PKT_INFO_S *pkt, uint32_t purpose,
                     RSVP_LOCAL_DATA_S *local); // into the packet

// The configuration that applies to a neighbour; null when there is none. 'isPeer', which may be null, gets 1 when it
// is that of a configured peer. RSVP_ERR: that cannot be told yet.
uint32_t RSVP_GetMatchingAuthInfo(const RSVP_NBR_S *nbr, const RSVP_CFG_AUTH_S **auth, uint32_t *isPeer,
                                  uint32_t skipsInterface, RSVP_LOCAL_DATA_S *local);
// Integrity of a received packet. Everything but RSVP_OK drops it. 'ifEntry' may be null.
uint32_t RSVP_NmProcAuthMsg(RSVP_PKT_INFO_S *pkt, RSVP_MSG_PART_S *part, RSVP_IFENTRY_S *ifEntry,
                            RSVP_LOCAL_DATA_S *local);
