#include "tests/support/leftovers.h"

#include <functional>

#include "basic/maintain/rsvp_bas_maintain.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_if.h"
#include "lab/lab.h"
#include "platform/ids.h"
#include "scheduler/rsvp_sch_init_data.h"

using Note = std::function<void(const char *name, size_t count)>;

static void NoteInstance(const RSVP_LOCAL_DATA_S *local, const Note &note)
{
    const RSVP_LOCAL_MODEL_S &model = local->model;
    note("session trees", RSVP_TreeIsEmpty(model.sessionTree) ? 0 : 1);
    note("sessions", model.SessionCount + model.p2mpSessionCount);
    note("PSBs", model.totalPsbCount);
    note("ingress PSBs", model.ingressPsbCount);
    note("branches", model.inBranchCount + model.outBranchCount);
    note("path receive caches", model.PathRcvCacheCount + model.p2mpPathRcvCacheCount);
    note("path send caches", model.PathSndCacheCount + model.p2mpPathSndCacheCount);
    note("resv receive caches", model.ResvRcvCacheCount + model.p2mpResvRcvCacheCount);
    note("resv send caches", model.ResvSndCacheCount + model.p2mpResvSndCacheCount);
    note("queued messages", local->lsp.queuedMsgCount);
    note("LSPs that are up", local->lsp.TotalLspNum);
    note("binding ids", GRESM_TakenCount(local->frame.bindIdPool));
    note("Path sub-group ids", GRESM_TakenCount(local->frame.pathSubGroupPool));
    note("Resv sub-group ids", GRESM_TakenCount(local->frame.resvSubGroupPool));
}

static Note NoteIn(std::string &text)
{
    return [&text](const char *name, size_t count) {
        if (count != 0)
            text += " " + std::to_string(count) + " " + name;
    };
}

static std::string LeftoversOf(const LabRouter &router)
{
    std::string text;
    const Note note = NoteIn(text);
    note("cross-connects", router.lsc.CrossConnects().size());
    note("LSPs that end here", router.tem.EgressCount());
    note("bindings at the tunnel manager", router.tem.bypasses.Bindings().size());
    for (const LabInstance &instance : router.instances)
        if (const RSVP_LOCAL_DATA_S *local = instance.Master().Local())
            NoteInstance(local, note);
    return text;
}

std::string Leftovers(Lab &lab)
{
    std::string text;
    for (const auto &router : lab.Routers())
        if (const std::string left = LeftoversOf(*router); !left.empty())
            text += router->Name() + ":" + left + "\n";
    return text;
}

std::string LeftoversOnStandbys(Lab &lab)
{
    std::string text;
    for (const auto &router : lab.Routers())
        for (Component *copy : router->Copies())
            if (std::string left; copy->Local() && copy->Local()->RsvpWorkMode == RSVP_ROLE_SLAVE) {
                NoteInstance(copy->Local(), NoteIn(left));
                text += left.empty() ? "" : router->Name() + ":" + left + "\n";
            }
    return text;
}

static std::vector<Component *> Masters(const Lab &lab)
{
    std::vector<Component *> masters;
    for (const auto &router : lab.Routers())
        for (const LabInstance &instance : router->instances)
            if (Component &master = instance.Master(); master.IsAlive())
                masters.push_back(&master);
    return masters;
}

MemoryMark::MemoryMark(Lab &marked) : lab(marked), before(Blocks()) {}

std::map<std::string, size_t> MemoryMark::Blocks() const
{
    std::map<std::string, size_t> blocks;
    for (Component *master : Masters(lab)) {
        const Component::Scope scope(*master);
        RSVP_LOCAL_DATA_S *local = master->Local();
        RSVP_FreeMaintainRecords(local);
        RSVP_ReleaseLastRecordCacheList(local);
        for (RSVP_IFENTRY_S &ifEntry : local->interface.ifTree)
            RSVP_Free(&ifEntry.statInfo, local);
        for (const std::string &block : master->MemoryBlocks())
            blocks[master->Home().Name() + ": " + block.substr(0, block.find(','))]++;
    }
    return blocks;
}

std::string MemoryMark::Growth() const
{
    std::string text;
    for (const auto &[place, count] : Blocks()) {
        const auto then = before.find(place);
        const size_t had = then == before.end() ? 0 : then->second;
        if (count > had)
            text += place + " holds " + std::to_string(count - had) + " more\n";
    }
    return text;
}
