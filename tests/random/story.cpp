#include "tests/random/story.h"

#include <algorithm>
#include <sstream>
#include <utility>

#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "lab/packet_text.h"
#include "tests/random/settings.h"
#include "tests/support/standby_copy.h"

using namespace std::chrono_literals;

void Story::Tell(const std::string &text) const
{
    if (file)
        std::fprintf(file, "%9.4f %s\n", static_cast<double>(lab.world.loop.Now().count()) / 1e6, text.c_str());
}

void Story::Listen()
{
    if (!file)
        return;
    lab.world.network.Tap([this](const PacketEvent &packet) {
        Tell(packet.from.node->name + " > " + packet.to.node->name + "  " + PacketText(packet.bytes) +
             (packet.isTunnelled ? "  (in tunnel)" : "") + (packet.isDropped ? "  (lost)" : ""));
    });
    for (const auto &router : lab.Routers()) {
        router->tem.onReport = [this, name = router->Name()](const TunnelReport &report) {
            Tell(name + " = tem  " + report.Text() + ": " + report.lsp.Text() + " leaf " + AddressText(report.leaf));
        };
        router->tem.onCause = [this, name = router->Name()](const RootCause &cause) {
            Tell(name + " = tem  cause " + cause.Text() + ": " + cause.lsp.Text());
        };
        router->lsc.onServed = [this, &at = *router, told = std::set<std::string>{}, isDue = false]() mutable {
            constexpr size_t kGreat = 500; // cross-connects: then it is told once for many requests
            if (at.lsc.CrossConnects().size() < kGreat)
                return TellTable(at, told);
            if (!std::exchange(isDue, true))
                lab.world.loop.After(10ms, [&] {
                    isDue = false;
                    TellTable(at, told);
                });
        };
    }
    if (!Setting("RSVP_COPIES").empty())
        lab.world.loop.After(1s, [this] { TellCopies(); });
}

void Story::TellChanges(const std::string &who, std::istream &now, std::set<std::string> &told) const
{
    std::set<std::string> lines;
    for (std::string line; std::getline(now, line);)
        lines.insert(line);
    for (const std::string &line : told)
        if (!lines.contains(line))
            Tell(who + "  - " + line);
    for (const std::string &line : lines)
        if (!told.contains(line))
            Tell(who + "  + " + line);
    told = std::move(lines);
}

void Story::TellTable(const LabRouter &router, std::set<std::string> &told) const
{
    std::istringstream table(router.lsc.Dump());
    TellChanges(router.Name() + " = lsc", table, told);
}

void Story::TellCopies()
{
    for (const auto &router : lab.Routers()) {
        const bool hasAll = router->standby && std::ranges::all_of(router->Copies(), &Component::IsAlive);
        std::istringstream now(hasAll ? CompareCopies(*router) : "");
        TellChanges(router->Name() + " = standby", now, differences[router.get()]);
    }
    lab.world.loop.After(4s, [this] { TellCopies(); });
}

void Story::DebugAt(Loop::Time time) const
{
    if (!file)
        return;
    for (const Loop::Time at : {time, time + 1s})
        if (at > lab.world.loop.Now())
            lab.world.loop.After(at - lab.world.loop.Now(), [this, isOn = at == time] { Debug(isOn); });
}

void Story::Debug(bool isOn) const
{
    static constexpr uint32_t kTooMuch = RSVP_DBG_OBJECT | RSVP_DBG_PKT_HEX | RSVP_DBG_SOCKET | RSVP_DBG_PKT_VERBOSE;
    lab.world.log.EchoTo(isOn ? file : nullptr);
    for (const auto &router : lab.Routers())
        for (const LabInstance &instance : router->instances)
            for (Component *copy : {&instance.first, instance.standby})
                if (copy && copy->IsAlive())
                    copy->Local()->frame.debugSwitch = isOn ? RSVP_DBG_ALL & ~kTooMuch : 0;
}
