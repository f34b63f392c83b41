// The records of message caches, as the client gets them. The names are what people read.
#pragma once
#include "include/rsvp_show_psb.h"

inline constexpr const char *RSVP_CACHE_NAMES[] = {"-", "path sent", "resv sent", "path received", "resv received"};

struct RSVP_SHW_CACHE_COUNTS_S { // caches by type
    uint32_t pathsSent;
    uint32_t resvsSent;
    uint32_t pathsReceived;
    uint32_t resvsReceived;
};
constexpr void RSVP_WireCacheCounts(auto &io, RSVP_SHW_CACHE_COUNTS_S &caches)
{
    WIRE_U32(caches.pathsSent);
    WIRE_U32(caches.resvsSent);
    WIRE_U32(caches.pathsReceived);
    WIRE_U32(caches.resvsReceived);
}

struct RSVP_SHW_MESSAGES_S { // through one cache
    uint32_t sent;           // in full, and not as an identifier in a summary refresh
    uint32_t received;
    uint32_t pathSent;
    uint32_t pathReceived;
    uint32_t resvSent;
    uint32_t resvReceived;
};
constexpr void RSVP_WireMessages(auto &io, RSVP_SHW_MESSAGES_S &messages)
{
    WIRE_U32(messages.sent);
    WIRE_U32(messages.received);
    WIRE_U32(messages.pathSent);
    WIRE_U32(messages.pathReceived);
    WIRE_U32(messages.resvSent);
    WIRE_U32(messages.resvReceived);
}

struct RSVP_SHW_CACHE_S {
    uint32_t sender;
    uint16_t tunnel;
    uint16_t lsp;
    uint32_t egress;
    uint32_t ingress;
    uint32_t sentId;
    uint32_t receivedId;
    RSVP_SHW_MESSAGES_S messages;
    uint8_t ipTtl;
    uint8_t sendTtl;
    uint8_t type;
    uint8_t isOverBypass;
    uint32_t core;
    uint32_t inInterface;
    uint32_t outInterface;
    uint32_t hop;
    uint32_t local;
    uint32_t bypassFtid;
    RSVP_SHW_CACHE_COUNTS_S caches;
    uint32_t lifetime; // seconds
    uint32_t secondsLeft;
    Systime removed;
    Systime updates[6];
    uint32_t idsSent;
    uint32_t idsReceived;
    char message[3583];
    Systime created;
};
constexpr void RSVP_WireRecord(auto &io, RSVP_SHW_CACHE_S &r)
{
    WIRE_ADDR(r.sender);
    WIRE_U16(r.tunnel);
    WIRE_U16(r.lsp);
    WIRE_ADDR(r.egress);
    WIRE_ADDR(r.ingress);
    WIRE_U32(r.sentId);
    WIRE_U32(r.receivedId);
    RSVP_WireMessages(io, r.messages);
    WIRE_U8(r.ipTtl);
    WIRE_U8(r.sendTtl);
    WIRE_NAMED(r.type, RSVP_CACHE_NAMES);
    WIRE_U8(r.isOverBypass);
    WIRE_U32(r.core);
    WIRE_U32(r.inInterface);
    WIRE_U32(r.outInterface);
    WIRE_ADDR(r.hop);
    WIRE_ADDR(r.local);
    WIRE_U32(r.bypassFtid);
    RSVP_WireCacheCounts(io, r.caches);
    WIRE_SKIP(44);
    WIRE_U32(r.lifetime);
    WIRE_U32(r.secondsLeft);
    WIRE_TIME(r.removed, 12);
    for (Systime &update : r.updates)
        WIRE_TIME(update, 12);
    WIRE_SKIP(1);
    WIRE_U32(r.idsSent);
    WIRE_U32(r.idsReceived);
    WIRE_TEXT(r.message);
    WIRE_TIME(r.created, 12);
    WIRE_SKIP(1);
}

