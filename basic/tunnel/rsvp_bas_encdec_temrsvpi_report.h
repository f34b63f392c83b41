// The Path report of the egress and the Resv report of the ingress. A TLV encoder returns RSVP_ERR for a record that it
// cannot describe; whether the TLV fitted is told by the writer.
#pragma once
#include "basic/tunnel/rsvp_bas_tem_pack.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_route.h"

// The state of a PSB when its report was queued.
struct RSVP_TEM_SIGNAL_INFO_S {
    uint8_t reportKind; // RSVP_MSG_PATH or RSVP_MSG_RESV
    RSVP_S2L_LEAF_KEY_S leafKey;
    uint32_t inIfAddr;
    uint32_t inIfIndex;
    uint32_t outIfAddr; // GMPLS: that of the TE link
    uint32_t outIfIndex;
    uint32_t inLabel;
    uint32_t outLabel;
    RSVP_OBJECT_SET_S mask; // of the Path or of the Resv
    RSVP_CLASSTYPE_S classType;
    RSVP_RRO_INFO_S *pathRro; // owned; null without hops
    RSVP_RRO_INFO_S *resvRro; // the same
    uint32_t plrOutIfAddr;    // recorded in place of outIfAddr while the LSP runs over its bypass
    uint8_t rroFlags;         // of this router's own hop
    uint8_t frrInUseFlags;
    uint32_t lspType;
    uint32_t lsrRole;
    uint32_t mtu;
    uint32_t upTime; // hundredths of a second
    uint32_t pathCheckLeft;
    uint32_t pathCheckRight;
    RSVP_LABEL_REQUEST_S labelRequest; // this and the next three: GMPLS
    uint32_t upstreamLabel;
    RSVP_PROTECTION_S protection;
    uint32_t gmplsAdminStatus;
    uint32_t lspAdminStatus; // of a P2MP leaf; 0: none
    RSVP_SESSION_ATTR_ROOM_S sessionAttr;
};

// One hop of a recorded route, as both sides tell it.
enum : uint32_t { // marks
    RSVP_TEM_HOP_INCOMING = 1,
    RSVP_TEM_HOP_OUTGOING = 2,
};
inline constexpr uint8_t RSVP_TEM_RRO_INCOMING = 0x40; // the first mark as a flag of an RRO entry
struct RSVP_TEM_HOP_S {
    uint32_t isNodeId;
    uint32_t mark;
    uint32_t address;
    uint32_t prefixLength;
    uint32_t label; // all ones: none
    uint32_t flags; // RSVP_RRO_
};
void RSVP_WireTemHop(auto &io, auto &hop)
{
    WIRE_U32(hop.isNodeId);
    WIRE_U32(hop.mark);
    WIRE_U32(hop.address);
    WIRE_U32(hop.prefixLength);
    WIRE_U32(hop.label);
    WIRE_U32(hop.flags);
}

// The value of a bandwidth TLV, in kbit/s.
struct RSVP_TEM_BANDWIDTHS_S {
    uint8_t mask; // the class types that are told
    uint32_t kbps[RSVP_TEM_CLASS_TYPES];
};
inline void RSVP_AddTemBandwidth(RSVP_TEM_BANDWIDTHS_S &bandwidths, uint8_t classType, uint32_t kbps)
{
    bandwidths.mask |= static_cast<uint8_t>(1 << classType);
    bandwidths.kbps[classType] = kbps;
}
void RSVP_WriteTemBandwidths(RSVP_WRITER_S &io, uint16_t tlvType, const RSVP_TEM_BANDWIDTHS_S &bandwidths);
uint32_t RSVP_TemKbps(float bytesPerSecond); // rounded down; 0 for what is not a number

uint32_t RSVP_EncodePathToTem(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncodeResvMsgToTem(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local);

// A batch update has the same TLVs under other types.
uint32_t RSVP_EncTlvPathReport(RSVP_WRITER_S &out, uint16_t tlvType, const RSVP_TEM_SIGNAL_INFO_S &info,
                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncTlvResvReport(RSVP_WRITER_S &out, uint16_t tlvType, const RSVP_TEM_SIGNAL_INFO_S &info,
                               RSVP_LOCAL_DATA_S *local);
// Their values, and the parts of these.
uint32_t RSVP_EncTlvSubPath(RSVP_WRITER_S &out, const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncTlvSubResv(RSVP_WRITER_S &out, const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local);
void RSVP_EncTlvReportCommAttr(RSVP_WRITER_S &io, const RSVP_TEM_SIGNAL_INFO_S &info, uint8_t reportKind,
                               RSVP_LOCAL_DATA_S *local);
void RSVP_EncTlvReportSessionAttr(RSVP_WRITER_S &out, const RSVP_TEM_SIGNAL_INFO_S &info);
RSVP_SESSION_ATTR_S RSVP_FillSessionAttrForTem(const RSVP_TEM_SIGNAL_INFO_S &info);
void RSVP_EncTlvDste(RSVP_WRITER_S &out, const RSVP_CLASSTYPE_S &classType);
void RSVP_EncTlvPathCheck(RSVP_WRITER_S &out, const RSVP_TEM_SIGNAL_INFO_S &info);

// The recorded route, from the ingress to the egress.
uint32_t RSVP_EncTlvRroHop(RSVP_WRITER_S &io, const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CalRroInfoNodeNum(const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FillPsbRroHopForTem(RSVP_WRITER_S &out, const RSVP_RRO_INFO_S *pathRro);
void RSVP_FillLocalRroHopForTem(RSVP_WRITER_S &out, const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FillRsbRroHopForTem(RSVP_WRITER_S &out, const RSVP_RRO_INFO_S *resvRro);
uint32_t RSVP_EncTlvRroSrlg(RSVP_WRITER_S &io, const RSVP_TEM_SIGNAL_INFO_S &info);
uint32_t RSVP_CalRroInfoSrlgNum(const RSVP_TEM_SIGNAL_INFO_S &info);

// P2MP: the sub-group with the one leaf that is reported, described or only named.
uint32_t RSVP_TEMRSVPI_EncTlvSubGroupID(RSVP_WRITER_S &out, const RSVP_TEM_SIGNAL_INFO_S &info,
                                        RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TEMRSVPI_EncTlvS2lSubLSP(RSVP_WRITER_S &io, const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local);
void RSVP_TEMRSVPI_EncTlvSubGroupIDByPsbKey(RSVP_WRITER_S &out, const RSVP_S2L_SUB_LSP_KEY_S &key);
void RSVP_TEMRSVPI_EncTlvS2lSubLSPByPsbKey(RSVP_WRITER_S &out, const RSVP_S2L_SUB_LSP_KEY_S &key);

// Sizes, from a dry run: what a report TLV of this type has beyond the shortest one, and a whole Path report.
uint32_t RSVP_PreCalcDynPartSize(const RSVP_TEM_SIGNAL_INFO_S &info, uint16_t tlvType, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CalcPathReportSize(const RSVP_TEM_SIGNAL_INFO_S &info, RSVP_LOCAL_DATA_S *local);
