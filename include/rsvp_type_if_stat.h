// What is counted for each interface. A record exists from the first count on and lives as long as its interface entry.
#pragma once
#include <cstdint>

struct RSVP_IF_MSG_COUNT_S {
    uint32_t sent;
    uint32_t received;
};
struct RSVP_IF_RETRANS_COUNT_S {
    uint32_t sent;
    uint32_t acknowledged;
};
struct RSVP_IFENTRY_STAT_INFO_S {
    RSVP_IF_MSG_COUNT_S all; // failed sends included

    uint32_t pathSent;
    uint32_t pathSendFail;
    uint32_t pathReceived;
    uint32_t resvSent;
    uint32_t resvSendFail;
    uint32_t resvReceived;
    RSVP_IF_MSG_COUNT_S pathRefresh;
    RSVP_IF_MSG_COUNT_S resvRefresh;
    RSVP_IF_MSG_COUNT_S newPath;
    RSVP_IF_MSG_COUNT_S newResv;

    RSVP_IF_MSG_COUNT_S resvConf;
    RSVP_IF_MSG_COUNT_S helloRequest;
    RSVP_IF_MSG_COUNT_S helloAck;
    RSVP_IF_MSG_COUNT_S pathErr;
    RSVP_IF_MSG_COUNT_S resvErr;
    RSVP_IF_MSG_COUNT_S pathTear;
    RSVP_IF_MSG_COUNT_S resvTear;
    RSVP_IF_MSG_COUNT_S srefresh;
    RSVP_IF_MSG_COUNT_S ack;
    RSVP_IF_MSG_COUNT_S challenge;
    RSVP_IF_MSG_COUNT_S response;
    uint32_t errorSent; // shown, never counted
    uint32_t otherReceived;
    uint32_t reserved1;
    uint32_t pathTimeout; // receive caches that expired
    uint32_t resvTimeout;
    uint32_t reserved2[6];

    // State that is there now
    uint32_t upPsbLinks; // PSBs with their upstream neighbour on this interface
    uint32_t downPsbLinks;
    uint32_t upLspCount;

    RSVP_IF_MSG_COUNT_S notify;
    RSVP_IF_RETRANS_COUNT_S retransAll;
    RSVP_IF_RETRANS_COUNT_S retransPath;
    RSVP_IF_RETRANS_COUNT_S retransResv;
    RSVP_IF_RETRANS_COUNT_S retransResvConf;
    RSVP_IF_RETRANS_COUNT_S retransPathErr;
    RSVP_IF_RETRANS_COUNT_S retransResvErr;
    RSVP_IF_RETRANS_COUNT_S retransPathTear;
    RSVP_IF_RETRANS_COUNT_S retransResvTear;
    RSVP_IF_RETRANS_COUNT_S retransSrefresh;
    RSVP_IF_RETRANS_COUNT_S retransRecoveryPath;
    RSVP_IF_RETRANS_COUNT_S retransGrPath; // shown, never counted
    RSVP_IF_RETRANS_COUNT_S retransNotify;
};
static_assert(sizeof(RSVP_IFENTRY_STAT_INFO_S) == 78 * sizeof(uint32_t)); // displays copy it word by word