struct RSVP_SHW_P2MP_CACHE_S { // the same of a tree, in an order of its own
    RSVP_SHW_CACHE_S cache;    // whose egress is the tree's identifier
    uint32_t subGroupOrigin;
    uint16_t subGroup;
};
constexpr void RSVP_WireRecord(auto &io, RSVP_SHW_P2MP_CACHE_S &record)
{
    RSVP_SHW_CACHE_S &r = record.cache;
    WIRE_ADDR(r.sender);
    WIRE_U16(r.tunnel);
    WIRE_U16(r.lsp);
    WIRE_ADDR(r.ingress);
    WIRE_U32(r.sentId);
    WIRE_U32(r.receivedId);
    RSVP_WireMessages(io, r.messages);
    WIRE_U8(r.ipTtl);
    WIRE_U8(r.sendTtl);
    WIRE_NAMED(r.type, RSVP_CACHE_NAMES);
    WIRE_U32(r.core);
    WIRE_U32(r.inInterface);
    WIRE_U32(r.outInterface);
    WIRE_U32(r.lifetime);
    WIRE_U32(r.secondsLeft);
    WIRE_U32(r.egress);
    WIRE_ADDR(record.subGroupOrigin);
    WIRE_U16(record.subGroup);
    WIRE_SKIP(40);
    RSVP_WireCacheCounts(io, r.caches);
    WIRE_SKIP(21);
    WIRE_TIME(r.created, 12);
    WIRE_TEXT(r.message);
}

struct RSVP_SHW_RSVP_CACHE_S { // in short
    uint32_t ingress;
    uint32_t egress;
    uint16_t tunnel;
    uint8_t type;
    uint32_t hasNeighbour;
    uint32_t isOverBypass;
    uint32_t bypassFtid;
    uint32_t isAnswered;
    uint32_t core;
    uint32_t inInterface;
    uint32_t outInterface;
    uint32_t local;
    uint32_t neighbour;
    uint8_t restartVersion;
    uint16_t smoothVersion;
    RSVP_SHW_MESSAGES_S messages;
    uint16_t lsp;
};
constexpr void RSVP_WireCacheState(auto &io, RSVP_SHW_RSVP_CACHE_S &r)
{
    WIRE_ADDR(r.ingress);
    WIRE_ADDR(r.egress);
    WIRE_U16(r.tunnel);
    WIRE_NAMED(r.type, RSVP_CACHE_NAMES);
    WIRE_SKIP(4);
    WIRE_U32(r.hasNeighbour);
    WIRE_U32(r.isOverBypass);
    WIRE_U32(r.bypassFtid);
    WIRE_U32(r.isAnswered);
    WIRE_U32(r.core);
    WIRE_U32(r.inInterface);
    WIRE_U32(r.outInterface);
    WIRE_ADDR(r.local);
    WIRE_ADDR(r.neighbour);
    WIRE_U8(r.restartVersion);
    WIRE_U16(r.smoothVersion);
    RSVP_WireMessages(io, r.messages);
    WIRE_U16(r.lsp);
}
constexpr void RSVP_WireRecord(auto &io, RSVP_SHW_RSVP_CACHE_S &r)
{
    RSVP_WireCacheState(io, r);
    WIRE_SKIP(1);
}

struct RSVP_SHW_P2MP_SUBLSP_CACHE_S {
    RSVP_SHW_RSVP_CACHE_S cache;
};
constexpr void RSVP_WireRecord(auto &io, RSVP_SHW_P2MP_SUBLSP_CACHE_S &r)
{
    RSVP_WireCacheState(io, r.cache);
    WIRE_SKIP(19);
}

struct RSVP_SHW_P2MP_SENDER_TEMPLATE_S { // what names a cache of a tree
    uint8_t cType;
    uint32_t sender;
    uint16_t lsp;
    uint16_t subGroup;
    uint32_t subGroupOrigin;
    uint32_t type;
    uint32_t leaf;
    uint32_t keyWord1;
    uint32_t keyWord0;
};
constexpr void RSVP_WireRecord(auto &io, RSVP_SHW_P2MP_SENDER_TEMPLATE_S &r)
{
    WIRE_U8(r.cType);
    WIRE_ADDR(r.sender);
    WIRE_U16(r.lsp);
    WIRE_U16(r.subGroup);
    WIRE_ADDR(r.subGroupOrigin);
    WIRE_U32(r.type);
    WIRE_SKIP(2);
    WIRE_ADDR(r.leaf);
    WIRE_U32(r.keyWord1);
    WIRE_U32(r.keyWord0);
}
