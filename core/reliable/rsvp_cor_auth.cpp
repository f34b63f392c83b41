/*
 * Finds the authentication configuration for a neighbour and produces the key identifier and
 * digest that go with it. The lookup tries a configured peer by address, then by node identifier,
 * and then the interface. The configuration's mode then selects the path: a configured key is
 * decrypted and used for HMAC-MD5, while a keychain is asked for its active send key, which also
 * fixes algorithm and length. RSVP_CalcDigest joins these steps on a whole packet. Keychain calls
 * go through the library handle in local->reliable, so RSVP_KeyChInit has to succeed before they
 * are used.
 */
#include "core/reliable/rsvp_cor_auth.h"

#include <algorithm>
#include <cstring>

#include "basic/model/rsvp_bas_data_nbr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_auth.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_packet.h"
#include "include/rsvp_wire.h"
#include "platform/calendar.h"
#include "platform/secrets.h"

static constexpr RSVP_SOURCE_S kSource{1046, "rsvp_cor_auth"};

uint32_t RSVP_KeyChInit(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    const KEYCH_PARAM_S param{
        .pid = local->RsvpPid,
        .cid = local->RsvpCid,
        .memory = local->frame.memHandles[RSVP_MEM_AUTH],
        .timers = local->frame.timerInst,
        .local = local,
        .allOnes = 0xFFFFFFFF,
        .partition = local->frame.memPartition,
    };
    // The library writes its handle into keychainLib, and the later KEYCH calls pass that handle.
    // Its memory and timers come from this instance's own frame.
    uint32_t ret = KEYCH_Initialize(&param, &local->reliable.keychainLib);
    return ret == RSVP_OK ? RSVP_OK : RSVP_FAIL("Init keychain failed!(retcode = %d)", ret);
}

// Which configuration applies

// A configured peer is a neighbour without a local address.
const RSVP_NBR_S *RSVP_FindAuthPeer(uint32_t address, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kNoLocalAddr = 0;
    // Zero as the local half of the key selects the manual entry, not a neighbour learnt on an
    // interface with the same address. A peer without a key or keychain yields null, just like an
    // unknown address.
    const RSVP_NBR_S *peer = RSVP_GetNbr(&kNoLocalAddr, &address, local);
    return peer && peer->cfgAuth ? peer : nullptr;
}

uint32_t RSVP_GetMatchingNbrLsrIdAuthInfo(const RSVP_NBR_S *nbr, uint32_t *isPeer, const RSVP_CFG_AUTH_S **auth,
                                          uint32_t *result, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, isPeer, auth, result, local}))
        return 0;
    *result = RSVP_OK;
    // With the node identifier known, the question is settled at once: a peer configured by it
    // wins, otherwise the interface decides.
    if (nbr->NbrNodeId != 0) {
        const RSVP_NBR_S *peer = RSVP_FindAuthPeer(nbr->NbrNodeId, local);
        if (!peer)
            return 1;
        *auth = peer->cfgAuth;
        *isPeer = 1;
        return 0;
    }
    // Returns 0 with 'result' still RSVP_OK and 'auth' untouched, so the search ends here without
    // a configuration and the interface is not asked.
    if (nbr->key.localAddr == 0) {
        RSVP_TRACE(RSVP_DBG_AUTH,
                   "There is peer auth cfg, but local addr is invalid, NBR(0x%x, 0x%x), so no need continue auth "
                   "process.",
                   nbr->key.localAddr, nbr->key.nbrAddr);
        return 0;
    }
    // The identifier will not be had, so waiting for it is pointless and the interface decides.
    if (nbr->isNodeIdUnavailable != 0) {
        RSVP_TRACE(RSVP_DBG_AUTH,
                   "There is peer auth cfg, but can't get NBR(0x%x, 0x%x) node id, so need continue if auth process.",
                   nbr->key.localAddr, nbr->key.nbrAddr);
        return 1;
    }
    // The identifier may still arrive and may turn out to be that of a peer. The error tells the
    // caller that the answer is open, which is different from RSVP_OK with no configuration.
    RSVP_TRACE(RSVP_DBG_AUTH,
               "There is peer auth cfg, and NBR(0x%x, 0x%x) have no lsr-id info yet, can't get auth info.",
               nbr->key.localAddr, nbr->key.nbrAddr);
    *result = RSVP_ERR;
    return 0;
}

