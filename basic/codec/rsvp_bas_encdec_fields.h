// The bodies of the RSVP objects, field by field in wire order: the same list reads and writes.
#pragma once
#include "include/rsvp_type_key.h"
#include "include/rsvp_type_object.h"
#include "include/rsvp_wire.h"

// Reserved bits: written as zeros, ignored when read.
template <size_t Width> void RSVP_WireReserved(auto &io)
{
    uint32_t reserved = 0;
    WireUint<Width>(io, "reserved", reserved);
}

void RSVP_WireSession(auto &io, auto &session) // both C-Types
{
    WIRE_U32(session.destination);
    WIRE_U16(session.reserved);
    WIRE_U16(session.tunnelId);
    WIRE_U32(session.tunnelExtId);
}

void RSVP_WireP2pSender(auto &io, auto &sender) // SENDER_TEMPLATE and FILTER_SPEC
{
    WIRE_U32(sender.sender);
    RSVP_WireReserved<2>(io);
    WIRE_U16(sender.lspId);
}
void RSVP_WireSubGroup(auto &io, auto &sender) // follows in a P2MP one
{
    WIRE_U32(sender.subGroupOrigId);
    RSVP_WireReserved<2>(io);
    WIRE_U16(sender.subGroupId);
}
void RSVP_WireP2mpSender(auto &io, auto &sender)
{
    RSVP_WireP2pSender(io, sender);
    RSVP_WireSubGroup(io, sender);
}

void RSVP_WireErrorSpec(auto &io, auto &error)
{
    WIRE_U32(error.node);
    WIRE_U8(error.flags);
    WIRE_U8(error.code);
    WIRE_U16(error.value);
}

void RSVP_WireMessageId(auto &io, auto &messageId) // MESSAGE_ID, its acknowledgements, the header of MESSAGE_ID_LIST
{
    WIRE_U8(messageId.flags);
    WIRE_U24(messageId.epoch);
}

void RSVP_WireServiceHead(auto &io, auto &head)
{
    WIRE_U8(head.service);
    WIRE_U8(head.flags);
    WIRE_U16(head.words);
}
void RSVP_WireParamHead(auto &io, auto &head)
{
    WIRE_U8(head.param);
    WIRE_U8(head.flags);
    WIRE_U16(head.words);
}
void RSVP_WireTokenBucket(auto &io, auto &bucket)
{
    RSVP_WireServiceHead(io, bucket.message);
    RSVP_WireServiceHead(io, bucket.service);
    RSVP_WireParamHead(io, bucket.param);
    WIRE_F32(bucket.rate);
    WIRE_F32(bucket.size);
    WIRE_F32(bucket.peakRate);
    WIRE_U32(bucket.minPolicedUnit);
    WIRE_U32(bucket.maxPacketSize);
}
void RSVP_WireGuaranteed(auto &io, auto &flowSpec) // after the token bucket
{
    RSVP_WireParamHead(io, flowSpec.guaranteed);
    WIRE_F32(flowSpec.guaranteedRate);
    WIRE_U32(flowSpec.slack);
}
void RSVP_WireEthernetTspec(auto &io, auto &tspec)
{
    WIRE_U16(tspec.switchingGranularity);
    WIRE_U16(tspec.mtu);
    WIRE_U16(tspec.tlvType);
    WIRE_U16(tspec.tlvLength);
    WIRE_U8(tspec.profile);
    WIRE_U8(tspec.index);
    WIRE_U16(tspec.reserved);
    WIRE_F32(tspec.cir);
    WIRE_F32(tspec.cbs);
    WIRE_F32(tspec.eir);
    WIRE_F32(tspec.ebs);
}
void RSVP_WireAdspecParam(auto &io, auto &param)
{
    RSVP_WireParamHead(io, param.head);
    WIRE_U32(param.value);
}

void RSVP_WireDownReason(auto &io, auto &reason)
{
    WIRE_U32(reason.lsrId);
    WIRE_U32(reason.ifAddr);
    WIRE_U32(reason.code);
}

void RSVP_WireChallenge(auto &io, auto &challenge)
{
    WIRE_U16(challenge.reserved);
    WIRE_BYTES(challenge.keyId);
    WIRE_BYTES(challenge.cookie);
}

// The common header (RFC 2205 3.1.1).
void RSVP_WireMsgHead(auto &io, auto &head)
{
    WIRE_U8(head.versionFlags);
    WIRE_U8(head.msgType);
    WIRE_U16(head.checksum);
    WIRE_U8(head.sendTtl);
    WIRE_U8(head.reserved);
    WIRE_U16(head.length);
}
