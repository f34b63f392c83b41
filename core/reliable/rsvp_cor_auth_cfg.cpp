// The keys of interfaces and of manual peers, which are neighbours without a local address. A configuration holds a
// key, a keychain or both: the keychain then decides, and each stays when the other is removed. With neither it lets no
// packet pass until it is removed.
#include "core/reliable/rsvp_cor_auth_cfg.h"

#include <algorithm>
#include <cstring>

#include "basic/model/rsvp_bas_data_nbr.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/reliable/rsvp_cor_auth_state.h"
#include "include/rsvp_config_record.h"
#include "include/rsvp_count.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_log.h"
#include "include/rsvp_time.h"
#include "include/rsvp_type_auth.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_nbr.h"
#include "platform/config.h"
#include "platform/secrets.h"

static constexpr RSVP_SOURCE_S kSource{1044, "rsvp_cor_auth_cfg"};

static constexpr uint32_t kNoLocalAddr = 0;

// Keychains in use

uint32_t RSVP_RefrKeychain(uint16_t keychainId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    // One node for each keychain counts the configurations that use it, so the library is asked to
    // create it for the first user only. When the count cannot go up, the call fails and the
    // caller holds no reference.
    if (RSVP_KEYCHAIN_NODE_S *used = RSVP_TreeFind(local->reliable.keychainTree, keychainId))
        return RSVP_CountUp(used->references) ? RSVP_OK : RSVP_ERR;
    // The node is allocated ahead of the library call, so a memory shortage leaves nothing to undo
    // there. If the library refuses, the node is freed before the tree has seen it.
    auto *node = RSVP_New<RSVP_KEYCHAIN_NODE_S>(RSVP_MEM_AUTH, local);
    if (!node) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_AUTH: Malloc keychain refr cb failed!");
        return RSVP_NO_MEMORY;
    }
    if (uint32_t ret = KEYCH_CreateConfig(local->reliable.keychainLib, local->VrId, keychainId); ret != RSVP_OK) {
        RSVP_Free(&node, local);
        return ret;
    }
    node->keychain = keychainId;
    node->references = 1;
    RSVP_TreeInsert(local->reliable.keychainTree, node);
    return RSVP_OK;
}

void RSVP_DerefrKeychain(uint16_t keychainId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_KEYCHAIN_NODE_S *node = RSVP_TreeFind(local->reliable.keychainTree, keychainId);
    // An id without a node is ignored. SetKeychain and RemoveKeychain count on this when a
    // configuration had no keychain and they pass its 0.
    if (!node || --node->references != 0)
        return;
    // The last user is gone, so the library's configuration and the node go together; a later
    // RSVP_RefrKeychain starts afresh.
    KEYCH_DeleteConfig(local->reliable.keychainLib, keychainId);
    RSVP_TreeRemove(local->reliable.keychainTree, node);
    RSVP_Free(&node, local);
}

void RSVP_DestroyKeyChainTree(RSVP_LOCAL_DATA_S *local)
{
    // Reference counts are not looked at here: the nodes go whatever their number of users.
    if (!RSVP_AnyNull({local}))
        RSVP_FreeAll(local->reliable.keychainTree, local);
}

// What interfaces and peers have in common

struct OWNER_S { // of a configuration
    // References to the owner's own fields, so what the helpers below assign lands in the
    // interface or peer itself. An OWNER_S can therefore be passed by value, but must not outlive
    // its owner.
    RSVP_CFG_AUTH_S *&auth;
    // Kept in step with 'auth': 1 from Open on, 0 once FallBackOrClose has released the
    // configuration. For interfaces, RSVP_GetMatchingAuthInfo tests this flag before it uses the
    // pointer.
    uint8_t &isConfigured;
    // Tells whether the configuration counts in authPeerCount.
    bool isPeer;
};
static OWNER_S OwnerOf(RSVP_IFENTRY_S *ifEntry)
{
    return {ifEntry->pstCfgAutu, ifEntry->isAuthConfigured, false};
}
static OWNER_S OwnerOf(RSVP_NBR_S *peer)
{
    return {peer->cfgAuth, peer->isAuthConfigured, true};
}