uint32_t RSVP_GetMatchingAuthInfo(const RSVP_NBR_S *nbr, const RSVP_CFG_AUTH_S **auth, uint32_t *isPeer,
                                  uint32_t skipsInterface, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({auth, local}))
        return RSVP_ERR;
    uint32_t ignored = 0;
    isPeer = isPeer ? isPeer : &ignored;
    *auth = nullptr;
    *isPeer = 0;
    // Both outputs are already reset, so no neighbour means no configuration, and that is not an
    // error.
    if (!nbr)
        return RSVP_OK;

    // Without configured peers both peer lookups are skipped, and a missing node identifier cannot
    // hold up the answer. The count is kept by Open and FallBackOrClose in the configuration code.
    if (local->reliable.authPeerCount != 0) {
        const RSVP_NBR_S *peer = RSVP_FindAuthPeer(nbr->key.nbrAddr, local);
        // The type matters because RSVP_UndoConfigPeer turns a peer back to learnt before its
        // configuration is taken away.
        if (peer && peer->nbrType == RSVP_NBR_CONFIGURED) {
            *auth = peer->cfgAuth;
            *isPeer = 1;
            return RSVP_OK;
        }
        uint32_t result = RSVP_OK;
        // Zero means settled, whether with a peer's configuration, with none, or with RSVP_ERR for
        // a neighbour whose node identifier is still awaited. With 1 the interface is tried next.
        if (RSVP_GetMatchingNbrLsrIdAuthInfo(nbr, isPeer, auth, &result, local) == 0)
            return result;
    }
    // The caller wants peers alone; 'auth' is still null at this point.
    if (skipsInterface != 0)
        return RSVP_OK;
    const RSVP_IFENTRY_S *ifEntry = RSVP_TreeFind(local->interface.ifTree, nbr->ifIndex);
    if (ifEntry && ifEntry->isAuthConfigured != 0)
        *auth = ifEntry->pstCfgAutu;
    return RSVP_OK;
}

const RSVP_NBR_S *RSVP_NbrOrStranger(const RSVP_NBR_KEY_S &key, uint32_t ifIndex, RSVP_NBR_S *stranger,
                                     RSVP_LOCAL_DATA_S *local)
{
    // The lookup knows only the two addresses, so the interface has to be compared separately. The
    // result points either to the stored neighbour or to the caller's 'stranger', so it must not
    // outlive that one.
    const RSVP_NBR_S *nbr = RSVP_GetNbr(&key.localAddr, &key.nbrAddr, local);
    if (nbr && nbr->ifIndex == ifIndex)
        return nbr;
    *stranger = {.key = key, .ifIndex = ifIndex};
    // What is known of the node identifier is carried over, so that RSVP_GetMatchingAuthInfo can
    // still find a peer configured by it for the same addresses on another interface.
    if (nbr) { // unnumbered interfaces share their address
        stranger->NbrNodeId = nbr->NbrNodeId;
        stranger->isNodeIdUnavailable = nbr->isNodeIdUnavailable;
    }
    return stranger;
}

// What a local address sends

