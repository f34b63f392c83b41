// Configuration of keys and keychains.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_CfgKeychainOnPeer(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);

// Manual peers, by their address
uint32_t RSVP_ConfigPeer(const uint32_t *address, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UndoConfigPeer(const uint32_t *address, RSVP_LOCAL_DATA_S *local);

// Keys. 'isSet' 0 removes them; 'auth' has the lifetime in seconds.
uint32_t RSVP_CfgAuthenticationOnNbr(const uint32_t *address, const RSVP_CFG_AUTH_S *auth, uint32_t isSet,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CfgAuthenticationOnInterface(uint32_t ifIndex, const RSVP_CFG_AUTH_S *auth, uint32_t isSet,
                                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ConfigKeychainOnIf(uint32_t operation, uint32_t ifIndex, uint32_t keychainId, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UndoConfigKeychainOnIf(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