// False when memory is short.
static bool Open(OWNER_S owner, RSVP_LOCAL_DATA_S *local)
{
    // Key and keychain share one configuration, so the second of them finds it open. This also
    // keeps a peer from being counted twice.
    if (owner.auth)
        return true;
    owner.auth = RSVP_New<RSVP_CFG_AUTH_S>(RSVP_MEM_AUTH, local);
    if (!owner.auth)
        return false;
    // Defaults for a configuration that is opened by a keychain, since SetKeychain sets neither
    // window nor lifetime. A key request overwrites them through RecordCommon.
    owner.auth->windowSize = 1;
    owner.auth->uiAuthLifeTime = RSVP_AUTH_DEFAULT_LIFETIME_MS;
    owner.isConfigured = 1;
    // While this count is zero, RSVP_GetMatchingAuthInfo does not look for peers at all, so each
    // opened peer configuration has to be in it.
    if (owner.isPeer)
        RSVP_CountUp(local->reliable.authPeerCount);
    return true;
}

// Never by the empty key, which everybody has.
static void ChooseMode(RSVP_CFG_AUTH_S *auth)
{
    // With keychain 7 and a key text both present, the keychain is chosen. Once it is removed,
    // keychainId is 0 and the key takes over; with the key gone too the mode becomes 0, for which
    // RSVP_CalcDigestOver computes nothing.
    if (auth->keychainId != 0)
        auth->mode = RSVP_AUTH_MODE_KEYCHAIN;
    else
        auth->mode = auth->keyText[0] != '\0' ? uint8_t{RSVP_AUTH_MODE_KEY} : uint8_t{0};
}

// After a key or keychain has been removed.
static void FallBackOrClose(OWNER_S owner, RSVP_LOCAL_DATA_S *local)
{
    // The removed part must already be cleared, because the choice is made from what the
    // configuration still holds. If something is left, it stays open and keeps its window,
    // lifetime and handshake.
    ChooseMode(owner.auth);
    if (owner.auth->mode != 0)
        return;
    // Undoes what Open did: release, flag and, for peers, the count. If the count were left out,
    // peer lookups would go on with no peer configured.
    RSVP_ReleaseCfgAuth(&owner.auth, local);
    owner.isConfigured = 0;
    if (owner.isPeer)
        RSVP_CountDown(local->reliable.authPeerCount);
}

static void RemoveKey(OWNER_S owner, RSVP_LOCAL_DATA_S *local)
{
    // Wipes the stored text, and also makes its first byte zero, which is how ChooseMode sees that
    // there is no key. A keychain stays in force.
    explicit_bzero(owner.auth->keyText, sizeof(owner.auth->keyText));
    FallBackOrClose(owner, local);
}

static void RemoveKeychain(OWNER_S owner, RSVP_LOCAL_DATA_S *local)
{
    // The reference is returned while the id is still known; the id then becomes 0 so that
    // ChooseMode passes over the keychain. If the configuration had a key alone, this changes
    // nothing and the key stays.
    RSVP_DerefrKeychain(owner.auth->keychainId, local);
    owner.auth->keychainId = 0;
    FallBackOrClose(owner, local);
}

static uint32_t SetKeychain(RSVP_CFG_AUTH_S *auth, uint32_t operation, uint16_t keychainId, RSVP_LOCAL_DATA_S *local)
{
    // The configuration already holds its reference, so naming the same keychain again must not
    // count it a second time. A refresh makes the library update it; other operations have nothing
    // to do.
    if (keychainId == auth->keychainId)
        return operation == CMF_OP_REFRESH ? KEYCH_UpdateConfig(local->reliable.keychainLib, local->VrId, keychainId)
                                           : RSVP_OK;
    // The new keychain is secured before the old one is let go, so a failure leaves the old one in
    // use. Going from 5 to 7: 7 counts up, 5 counts down and is deleted if this was its last user,
    // and then the id becomes 7.
    if (uint32_t ret = RSVP_RefrKeychain(keychainId, local); ret != RSVP_OK)
        return ret;
    RSVP_DerefrKeychain(auth->keychainId, local);
    auth->keychainId = keychainId;
    ChooseMode(auth);
    return RSVP_OK;
}

static void RecordCommon(RSVP_CFG_AUTH_S *auth, const RSVP_CFG_AUTH_S *request)
{
    auth->handshake = request->handshake;
    // A window of 0 would leave no room for a sequence number, so 1 is the least.
    auth->windowSize = std::max(request->windowSize, 1u);
    // The same field has two units: seconds in the request, milliseconds in the stored
    // configuration. A request of 30 is stored as 30000, and 0 selects the default.
    auth->uiAuthLifeTime =
        request->uiAuthLifeTime != 0 ? RSVP_SecToMs(request->uiAuthLifeTime) : RSVP_AUTH_DEFAULT_LIFETIME_MS;
}

