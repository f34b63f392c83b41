// The tunnel manager's bidirectional LSPs (RFC 3473): what their requests add, and the egress's answer to their Path.
#include "lab/te_link.h"
#include "lab/tunnel_manager.h"

enum : uint16_t {
    kTlvRequestResv = 10,
    kTlvLabelRequest = 48,
    kTlvLocalLabel = 52,
    kTlvRemoteLabel = 53,
    kTlvAdminStatus = 54,
    kTlvNotifyRequest = 55,
    kTlvSuggestedLabel = 70,
};
static constexpr uint8_t kEthernet = 2;        // LSP encoding type
static constexpr uint16_t kEthernetPhy = 33;   // G-PID
static constexpr uint32_t kReflect = 1u << 31; // of ADMIN_STATUS

// Both identifiers of each TE link, and the egress itself, behind the place of the remote label.
std::vector<RouteHop> TunnelManager::TeLinkRoute(const LspSpec &spec, uint32_t destination) const
{
    std::vector<RouteHop> hops;
    for (const Hop &hop : WayTo(destination, spec.via)) {
        const Interface *end = TeLinkBeside(*hop.out);
        if (!end)
            return {};
        hops.push_back({end->teLink->linkId});
        hops.push_back({end->teLink->neighbour});
    }
    hops.push_back({destination});
    return hops;
}

Fields TunnelManager::GmplsTlvs(const GmplsSpec &spec) const
{
    Fields tlvs;
    tlvs.Tlv(kTlvLabelRequest, Fields().U8(kEthernet).U8(spec.switching).U16(kEthernetPhy));
    tlvs.Tlv(kTlvLocalLabel, Fields().U32(spec.localLabel)).Tlv(kTlvRemoteLabel, Fields().U32(spec.remoteLabel));
    tlvs.Tlv(kTlvSuggestedLabel, Fields().U32(GmplsSpec::kAnyLabel));
    if (spec.adminStatus)
        tlvs.Tlv(kTlvAdminStatus, Fields().U32(*spec.adminStatus));
    if (spec.asksForNotify)
        tlvs.Tlv(kTlvNotifyRequest, Fields().U32(home.router.node.routerId));
    return tlvs;
}

// The Resv reflects the admin status of the Path (RFC 3473 7.2).
void TunnelManager::AnswerGmplsPath(const TunnelReport &report)
{
    if (!report.Find(kTlvLabelRequest))
        return;
    Fields request = KeyOf(report.lsp);
    if (const std::optional<uint32_t> status = report.Word(kTlvAdminStatus))
        request.Tlv(kTlvAdminStatus, Fields().U32(*status & ~kReflect));
    Request(Fields().Tlv(kTlvRequestResv, request));
}