void RSVP_InitAddrSendAuthInfo(RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local)
{
    uint16_t random = 0;
    // Without a random number the address keeps its former key identifier and sequence numbers.
    if (RSVP_AnyNull({addr, local}) || CRYPT_random(&random, sizeof(random)) != 0)
        return;
    // Scales the 16-bit random value to 0 through 32767: 65535 gives 32767, and 0 gives 0. The
    // largest product, 65535 * 32767, still fits in 32 bits.
    uint32_t origin = uint32_t{random} * 32767 / 65535;
    uint32_t now = 0;
    uint32_t microseconds = 0;
    ZIB_GetSystemTime(&now, &microseconds);
    addr->authSeqHigh = now != 0 ? now >> 2 : origin; // above all numbers that were used before a restart
    addr->authSeqLow = 0;
    RSVP_TRACE(RSVP_DBG_AUTH, "auth origin id %u, time stamp high %u low %u, seq high %u seq low %u", origin, 0u, now,
               addr->authSeqHigh, addr->authSeqLow);

    // The six bytes are the random origin, then the low half of the address, then its high half.
    // For address 0x0A000001 the last two fields are 0x0001 and 0x0A00.
    RSVP_WRITER_S io{addr->authKeyId, addr->authKeyId + sizeof(addr->authKeyId), true};
    uint32_t addressHigh = addr->address >> 16;
    WIRE_U16(origin);
    WIRE_U16(addr->address);
    WIRE_U16(addressHigh);
}

uint32_t RSVP_GetKeyChActiveKeyIdInfo(uint16_t keychainId, KEYCH_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kCompatibleLength = 16;
    static constexpr uint32_t kFullLength = 32;
    if (RSVP_AnyNull({key, local}))
        return RSVP_ERR;
    void *keychains = local->reliable.keychainLib;
    uint32_t ret = KEYCH_GetActiveSendKeyIdInfo(keychains, keychainId, key);
    if (ret != RSVP_OK)
        return RSVP_FAIL("Keychain get active send keyid failed! (returnCode = %u)", ret);
    // For the two SHA-256 algorithms the length depends on the keychain's compatibility setting:
    // 16 bytes when it is on, 32 when not. Other algorithms keep the length that the library
    // filled in. Length and digest both rely on this method, so they follow the same rule.
    if (key->algorithm == KEYCH_HMAC_SHA256 || key->algorithm == KEYCH_HMAC_SHA256_B)
        key->macLen = KEYCH_IsAlgoCompatibleEnable(keychains, keychainId) == 1 ? kCompatibleLength : kFullLength;
    return RSVP_OK;
}

uint32_t RSVP_GetSendAuthKeyId(const RSVP_ADDR_S *sendAddr, const RSVP_CFG_AUTH_S *auth, uint8_t *keyId,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({sendAddr, auth, keyId, local}))
        return RSVP_ERR;
    // A configured key uses the six bytes made by RSVP_InitAddrSendAuthInfo, which must have run
    // for this address before.
    if (auth->mode == RSVP_AUTH_MODE_KEY) {
        std::memcpy(keyId, sendAddr->authKeyId, sizeof(sendAddr->authKeyId));
        return RSVP_OK;
    }
    // A configuration with neither key nor keychain has no identifier to send.
    if (auth->mode != RSVP_AUTH_MODE_KEYCHAIN)
        return RSVP_ERR;
    KEYCH_KEY_S key{};
    uint32_t ret = KEYCH_GetActiveSendKeyIdInfo(local->reliable.keychainLib, auth->keychainId, &key);
    if (ret != RSVP_OK)
        return RSVP_FAIL("Get keychain send key(KCid = %u) failed!(retcode = %d)", auth->keychainId, ret);
    // The 16-bit key id takes the last two of the six bytes. The first four are not written, which
    // is why the caller has to zero them.
    RSVP_WRITER_S io{keyId + 4, keyId + 6, true};
    WIRE_U16(key.keyId);
    return RSVP_OK;
}

