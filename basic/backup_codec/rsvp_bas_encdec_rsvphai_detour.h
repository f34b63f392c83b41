// The neighbour nodes of a PSB and its part in one-to-one backup as the standby gets them. Which nodes belong to which
// cross-connect is told by the nodes: their role, and the index of their detour cross-connect.
#pragma once
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_basobj.h"
#include "include/rsvp_type_psb_nbr.h"

struct RSVP_HA_MAIN_XC_S {
    bool isPresent;
    RSVP_NBR_KEY_S downKey;
    uint8_t DetourState;
    uint8_t DetourUpgradeProtectType;
    uint8_t nameLength;
    const char *name; // in the message; not terminated
};
struct RSVP_HA_DETOUR_XC_S {
    SLL_NODE link;
    uint32_t XcIndex;
    uint32_t LabelToUpStream;
    RSVP_NBR_KEY_S downKey;
    RSVP_NBR_KEY_S toBeDelKey;
    RSVP_NBR_KEY_S upKey;
};
struct RSVP_HA_DETOUR_PAIR_S {
    SLL_NODE link;
    RSVP_DETOUR_ENTRY_S pair;
};
// A node as it is to be: linked nowhere, and the owner of its detour information.
struct RSVP_HA_PSB_NBR_NODE_S {
    SLL_NODE link;
    RSVP_PSB_NBR_NODE_S node;
    RSVP_SLIST_S<RSVP_HA_DETOUR_PAIR_S> pairList;
};
RSVP_HA_PSB_NBR_NODE_S *RSVP_HA_InitPsbNbrNode(RSVP_LOCAL_DATA_S *local); // null when memory is short
void RSVP_HA_FreePsbNbrNode(RSVP_HA_PSB_NBR_NODE_S **nodeRef, RSVP_LOCAL_DATA_S *local);

size_t RSVP_HA_CalcTlv_MainXC(const RSVP_MAIN_XC_INFO_S &mainXc);
void RSVP_HA_EncTlv_MainXC(RSVP_WRITER_S &out, const RSVP_MAIN_XC_INFO_S &mainXc);
uint32_t RSVP_HA_DecTlv_MainXC(const RSVP_PEER_TLV_S &tlv, RSVP_HA_MAIN_XC_S *mainXc, RSVP_LOCAL_DATA_S *local);

size_t RSVP_HA_CalcTlv_DetourXC(const RSVP_DETOUR_XC_S &xc);
void RSVP_HA_EncTlv_DetourXC(RSVP_WRITER_S &out, const RSVP_DETOUR_XC_S &xc);
uint32_t RSVP_HA_DecTlv_DetourXC(const RSVP_PEER_TLV_S &tlv, RSVP_SLIST_S<RSVP_HA_DETOUR_XC_S> *list,
                                 RSVP_LOCAL_DATA_S *local);

size_t RSVP_HA_CalcTlv_PsbNbrNode(const RSVP_PSB_NBR_NODE_S &node, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_PsbNbrNode(RSVP_WRITER_S &out, const RSVP_PSB_NBR_NODE_S &node, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_PsbNbrNode(const RSVP_PEER_TLV_S &tlv, RSVP_SLIST_S<RSVP_HA_PSB_NBR_NODE_S> *list,
                                   RSVP_LOCAL_DATA_S *local);

// The parts of a node
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_PsbNbrNodeInfo, RSVP_HA_EncTlv_PsbNbrNodeInfo, RSVP_HA_DecTlv_PsbNbrNodeInfo,
                RSVP_PSB_NBR_NODE_S);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_UpStreamDetourInfo, RSVP_HA_EncTlv_UpStreamDetourInfo,
                RSVP_HA_DecTlv_UpStreamDetourInfo, RSVP_UPSTREAM_DETOUR_INFO_S);
RSVP_HAI_OBJECT(RSVP_HA_CalcTlv_DownStreamDetourInfo, RSVP_HA_EncTlv_DownStreamDetourInfo,
                RSVP_HA_DecTlv_DownStreamDetourInfo, RSVP_DOWNSTREAM_DETOUR_INFO_S);
size_t RSVP_HA_CalcTlv_UpStreamDetour(const RSVP_UPSTREAM_DETOUR_INFO_S &info, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_UpStreamDetour(RSVP_WRITER_S &out, const RSVP_UPSTREAM_DETOUR_INFO_S &info,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_UpStreamDetour(const RSVP_PEER_TLV_S &tlv, RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local);
size_t RSVP_HA_CalcTlv_DownStreamDetour(const RSVP_DOWNSTREAM_DETOUR_INFO_S &info, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_DownStreamDetour(RSVP_WRITER_S &out, const RSVP_DOWNSTREAM_DETOUR_INFO_S &info,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_DownStreamDetour(const RSVP_PEER_TLV_S &tlv, RSVP_PSB_NBR_NODE_S *node,
                                         RSVP_LOCAL_DATA_S *local);
size_t RSVP_HA_CalcTlv_DetourObj(const RSVP_DETOUR_ENTRY_S &pair);
void RSVP_HA_EncTlv_DetourObj(RSVP_WRITER_S &out, const RSVP_DETOUR_ENTRY_S &pair);
uint32_t RSVP_HA_DecTlv_DetourObj(const RSVP_PEER_TLV_S &tlv, RSVP_SLIST_S<RSVP_HA_DETOUR_PAIR_S> *list,
                                  RSVP_LOCAL_DATA_S *local);
