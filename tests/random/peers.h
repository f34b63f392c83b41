// What random events look for at a router.
#pragma once
#include <optional>
#include <utility>
#include <vector>

#include "lab/lab.h"

inline std::vector<std::pair<const char *, StandIn *>> PeersOf(LabRouter &router)
{
    return {{"tem", &router.tem}, {"lsc", &router.lsc}, {"cspf", &router.cspf},
            {"rm", &router.rm},   {"bfd", &router.bfd}, {"gfd", &router.gfd}};
}

inline std::vector<Lsp> LspsOf(const TunnelManager &tem, uint16_t tunnel)
{
    std::vector<Lsp> lsps = tem.WantedLsps();
    std::erase_if(lsps, [tunnel](const Lsp &lsp) { return lsp.tunnel != tunnel; });
    return lsps;
}

inline LabRouter &IngressOf(Lab &lab, const Lsp &lsp)
{
    return lab[lab.world.network.Owner(lsp.sender)->node->name];
}

// At this end of a link, with the neighbour there.
std::optional<Loop::Time> HelloPeriod(const LabRouter &router, const Interface &end); // while it answers
inline bool HasHello(const LabRouter &router, const Interface &end)
{
    return HelloPeriod(router, end).has_value();
}
bool HasBfd(const LabRouter &router, const Interface &end);

bool IsRepairedBy(const LabRouter &router, const Lsp &lsp); // goes on over a bypass or a detour there
bool IsRepaired(const Lab &lab, const Lsp &lsp);            // by any router

// What a tunnel manager drops without a word stays until a second batch leaves it out, an hour later.
inline bool TakesOrders(const LabRouter &router)
{
    return router.tem.IsRegistered();
}