void RSVP_RecordAuthData(RSVP_CFG_AUTH_S *auth, const RSVP_CFG_AUTH_S *request, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({auth, request, local}))
        return;
    RecordCommon(auth, request);
    auth->extra = request->extra;
    // An empty text in the request means that no key was given, and the stored one is kept.
    // Clearing a key is the work of RemoveKey.
    if (request->keyText[0] != '\0')
        memcpy(auth->keyText, request->keyText, sizeof(auth->keyText));
    // Needed after a first key, when the mode has yet to be set. A keychain that is already there
    // still wins over the new key.
    ChooseMode(auth);
}

// Manual peers

uint32_t RSVP_ConfigPeer(const uint32_t *address, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({address, local}))
        return RSVP_ERR;
    RSVP_NBR_S *peer = RSVP_GetNbr(&kNoLocalAddr, address, local);
    // The peer is created without an interface. Success is judged by the pointer, not by the
    // return value of RSVP_CreateNbr.
    if (!peer)
        RSVP_CreateNbr(&kNoLocalAddr, address, RSVP_NO_IF, &peer, local);
    if (!peer)
        return RSVP_ERR;
    // Also applied to an entry that already existed, so repeating the command does no harm and
    // brings a peer that had become learnt back to configured.
    peer->nbrType = RSVP_NBR_CONFIGURED;
    peer->cfgVer = local->peers.CfgSmoothVer;
    return RSVP_OK;
}

uint32_t RSVP_UndoConfigPeer(const uint32_t *address, RSVP_LOCAL_DATA_S *local)
{
    RSVP_NBR_S *peer = RSVP_AnyNull({address, local}) ? nullptr : RSVP_GetNbr(&kNoLocalAddr, address, local);
    if (!peer)
        return RSVP_ERR;
    // From here on RSVP_GetMatchingAuthInfo no longer accepts the entry by its address, even while
    // its configuration still exists.
    peer->nbrType = RSVP_NBR_LEARNT;
    RSVP_DeleteNbrAuth(peer, local);
    // Looks the peer up again by its address, so it has to come before RSVP_CheckAndDeleteNbr,
    // after which 'peer' must not be used. Its error is ignored, as a peer may have had no
    // configuration.
    RSVP_UndoConfigPeerAuthInfo(address, local);
    RSVP_CheckAndDeleteNbr(peer, local);
    return RSVP_OK;
}

static RSVP_NBR_S *FindPeerForKey(const uint32_t *address, RSVP_LOCAL_DATA_S *local)
{
    RSVP_NBR_S *peer = RSVP_GetNbr(&kNoLocalAddr, address, local);
    // Does not create the peer: RSVP_ConfigPeer has to come before any key, and a key that comes
    // too early is logged and refused by the callers.
    if (!peer)
        RSVP_TRACE(RSVP_DBG_ERROR, "Config auth while no nbr" RSVP_AUTH_NBR_FMT ".", kNoLocalAddr, *address);
    return peer;
}

uint32_t RSVP_ConfigPeerAuthInfo(const uint32_t *address, const RSVP_CFG_AUTH_S *request, RSVP_LOCAL_DATA_S *local)
{
    RSVP_NBR_S *peer = RSVP_AnyNull({address, request, local}) ? nullptr : FindPeerForKey(address, local);
    if (!peer)
        return RSVP_ERR;
    // Opened first, as RSVP_RecordAuthData fills an existing configuration. When a keychain has
    // opened it already, the key is added to the same one.
    if (!Open(OwnerOf(peer), local)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to allocate memory.");
        return RSVP_NO_MEMORY;
    }
    RSVP_RecordAuthData(peer->cfgAuth, request, local);
    return RSVP_OK;
}

uint32_t RSVP_UndoConfigPeerAuthInfo(const uint32_t *address, RSVP_LOCAL_DATA_S *local)
{
    RSVP_NBR_S *peer = RSVP_AnyNull({address, local}) ? nullptr : FindPeerForKey(address, local);
    // A peer without a configuration is an error here, whereas RSVP_UndoConfigIfAuthInfo accepts
    // the same case for an interface.
    if (!peer || !peer->cfgAuth)
        return RSVP_ERR;
    RemoveKey(OwnerOf(peer), local);
    return RSVP_OK;
}

uint32_t RSVP_CfgAuthenticationOnNbr(const uint32_t *address, const RSVP_CFG_AUTH_S *request, uint32_t isSet,
                                     RSVP_LOCAL_DATA_S *local)
{
    // The request is not read for a removal, so it matters only when 'isSet' is not 0.
    return isSet != 0 ? RSVP_ConfigPeerAuthInfo(address, request, local) : RSVP_UndoConfigPeerAuthInfo(address, local);
}

