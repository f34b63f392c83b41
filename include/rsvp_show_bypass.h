// The records of bypass tunnels and of the interfaces that they protect, as the client gets them. The names are what
// people read.
#pragma once
#include "include/rsvp_show_psb.h"

struct RSVP_SHW_BYPASS_TUNNEL_S {
    uint32_t ingress;
    uint32_t egress;
    uint16_t tunnel;
    uint32_t ftid;
    uint32_t type;
    uint32_t state;
    uint32_t isUnbinding; // these two while a job is at it
    uint32_t mtu;
    uint32_t isMtuChanging;
    uint8_t setupPriority;
    uint8_t holdPriority;
    uint8_t hopLimit;
    uint32_t includeAny;
    uint32_t excludeAny;
    uint32_t includeAll;
    uint32_t used; // LSPs that it protects
    uint32_t smoothVersion;
    uint32_t backupVersion;
    uint64_t kbps[8];
    uint32_t instance;
};
constexpr void RSVP_WireRecord(auto &io, RSVP_SHW_BYPASS_TUNNEL_S &r)
{
    WIRE_SKIP(4);
    WIRE_ADDR(r.ingress);
    WIRE_ADDR(r.egress);
    WIRE_U16(r.tunnel);
    WIRE_U32(r.ftid);
    WIRE_U32(r.type);
    WIRE_U32(r.state);
    WIRE_U32(r.isUnbinding);
    WIRE_U32(r.mtu);
    WIRE_U32(r.isMtuChanging);
    WIRE_U8(r.setupPriority);
    WIRE_U8(r.holdPriority);
    WIRE_U8(r.hopLimit);
    WIRE_U32(r.includeAny);
    WIRE_U32(r.excludeAny);
    WIRE_U32(r.includeAll);
    WIRE_U32(r.used);
    WIRE_U32(r.smoothVersion);
    WIRE_U32(r.backupVersion);
    for (uint64_t &kbps : r.kbps)
        WIRE_U64(kbps);
    WIRE_U32(r.instance);
}

struct RSVP_SHW_BYPASS_REF_LSP_S {
    uint32_t lsps;
};
constexpr void RSVP_WireRecord(auto &io, RSVP_SHW_BYPASS_REF_LSP_S &r)
{
    WIRE_SKIP(10);
    WIRE_U32(r.lsps);
}

struct RSVP_SHW_BYPASS_RRO_S {
    uint32_t hop;
    uint32_t label;
    uint8_t prefixLength;
    uint8_t type;
    uint8_t flags;
};
constexpr void RSVP_WireRecord(auto &io, RSVP_SHW_BYPASS_RRO_S &r)
{
    WIRE_SKIP(10);
    WIRE_ADDR(r.hop);
    WIRE_U32(r.label);
    WIRE_U8(r.prefixLength);
    WIRE_U8(r.type);
    WIRE_U8(r.flags);
    WIRE_SKIP(1);
}

struct RSVP_SHW_BYPASS_PROT_IF_S {
    uint32_t interface;
    uint32_t ingress;
    uint32_t egress;
    uint16_t tunnel;
};
constexpr void RSVP_WireRecord(auto &io, RSVP_SHW_BYPASS_PROT_IF_S &r)
{
    WIRE_U32(r.interface);
    WIRE_ADDR(r.ingress);
    WIRE_ADDR(r.egress);
    WIRE_U16(r.tunnel);
}

struct RSVP_SHW_FRR_INTERFACE_S {
    uint32_t interface;
    uint32_t isFindQueued;
    uint32_t isFindAgain;
    uint32_t isDeleteQueued;
    uint32_t autoType;
    uint32_t instance;
};
constexpr void RSVP_WireRecord(auto &io, RSVP_SHW_FRR_INTERFACE_S &r)
{
    WIRE_SKIP(64);
    WIRE_U32(r.interface);
    WIRE_SKIP(4);
    WIRE_U32(r.isFindQueued);
    WIRE_U32(r.isFindAgain);
    WIRE_U32(r.isDeleteQueued);
    WIRE_U32(r.autoType);
    WIRE_U32(r.instance);
}

struct RSVP_SHW_FRR_IF_UNPROT_LSP_S {
    uint32_t interface;
    uint32_t ingress;
    uint32_t egress;
    uint16_t tunnel;
    uint16_t lsp;
    uint32_t protection;
};
constexpr void RSVP_WireRecord(auto &io, RSVP_SHW_FRR_IF_UNPROT_LSP_S &r)
{
    WIRE_U32(r.interface);
    WIRE_SKIP(4);
    WIRE_ADDR(r.ingress);
    WIRE_ADDR(r.egress);
    WIRE_U16(r.tunnel);
    WIRE_U16(r.lsp);
    WIRE_U32(r.protection);
    WIRE_SKIP(4);
}

struct RSVP_SHW_FRR_IF_BYPASS_TNL_S {
    uint32_t interface;
    uint32_t ingress;
    uint32_t egress;
    uint16_t tunnel;
    uint32_t state;
    uint32_t type;
};
constexpr void RSVP_WireRecord(auto &io, RSVP_SHW_FRR_IF_BYPASS_TNL_S &r)
{
    WIRE_U32(r.interface);
    WIRE_SKIP(4);
    WIRE_ADDR(r.ingress);
    WIRE_ADDR(r.egress);
    WIRE_U16(r.tunnel);
    WIRE_U32(r.state);
    WIRE_U32(r.type);
    WIRE_SKIP(4);
}

struct RSVP_SHW_FRR_INFO_S {
    uint32_t mergePoint;
    uint32_t plrSubGroupOrigin;
    uint32_t plrSubGroup;
    uint32_t plrSender;
    uint32_t plrInterface;
    uint32_t plrNextHop;
    uint32_t mpSubGroupOrigin;
    uint32_t mpSubGroup;
    uint32_t mpInterface;
    uint32_t mpPreviousHop;
    uint32_t mpSender;
};
constexpr void RSVP_WireRecord(auto &io, RSVP_SHW_FRR_INFO_S &r)
{
    WIRE_SKIP(28);
    WIRE_ADDR(r.mergePoint);
    WIRE_ADDR(r.plrSubGroupOrigin);
    WIRE_U32(r.plrSubGroup);
    WIRE_ADDR(r.plrSender);
    WIRE_U32(r.plrInterface);
    WIRE_ADDR(r.plrNextHop);
    WIRE_ADDR(r.mpSubGroupOrigin);
    WIRE_U32(r.mpSubGroup);
    WIRE_U32(r.mpInterface);
    WIRE_ADDR(r.mpPreviousHop);
    WIRE_ADDR(r.mpSender);
}

struct RSVP_SHW_FRR_STAT_S { // of the LSPs that are bound to a bypass
    uint32_t notInUse;
    uint32_t plrInUse;
    uint32_t mpInUse;
};
constexpr void RSVP_WireRecord(auto &io, RSVP_SHW_FRR_STAT_S &r)
{
    WIRE_U32(r.notInUse);
    WIRE_U32(r.plrInUse);
    WIRE_U32(r.mpInUse);
    WIRE_U32(r.mpInUse);
}
