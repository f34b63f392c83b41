// The five routers on which one-to-one backup is shown, and one LSP from A to D that asks for it.
//
//     A --- B --- C --- D
//      \     \   /     /
//       `------ E -----'
#pragma once
#include <gtest/gtest.h>
#include <string>

#include "lab/configure.h"
#include "lab/lab.h"
#include "tests/support/leftovers.h"

struct DetourLab : Lab {
    static constexpr char kMap[] = "A-B-C-D A-E B-E E-C E-D";

    explicit DetourLab(uint64_t seed = 1, std::string_view map = kMap, bool hasStandby = false,
                       const std::vector<std::string> &instances = {})
        : Lab(map, {.hasStandby = hasStandby, .instances = instances, .seed = seed})
    {
        ConfigureAll(*this, GlobalConfig{.detour = true});
        RunFor(std::chrono::seconds(1));
    }

    static LspSpec Spec() // by strict hops, whichever links are up
    {
        std::vector<RouteHop> route;
        for (const char *hop : {"10.0.1.1", "10.0.1.2", "10.0.2.1", "10.0.2.2", "10.0.3.1", "10.0.3.2"})
            route.push_back({ParseAddress(hop), false});
        return Protected({.to = "D", .route = route}, FastReroute{.methods = FastReroute::kOneToOne});
    }
    void Create() { lsp = (*this)["A"].tem.Create(Spec()); }
    void BringUp()
    {
        Create();
        RunFor(std::chrono::seconds(5));
        Ladder();
    }

    std::string Way() { return RoutersIn(Trace(lsp)); } // of a packet: "ABCD"; '|' marks its loss

    // The way from each PLR over its detour, by the label controllers' tables: "AED BED CED".
    std::string Detours()
    {
        std::string text;
        for (const auto &router : Routers())
            if (const CrossConnect *xc = router->lsc.Find(lsp); xc && xc->detour)
                text += (text.empty() ? "" : " ") + router->Name() + Follow(*xc->detour);
        return text;
    }

    Lsp lsp{};

  private:
    static std::string RoutersIn(const std::string &trace)
    {
        std::string names;
        for (char letter : trace)
            if (letter == '|' || (letter >= 'A' && letter <= 'Z'))
                names += letter;
        return names;
    }

    std::string Follow(const OutSegment &out, size_t hopsLeft = 8)
    {
        for (const auto &router : Routers()) {
            if (!router->sim.node.Owner(out.nextHop))
                continue;
            const auto *entry = router->lsc.Lookup(out.label);
            if (!entry || hopsLeft == 0 || (entry->second.outs.empty() && !entry->second.isEgress))
                break;
            const CrossConnect &xc = entry->second;
            return router->Name() + (xc.isEgress ? "" : Follow(xc.isOnDetour ? *xc.detour : xc.outs[0], hopsLeft - 1));
        }
        return "|";
    }
};

inline void ExpectCleanEnd(DetourLab &lab, Loop::Time within = std::chrono::seconds(1))
{
    lab["A"].tem.Delete(lab.lsp);
    lab.RunFor(within);
    EXPECT_EQ(Leftovers(lab), "");
}
