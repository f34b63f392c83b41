/*
 * Computes and checks the digest that protects diagnosis messages. The key comes from the
 * authentication peer configured for an address, and both directions use the same lookup and the
 * same computation. On receipt, the digest record must come first; the digest is recomputed over a
 * copy of the message in which that record is zeroed, then compared.
 */
#include "basic/distributed/rsvp_bas_dix_auth.h"

#include <algorithm>

#include "basic/distributed/rsvp_bas_dix_decode.h"
#include "basic/distributed/rsvp_bas_dix_msg.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_auth.h"
#include "include/rsvp_type_nbr.h"

static constexpr RSVP_SOURCE_S kSource{1207, "rsvp_bas_dix_auth"};

const RSVP_CFG_AUTH_S *RSVP_FindDixAuth(uint32_t address, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_NBR_S *peer = local->reliable.authPeerCount != 0 ? RSVP_FindAuthPeer(address, local) : nullptr;
    return peer ? peer->cfgAuth : nullptr;
}

uint32_t RSVP_IsNeedAddAuthInfo(const uint32_t *address, RSVP_LOCAL_DATA_S *local)
{
    return !RSVP_AnyNull({address, local}) && RSVP_FindDixAuth(*address, local) != nullptr;
}

// A digest longer than the buffers of RSVP_DIX_DIGEST_MAX bytes is treated as unavailable, which
// keeps the writes into them within bounds.
uint32_t RSVP_GetDixDigestLength(const RSVP_CFG_AUTH_S *auth, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t length = RSVP_GetAuthDigstLen(auth, local);
    return length <= RSVP_DIX_DIGEST_MAX ? length : 0;
}

uint32_t RSVP_GetAuthDigest(const uint8_t *msg, uint32_t length, const RSVP_CFG_AUTH_S *auth, uint8_t *digest,
                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, auth, digest, local}))
        return 0;
    const uint32_t digestLength = RSVP_GetDixDigestLength(auth, local);
    return digestLength != 0 && RSVP_CalcDigestOver(auth, msg, length, digest, local) == RSVP_OK ? digestLength : 0;
}

uint32_t RSVP_CheckAuthInfoInDixDiagInfoMsg(const uint8_t *msg, uint32_t length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    uint32_t sender = 0;
    // This is only the address that the message claims; it selects the key against which the claim
    // is then tested.
    if (RSVP_GetDiagInfoSendAddr(msg, length, &sender, local) != RSVP_OK)
        return RSVP_ERR;
    const RSVP_CFG_AUTH_S *auth = RSVP_FindDixAuth(sender, local);
    RSVP_READER_S in = RSVP_DixRecords(msg, length);
    RSVP_DIX_RECORD_S first{};
    if (RSVP_NextDixRecord(in, first) != RSVP_STEP_PART)
        return RSVP_ERR;
    const bool isSigned = first.type == RSVP_DIXREC_DIGEST;
    if (!auth)
        return isSigned ? RSVP_ERR : RSVP_OK;
    if (!isSigned)
        return RSVP_FAIL("The Tlv[%u] Type Is Not Auth[%u]", first.type, uint32_t{RSVP_DIXREC_DIGEST});
    // Excluding 0 matters: with no digest to be had, two empty digests would otherwise agree.
    if (first.length == 0 || first.length != RSVP_GetDixDigestLength(auth, local))
        return RSVP_ERR;

    auto *copy = RSVP_NewArray<uint8_t>(RSVP_MEM_LOG, length, local);
    if (RSVP_AnyNull({copy}))
        return RSVP_ERR;
    std::copy_n(msg, length, copy);
    const uint8_t *digestRecord = first.value.next - RSVP_DIX_RECORD_HEAD;
    // Clears header and value of the record, at the same offset in the copy as in the message. The
    // received bytes stay intact for the comparison below.
    std::fill_n(copy + (digestRecord - msg), RSVP_DIX_RECORD_HEAD + first.length, uint8_t{0});
    uint8_t digest[RSVP_DIX_DIGEST_MAX] = {};
    const bool isGenuine = RSVP_GetAuthDigest(copy, length, auth, digest, local) == first.length &&
                           RSVP_IsSameDigest(digest, first.value.next, first.length);
    RSVP_Free(&copy, local);
    return isGenuine ? RSVP_OK : RSVP_ERR;
}