uint32_t RSVP_ConfigKeychainOnPeer(uint32_t operation, const uint32_t *address, uint16_t keychainId,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({address, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_AUTH, "Config keychain on neighbour.(NbrAddr = 0x%xKCID = %u, OpCode = %u)", *address,
               keychainId, operation);
    RSVP_NBR_S *peer = RSVP_GetNbr(&kNoLocalAddr, address, local);
    // An unknown peer is logged but reported as success, unlike in RSVP_ConfigPeerAuthInfo, where
    // it is an error.
    if (!peer) {
        RSVP_TRACE(RSVP_DBG_ERROR, "No manual neighbour(NbrAddr = 0x%x) exist while Config keychain.", *address);
        return RSVP_OK;
    }
    // Marks the keychain as present in the current configuration smoothing. It is separate from
    // the peer's cfgVer, because the two arrive in different records.
    peer->keychainCfgVer = local->peers.CfgSmoothVer;
    if (!Open(OwnerOf(peer), local)) {
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "Failed to allocate memory to create auth control block on manual neighbour(NbrAddr = 0x%x).",
                   *address);
        return RSVP_NO_MEMORY;
    }
    if (uint32_t ret = SetKeychain(peer->cfgAuth, operation, keychainId, local); ret != RSVP_OK)
        return RSVP_FAIL("Failed to config keychain on neighbour.(NbrAddr = 0x%xKCID = %u, OpCode = %u, ErrCode = %u)",
                         *address, keychainId, operation, ret);
    return RSVP_OK;
}

uint32_t RSVP_UndoConfigKeychainOnPeer(const uint32_t *address, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({address, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_AUTH, "Undo config keychain on peer[NbrAddr:0x%x]!", *address);
    RSVP_NBR_S *peer = RSVP_GetNbr(&kNoLocalAddr, address, local);
    if (!peer)
        return RSVP_FAIL("No nbr" RSVP_AUTH_NBR_FMT " exsisted while Config keychain!", kNoLocalAddr, *address);
    if (!peer->cfgAuth)
        return RSVP_FAIL("No authinfo exsisted while Config keychain on peer" RSVP_AUTH_NBR_FMT "!", kNoLocalAddr,
                         *address);
    // If the peer also has a key, that one takes over and the configuration stays; otherwise it is
    // closed.
    RemoveKeychain(OwnerOf(peer), local);
    return RSVP_OK;
}

uint32_t RSVP_CfgKeychainOnPeer(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    uint32_t address = 0;
    uint16_t keychainId = 0;
    uint32_t hasKeychain = 0;
    // The fields follow each other without padding: address in 4 bytes, keychain id in 2, the flag
    // in 4. The reads must keep this order.
    RSVP_READER_S io = RSVP_CfgReader(record, RSVP_CFG_PEER_KEYCHAIN_LEN);
    WIRE_U32(address);
    WIRE_U16(keychainId);
    WIRE_U32(hasKeychain);

    // A create or set whose flag is 0 means that the keychain is gone, and it goes down the same
    // path as a delete.
    if (RSVP_IsCreateOrSet(operation) && hasKeychain != 0)
        return RSVP_ConfigKeychainOnPeer(operation, &address, keychainId, local);
    // The result is dropped, so removing a keychain that is not there still ends in RSVP_OK. Only
    // a keychain that could not be set reaches the caller as a failure.
    if (RSVP_IsCreateOrSet(operation) || operation == CMF_OP_DELETE)
        RSVP_UndoConfigKeychainOnPeer(&address, local);
    else
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "Unexpected operation type while processing key_chain config on neighbour.(OperType = %u)",
                   operation);
    return RSVP_OK;
}

// Interfaces

static RSVP_IFENTRY_S *FindInterfaceForKey(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    // Interfaces are not created for the sake of a key; an unknown index is logged, and null tells
    // the caller to stop.
    RSVP_IFENTRY_S *ifEntry = RSVP_TreeFind(local->interface.ifTree, ifIndex);
    if (!ifEntry)
        RSVP_TRACE(RSVP_DBG_ERROR, "Config auth while no ifentry(ifindex = %u).", ifIndex);
    return ifEntry;
}

static bool OpenInterface(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (Open(OwnerOf(ifEntry), local))
        return true;
    // Logged here, so that callers just return RSVP_NO_MEMORY for a key and for a keychain alike.
    RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_AUTH: Create Ifentry auth(If index=0x%x) failed.", ifEntry->IfIndex);
    return false;
}

