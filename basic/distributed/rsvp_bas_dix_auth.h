// The digest of diagnosis information: between this router and those for which a manual peer with a key is configured.
#pragma once
#include "core/reliable/rsvp_cor_auth.h"
#include "include/rsvp_fwd.h"

inline constexpr uint32_t RSVP_DIX_DIGEST_MAX = RSVP_DIGEST_MAX;

uint32_t RSVP_IsNeedAddAuthInfo(const uint32_t *address, RSVP_LOCAL_DATA_S *local);      // 1: messages carry a digest
const RSVP_CFG_AUTH_S *RSVP_FindDixAuth(uint32_t address, RSVP_LOCAL_DATA_S *local);     // null: none
uint32_t RSVP_GetDixDigestLength(const RSVP_CFG_AUTH_S *auth, RSVP_LOCAL_DATA_S *local); // 0: none can be had
// Into 'digest', which has room for RSVP_DIX_DIGEST_MAX bytes. Returns its length; 0 when it cannot be computed.
uint32_t RSVP_GetAuthDigest(const uint8_t *msg, uint32_t length, const RSVP_CFG_AUTH_S *auth, uint8_t *digest,
                            RSVP_LOCAL_DATA_S *local);
// Whether a received message comes from the router that it names. A digest that nobody asked for refuses it, too.
uint32_t RSVP_CheckAuthInfoInDixDiagInfoMsg(const uint8_t *msg, uint32_t length, RSVP_LOCAL_DATA_S *local);
