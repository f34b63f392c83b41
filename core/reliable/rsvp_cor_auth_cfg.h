// Configuration of keys and keychains, for interfaces and manual peers. A request has the lifetime in seconds; an
// operation is a CMF_OP_.
#pragma once
#include "include/rsvp_fwd.h"

// Manual peers, by their address
uint32_t RSVP_ConfigPeer(const uint32_t *address, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UndoConfigPeer(const uint32_t *address, RSVP_LOCAL_DATA_S *local);

// Keys. 'isSet' chooses between the two operations after it.
uint32_t RSVP_CfgAuthenticationOnNbr(const uint32_t *address, const RSVP_CFG_AUTH_S *request, uint32_t isSet,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ConfigPeerAuthInfo(const uint32_t *address, const RSVP_CFG_AUTH_S *request, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UndoConfigPeerAuthInfo(const uint32_t *address, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CfgAuthenticationOnInterface(uint32_t ifIndex, const RSVP_CFG_AUTH_S *request, uint32_t isSet,
                                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ConfigIfAuthInfo(uint32_t ifIndex, const RSVP_CFG_AUTH_S *request, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UndoConfigIfAuthInfo(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
// Handshake, window and lifetime alone.
uint32_t RSVP_ConfigIfAuthCommonInfo(uint32_t ifIndex, const RSVP_CFG_AUTH_S *request, RSVP_LOCAL_DATA_S *local);
// A request without a key leaves the stored one.
void RSVP_RecordAuthData(RSVP_CFG_AUTH_S *auth, const RSVP_CFG_AUTH_S *request, RSVP_LOCAL_DATA_S *local);

// Keychains. One that the keychain service refuses leaves the old one in force.
uint32_t RSVP_ConfigKeychainOnIf(uint32_t operation, uint32_t ifIndex, uint16_t keychainId, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UndoConfigKeychainOnIf(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CfgKeychainOnPeer(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ConfigKeychainOnPeer(uint32_t operation, const uint32_t *address, uint16_t keychainId,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UndoConfigKeychainOnPeer(const uint32_t *address, RSVP_LOCAL_DATA_S *local);

// Each configuration holds a reference on its keychain. The first registers it with the service, the last removes it.
uint32_t RSVP_RefrKeychain(uint16_t keychainId, RSVP_LOCAL_DATA_S *local);
void RSVP_DerefrKeychain(uint16_t keychainId, RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyKeyChainTree(RSVP_LOCAL_DATA_S *local);