uint32_t RSVP_ConfigIfAuthInfo(uint32_t ifIndex, const RSVP_CFG_AUTH_S *request, RSVP_LOCAL_DATA_S *local)
{
    RSVP_IFENTRY_S *ifEntry = RSVP_AnyNull({request, local}) ? nullptr : FindInterfaceForKey(ifIndex, local);
    if (!ifEntry)
        return RSVP_ERR;
    if (!OpenInterface(ifEntry, local))
        return RSVP_NO_MEMORY;
    // The configuration is open by now, so the pointer cannot be null.
    RSVP_RecordAuthData(ifEntry->pstCfgAutu, request, local);
    return RSVP_OK;
}

uint32_t RSVP_ConfigIfAuthCommonInfo(uint32_t ifIndex, const RSVP_CFG_AUTH_S *request, RSVP_LOCAL_DATA_S *local)
{
    RSVP_IFENTRY_S *ifEntry = RSVP_AnyNull({request, local}) ? nullptr : FindInterfaceForKey(ifIndex, local);
    if (!ifEntry)
        return RSVP_ERR;
    // Handshake, window and lifetime belong to an existing configuration; this method does not
    // open one for them alone.
    if (!ifEntry->pstCfgAutu)
        return RSVP_FAIL("ifentry(uiIfIndex = %u) do not have pstCfgAutu CB!", ifIndex);
    RecordCommon(ifEntry->pstCfgAutu, request);
    return RSVP_OK;
}

uint32_t RSVP_UndoConfigIfAuthInfo(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    RSVP_IFENTRY_S *ifEntry = RSVP_AnyNull({local}) ? nullptr : RSVP_TreeFind(local->interface.ifTree, ifIndex);
    if (!ifEntry)
        return RSVP_ERR;
    // With no configuration there is nothing to remove, and the call succeeds; just an unknown
    // interface or a null 'local' is an error.
    if (ifEntry->pstCfgAutu)
        RemoveKey(OwnerOf(ifEntry), local);
    return RSVP_OK;
}

uint32_t RSVP_CfgAuthenticationOnInterface(uint32_t ifIndex, const RSVP_CFG_AUTH_S *request, uint32_t isSet,
                                           RSVP_LOCAL_DATA_S *local)
{
    if (isSet == 0)
        return RSVP_UndoConfigIfAuthInfo(ifIndex, local);
    // The result is not needed: if the interface is unknown or no configuration could be opened,
    // the next call meets the same gap and fails in turn. After success it writes the same common
    // values once more.
    RSVP_ConfigIfAuthInfo(ifIndex, request, local);
    return RSVP_ConfigIfAuthCommonInfo(ifIndex, request, local);
}

uint32_t RSVP_ConfigKeychainOnIf(uint32_t operation, uint32_t ifIndex, uint16_t keychainId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    // In keychainId the value 0 stands for no keychain, so it cannot be accepted as the id of one.
    if (keychainId == 0)
        return RSVP_FAIL("Key chain ID is zero!");
    RSVP_TRACE(RSVP_DBG_AUTH, "Config keychain on interface(IfIndex = 0x%x)", ifIndex);
    RSVP_IFENTRY_S *ifEntry = RSVP_TreeFind(local->interface.ifTree, ifIndex);
    if (!ifEntry) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get IfEntry(ifindex = 0x%x) while Config keychain!", ifIndex);
        return RSVP_OK;
    }
    // Stamped before memory is asked for, so the interface carries the current version even if the
    // keychain cannot be set up.
    ifEntry->keychainCfgVer = local->peers.CfgSmoothVer;
    if (!OpenInterface(ifEntry, local))
        return RSVP_NO_MEMORY;
    // On success the keychain decides at once, even over a key configured earlier, which stays
    // stored for the time after the keychain.
    if (uint32_t ret = SetKeychain(ifEntry->pstCfgAutu, operation, keychainId, local); ret != RSVP_OK)
        return RSVP_FAIL("Failed to config keychain on interface.(IfIndex = 0x%x KCID = %u, OpCode = %u, ErrCode = %u)",
                         ifIndex, keychainId, operation, ret);
    return RSVP_OK;
}

uint32_t RSVP_UndoConfigKeychainOnIf(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_IFENTRY_S *ifEntry = RSVP_TreeFind(local->interface.ifTree, ifIndex);
    // An unknown interface or a missing configuration is logged and still gives RSVP_OK, because
    // the wanted state, no keychain, already holds.
    if (!ifEntry)
        RSVP_TRACE(RSVP_DBG_ERROR, "Cannot find ifentry(ifindex = %u) while config keychain!", ifIndex);
    else if (!ifEntry->pstCfgAutu)
        RSVP_TRACE(RSVP_DBG_ERROR, "Cannot find auth config info of ifentry(ifindex = %u) while config keychain!",
                   ifIndex);
    else
        RemoveKeychain(OwnerOf(ifEntry), local);
    return RSVP_OK;
}