uint32_t RSVP_GetAuthDigstLen(const RSVP_CFG_AUTH_S *auth, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kHmacMd5Length = 16;
    if (!auth)
        return 0;
    // Mode 0 gets 16 here as well; it is RSVP_CalcDigestOver that refuses it.
    if (auth->mode != RSVP_AUTH_MODE_KEYCHAIN)
        return kHmacMd5Length;
    KEYCH_KEY_S key{};
    // A keychain without an active send key gives 0, which RSVP_CalcDigest turns into an error
    // before it touches the packet.
    return RSVP_GetKeyChActiveKeyIdInfo(auth->keychainId, &key, local) == RSVP_OK ? key.macLen : 0;
}

// Digests

uint32_t RSVP_CalcByHmacMd5(const uint8_t *message, uint32_t length, const char *key, uint32_t keyLength,
                            uint8_t *digest, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({message, key, digest, local}))
        return RSVP_ERR;
    // The expected size is fetched beforehand to check the final result against it, so a digest of
    // another length counts as a failure.
    uint32_t digestLength = CRYPT_HMAC_size(CRYPT_HMAC_MD5);
    RSVP_TRACE(RSVP_DBG_OBJECT, "RSVP_AUTH: Get macLen %u.", digestLength);
    CRYPT_HMAC_CTX hmac;
    if (CRYPT_hmacInit(&hmac, CRYPT_HMAC_MD5, key, keyLength) != 0) {
        RSVP_TRACE(RSVP_DBG_OBJECT, "RSVP_AUTH: hmacInit failed.");
        return RSVP_ERR;
    }
    if (CRYPT_hmacUpdate(&hmac, message, length) != 0) {
        RSVP_TRACE(RSVP_DBG_OBJECT, "RSVP_AUTH: hmacUpdate failed.");
        return RSVP_ERR;
    }
    uint32_t written = 0;
    if (CRYPT_hmacFinal(&hmac, digest, &written) != 0 || written != digestLength) {
        RSVP_TRACE(RSVP_DBG_OBJECT, "RSVP_AUTH: hmacFinal failed, outMACLen %u.", written);
        return RSVP_ERR;
    }
    return RSVP_OK;
}

uint32_t RSVP_KeyChComputeMac(const uint8_t *message, uint32_t length, uint16_t keychainId, uint8_t *mac,
                              RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({message, mac, local}))
        return RSVP_ERR;
    KEYCH_KEY_S key{};
    uint32_t ret = RSVP_GetKeyChActiveKeyIdInfo(keychainId, &key, local);
    if (ret != RSVP_OK)
        return RSVP_FAIL("Keychain get active send keyid failed! (returnCode = %u)", ret);
    RSVP_TRACE(RSVP_DBG_AUTH, "Active Key Id Info: KcId = %u, KeyId = %u, Algorithm = %u, MacLen = %u", keychainId,
               key.keyId, key.algorithm, key.macLen);
    // Checked before the library writes, since 'mac' is filled with macLen bytes and callers
    // provide RSVP_DIGEST_MAX.
    if (key.macLen > RSVP_DIGEST_MAX) // more than a caller has room for
        return RSVP_ERR;

    // The MAC is made with exactly the key id and algorithm that were just reported active, over
    // the message as a single segment.
    const KEYCH_REF_S ref{keychainId, key.keyId, key.algorithm, 0};
    const SEG_S segment{message, length};
    const SEG_LIST_S data{1, &segment};
    ret = KEYCH_ComputeMac(local->reliable.keychainLib, &ref, &data, mac, key.macLen, key.algorithm, 1, 0);
    return ret == RSVP_OK ? RSVP_OK : RSVP_FAIL("Keychain compute mac failed! (returnCode = %u)", ret);
}

// The text that a digest is made with. It lives on the stack alone, and is wiped there.
struct DIGEST_KEY_S {
    // As large as the stored, encrypted text, from which it is decrypted.
    char text[sizeof(RSVP_CFG_AUTH_S::keyText)] = {};

