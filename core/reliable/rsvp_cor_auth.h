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
