// What an operator sets on one interface: RSVP with its keys, the TE link with automatic bypass tunnels, the LMP peer.
// Records of the configuration, live and stored ones alike.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_bfd.h"

struct RSVP_IF_CFG_REC_S {
    uint32_t ifIndex;
    uint32_t hello;
    const uint8_t *keys; // RSVP_AUTH_REC_SIZE bytes of the record itself, so that no copy has to be wiped
    uint16_t keychainId;
    uint32_t bfd; // RSVP_BFD_CFG_
    RSVP_BFD_PARAM_S bfdParam;
    uint8_t bfdSupport;
    uint8_t resvMsgIdReuse;
    uint8_t gracefulShutdown;
    uint32_t slotId;
};
RSVP_IF_CFG_REC_S RSVP_ReadIfCfg(const uint8_t *record);

uint32_t RSVP_ProcIfConfig(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcIfAuth(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DelAllRsvpIfConfig(RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CfgTeLinkOnInterface(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCreateOrSetTELINK(const uint8_t *record, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EnableIfMplsTeOrUpdateParam(const uint8_t *record, uint32_t isTeEnabled, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDeleteTELINK(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDisableIfMplsTe(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DelAllTElink(RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CfgAutoFrrOnInterface(uint32_t ifIndex, uint32_t isEnabled, uint8_t type, RSVP_LOCAL_DATA_S *local);
// What automatic bypass tunnels of the interface must meet. LSPs follow after a delay.
uint32_t RSVP_ProcBypassAttrOnInterface(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProcCfgLmpPeer(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