    DIGEST_KEY_S() = default;
    // Copying is ruled out so that no second plain text can arise outside the reach of this
    // destructor.
    DIGEST_KEY_S(const DIGEST_KEY_S &) = delete;
    DIGEST_KEY_S &operator=(const DIGEST_KEY_S &) = delete;
    // explicit_bzero is not optimised away, as a plain memset on a dying object may be. Being in
    // the destructor, it also covers the early return after a failed decryption.
    ~DIGEST_KEY_S() { explicit_bzero(text, sizeof(text)); }
};

static uint32_t CalcByKey(const RSVP_CFG_AUTH_S *auth, const uint8_t *message, uint32_t length, uint8_t *digest,
                          RSVP_LOCAL_DATA_S *local)
{
    DIGEST_KEY_S key;
    if (QOD_CRYPT_Decrypt_Sec(auth->keyText, sizeof(auth->keyText), key.text, sizeof(key.text), 1, CRYPT_LABEL_AUTH) !=
        0) {
        RSVP_TRACE(RSVP_DBG_OBJECT, "RSVP_AUTH: Get AuthKey failed!");
        return RSVP_ERR;
    }
    // The key's length runs to its first zero byte, not over the whole buffer. The key is wiped
    // after the HMAC call has returned.
    return RSVP_CalcByHmacMd5(message, length, key.text, static_cast<uint32_t>(std::strlen(key.text)), digest, local);
}

uint32_t RSVP_CalcDigestOver(const RSVP_CFG_AUTH_S *auth, const uint8_t *message, uint32_t length, uint8_t *digest,
                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({auth, message, digest, local}))
        return RSVP_ERR;
    // The mode was settled by ChooseMode when the configuration changed; the value 0, for neither
    // key nor keychain, ends in the default case.
    switch (auth->mode) {
    case RSVP_AUTH_MODE_KEY:
        return CalcByKey(auth, message, length, digest, local);
    case RSVP_AUTH_MODE_KEYCHAIN:
        return RSVP_KeyChComputeMac(message, length, auth->keychainId, digest, local);
    default:
        return RSVP_ERR;
    }
}

bool RSVP_IsSameDigest(const uint8_t *a, const uint8_t *b, uint32_t length)
{
    // The loop has no early exit, and volatile keeps the compiler from adding one, so the time
    // does not show where the first differing byte is.
    volatile uint8_t difference = 0;
    for (uint32_t i = 0; i < length; i++)
        difference = static_cast<uint8_t>(difference | (a[i] ^ b[i]));
    return difference == 0;
}

uint32_t RSVP_CalcDigest(const RSVP_CFG_AUTH_S *auth, const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({auth, pkt, local}) || RSVP_AnyNull({pkt->pucPkt}))
        return RSVP_ERR;
    const uint32_t digestLength = RSVP_GetAuthDigstLen(auth, local);
    // The digest must lie wholly inside the packet. With a 20-byte IP header and a 16-byte digest,
    // the packet needs at least 20 + 28 + 16 = 64 bytes.
    if (digestLength == 0 || digestLength > RSVP_DIGEST_MAX ||
        pkt->usPktLen < pkt->usIpHdrLen + RSVP_DIGEST_AT + digestLength)
        return RSVP_ERR;

    uint8_t *message = pkt->pucPkt + pkt->usIpHdrLen;
    const auto length = static_cast<uint32_t>(pkt->usPktLen - pkt->usIpHdrLen);
    // The digest covers its own field, which has to be zero during the computation, so it is
    // cleared first and filled in last. The IP header is not covered.
    std::fill_n(message + RSVP_DIGEST_AT, digestLength, uint8_t{0});
    // Computed into a local buffer, because the message is being read meanwhile and must stay
    // unchanged; after a failure the packet keeps its zeroes.
    uint8_t digest[RSVP_DIGEST_MAX] = {};
    const uint32_t ret = RSVP_CalcDigestOver(auth, message, length, digest, local);
    if (ret == RSVP_OK)
        std::copy_n(digest, digestLength, message + RSVP_DIGEST_AT);
    return ret;
}
