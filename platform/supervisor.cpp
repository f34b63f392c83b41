/*
 * Plays the supervisor of a router: it leads a pair of component copies with one PID through the
 * roles of master and slave. Start, SwitchOver and the other manoeuvres queue steps for the PID,
 * and Next sends the order of the front step. The component's reply comes back through the HAF
 * functions to Answer or Acknowledge, which schedule Finish, and Finish goes on to the next step.
 * One manoeuvre runs per PID, and a new one replaces the old. Apart from that it tells subscribers
 * about their partners and about load.
 */
#include "platform/supervisor.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/sim/log.h"
#include "platform/sim/registry.h"
#include "platform/sim/supervisor.h"

using namespace std::chrono_literals;

namespace
{
constexpr uint8_t kOrders = 32; // sub-interfaces
constexpr uint8_t kOverload = 36;
constexpr uint32_t kUnknown = 0xFFFFFFFF; // status of a partner that nobody has heard of
// After this time without a reply, an order for which MayStaySilent holds counts as done.
constexpr auto kSilence = 5s;
// Pause before a refused prompt primary is sent again.
constexpr auto kRepeat = 1s;

const char *OrderName(uint8_t type)
{
    switch (type) {
    case HAF_START_WORK:
        return "start work";
    case HAF_PROMPT_PRIMARY:
        return "prompt primary";
    case HAF_STOP_PRIMARY:
        return "stop primary";
    case HAF_NEW_BACKUP:
        return "new backup";
    case HAF_BACKUP_GONE:
        return "backup gone";
    case HAF_STOP_WORK:
        return "stop work";
    default:
        return "order";
    }
}

// A copy without protection has nothing to say to the first, one that does not work nothing to the second.
bool MayStaySilent(uint8_t type)
{
    return type == HAF_BACKUP_GONE || type == HAF_STOP_WORK;
}

uint8_t TypeOf(const void *msg)
{
    return static_cast<const uint8_t *>(msg)[3];
}

// Word 'index' of an order of this type, or false.
bool ReadWord(const void *msg, uint8_t type, size_t index, uint32_t *word)
{
    // Send lays an order out as length in bytes 0 and 1, type in byte 3, number from byte 4 and
    // words from byte 8. Word 1 fills bytes 12 to 15, so its end is 16 and the message must claim
    // at least 16 bytes. On failure the target is not written.
    const size_t end = 8 + 4 * index + 4;
    if (!msg || !word || TypeOf(msg) != type || LoadBe16(msg) < end)
        return false;
    *word = LoadBe32(static_cast<const uint8_t *>(msg) + end - 4);
    return true;
}

Supervisor *SupervisorOf(uint32_t cid)
{
    const auto *component = Registry::Find<Component>(IdKind::Cid, cid);
    return component ? Registry::Find<Supervisor>(IdKind::Supervisor, component->Home().Number()) : nullptr;
}

uint32_t Acknowledge(const void *msg, uint8_t type)
{
    if (!msg || TypeOf(msg) != type)
        return 1;
    // The number in the message leads to the supervisor that sent it. Acknowledge removes that
    // entry, so a second acknowledgement of the same order returns 1.
    const uint32_t order = LoadBe32(static_cast<const uint8_t *>(msg) + 4);
    auto *supervisor = Registry::Find<Supervisor>(IdKind::Order, order);
    return supervisor && supervisor->Acknowledge(type, order) ? 0 : 1;
}

uint32_t Answer(uint8_t type, uint32_t cid, uint32_t ret)
{
    // These replies carry no order number; the supervisor matches them by type and sender.
    Supervisor *supervisor = SupervisorOf(cid);
    return supervisor && supervisor->Answer(type, cid, ret) ? 0 : WrongUse();
}
} // namespace

uint32_t HAF_GetHaRole(const void *msg, uint16_t *role)
{
    uint32_t word = 0;
    if (!role || !ReadWord(msg, HAF_START_WORK, 0, &word))
        return 1;
    *role = static_cast<uint16_t>(word);
    return 0;
}

uint32_t HAF_GetBackupCompCid(const void *msg, uint32_t *cid)
{
    return ReadWord(msg, HAF_NEW_BACKUP, 0, cid) ? 0 : 1;
}

uint32_t HAF_GetNewBackupCause(const void *msg, uint32_t *cause)
{
    return ReadWord(msg, HAF_NEW_BACKUP, 1, cause) ? 0 : 1;
}

uint32_t HAF_GetPartnerInfo(const void *msg, HAF_PARTNER_S *partner)
{
    HAF_PARTNER_S read;
    // Word 4 is read first because it is the last: when it fits, the message claims 28 bytes or
    // more and words 0 to 3 fit too, so their results need no test. Reading into a local copy
    // leaves the caller's structure untouched on failure.
    if (!partner || !ReadWord(msg, HAF_PARTNER_STATUS, 4, &read.cause))
        return 1;
    ReadWord(msg, HAF_PARTNER_STATUS, 0, &read.id);
    ReadWord(msg, HAF_PARTNER_STATUS, 1, &read.status);
    ReadWord(msg, HAF_PARTNER_STATUS, 2, &read.subStatus);
    ReadWord(msg, HAF_PARTNER_STATUS, 3, &read.zero);
    *partner = read;
    return 0;
}

uint32_t HAF_SendNewBackupAck(const void *msg)
{
    return Acknowledge(msg, HAF_NEW_BACKUP);
}

uint32_t HAF_SendBackupGoneAck(const void *msg)
{
    return Acknowledge(msg, HAF_BACKUP_GONE);
}

uint32_t HAF_PartnerStatusAck(const void *msg)
{
    return Acknowledge(msg, HAF_PARTNER_STATUS);
}

uint32_t HAF_SendStartWorkRsp(uint32_t cid, uint32_t ret)
{
    return Answer(HAF_START_WORK, cid, ret);
}

uint32_t HAF_SendPromptPrimaryRsp(uint32_t cid, uint32_t ret)
{
    return Answer(HAF_PROMPT_PRIMARY, cid, ret);
}

uint32_t HAF_SendStopPrimaryRsp(uint32_t cid, uint32_t ret)
{
    return Answer(HAF_STOP_PRIMARY, cid, ret);
}

uint32_t HAF_SendStopWorkRsp(uint32_t cid, uint32_t ret)
{
    return Answer(HAF_STOP_WORK, cid, ret);
}

uint32_t HAF_SendBackupReady(uint32_t cid, uint32_t ret)
{
    return Answer(HAF_BACKUP_READY, cid, ret);
}

uint32_t HAF_Subscribe(uint32_t cid, const HAF_SUBS_S *how, uint32_t count, const uint32_t *ids)
{
    Supervisor *supervisor = SupervisorOf(cid);
    // A null list is accepted as long as the count is 0.
    if (!supervisor || !how || (!ids && count != 0))
        return WrongUse();
    for (uint32_t i = 0; i < count; i++)
        supervisor->Subscribe(cid, ids[i]);
    return 0;
}

uint32_t HAF_UnSubscribe(uint32_t cid, const HAF_SUBS_S *how, uint32_t count, const uint32_t *ids)
{
    Supervisor *supervisor = SupervisorOf(cid);
    if (!supervisor || !how || (!ids && count != 0))
        return WrongUse();
    for (uint32_t i = 0; i < count; i++)
        supervisor->Unsubscribe(cid, ids[i]);
    return 0;
}

uint32_t SSP_JoinNmCgroupByCid(uint32_t)
{
    return 0;
}

uint32_t SSP_SubscribeCpuReliOvLoad(uint32_t cid, uint32_t on)
{
    Supervisor *supervisor = SupervisorOf(cid);
    if (!supervisor)
        return WrongUse();
    supervisor->SubscribeLoad(cid, on != 0);
    return 0;
}

uint32_t SSP_SetThreshold(uint32_t cid, uint32_t percent, uint32_t)
{
    Supervisor *supervisor = SupervisorOf(cid);
    if (!supervisor)
        return WrongUse();
    supervisor->SetThreshold(cid, percent);
    return 0;
}

uint32_t SSP_JudgeInThreshold(uint32_t cid, uint32_t)
{
    const Supervisor *supervisor = SupervisorOf(cid);
    // Judged by the load level alone: 1 at level 0 or without a supervisor, 0 at levels 1 to 5.
    return !supervisor || supervisor->Load(cid) == 0 ? 1 : 0;
}

uint32_t SSP_CpuReliOverLoadLevel(uint32_t cid, uint32_t *level)
{
    const Supervisor *supervisor = SupervisorOf(cid);
    if (!level)
        return WrongUse();
    *level = supervisor ? supervisor->Load(cid) : 0;
    return 0;
}

uint32_t SSP_OverLoadAck(const void *msg, RSVP_LOCAL_DATA_S *)
{
    return Acknowledge(msg, HAF_OVERLOAD_NOTICE);
}

uint32_t SSP_OverLoadGetType(const void *msg, uint32_t *type, uint32_t *state)
{
    // The state is held back until the type has been read as well, so a failure changes neither of
    // the caller's variables.
    uint32_t readState = 0;
    if (!state || !ReadWord(msg, HAF_OVERLOAD_NOTICE, 1, &readState) || !ReadWord(msg, HAF_OVERLOAD_NOTICE, 0, type))
        return 1;
    *state = readState;
    return 0;
}

// The component 'self' ignores its messages. It is the one handed to the loop with the timers and
// deferred calls of this class, and the destructor kills it.
Supervisor::Supervisor(Router &home) : router(home), self(home.Add({.onMessage = [](const uint8_t *) {}}))
{
    Registry::Put(IdKind::Supervisor, router.Number(), this);
    router.onChange = [this] { TellPartners(); };
}

Supervisor::~Supervisor()
{
    // The callback holds this object, so it must go before the object does. Cleared first, it
    // cannot run TellPartners during the Kill calls below either.
    router.onChange = nullptr;
    for (const uint32_t order : orders)
        Registry::Remove(IdKind::Order, order);
    for (const auto &[cid, copy] : copies)
        copy.agent->Kill();
    self.Kill();
    // The entry is removed only if it is still this object's, not when another supervisor has
    // registered for the same router number.
    if (Registry::Find<Supervisor>(IdKind::Supervisor, router.Number()) == this)
        Registry::Remove(IdKind::Supervisor, router.Number());
}

Supervisor::Copy &Supervisor::CopyOf(uint32_t cid)
{
    // The entry and its agent are made on first use. The agent is the sender of the orders to this
    // one copy, at the same location when the copy is registered, so the agent's CID identifies
    // the copy; Answer relies on that.
    Copy &copy = copies[cid];
    if (!copy.agent) {
        const auto *component = Registry::Find<Component>(IdKind::Cid, cid);
        copy.agent =
            &router.Add({.location = component ? component->Location() : 0, .onMessage = [](const uint8_t *) {}});
    }
    return copy;
}

// The number of the order, or 0 when nobody is there to take it.
uint32_t Supervisor::Send(uint32_t cid, uint8_t type, const std::vector<uint32_t> &words, uint8_t subInterface)
{
    const uint32_t order = Registry::NewNumber(IdKind::Order);
    std::vector<uint8_t> bytes;
    // The length counts the 8 bytes of the head: an order with two words says 16.
    AppendBe16(bytes, static_cast<uint16_t>(8 + 4 * words.size()));
    bytes.push_back(0);
    bytes.push_back(type);
    AppendBe32(bytes, order);
    for (const uint32_t word : words)
        AppendBe32(bytes, word);
    // The order is recorded only after it has been posted, so one that nobody took leaves nothing
    // to clean up. 0 is kept free as the sign of that failure.
    if (!router.GetLoop().Post(cid, DMS_IID_ORDINARY, 0, subInterface, CopyOf(cid).agent->Cid(), bytes))
        return 0;
    orders.insert(order);
    Registry::Put(IdKind::Order, order, this);
    return order;
}

// --- Manoeuvres ---

void Supervisor::Run(uint32_t pid, std::deque<Step> steps)
{
    Pair &pair = pairs[pid];
    // Drops whatever was under way for this PID: the timer is cancelled, and with the order number
    // at 0 a late reply to the old order no longer matches.
    router.GetLoop().Cancel(pair.silence);
    pair.order = 0;
    pair.steps = std::move(steps);
    Next(pid);
}

void Supervisor::Next(uint32_t pid)
{
    Pair &pair = pairs[pid];
    if (pair.steps.empty())
        return;
    Step &step = pair.steps.front();
    // The wait is taken out of the step as the timer is set; otherwise the second call of Next
    // would wait again instead of sending. The timer is kept in 'silence', where Run can cancel
    // it.
    if (const Loop::Time wait = std::exchange(step.wait, 0s); wait != 0s) {
        pair.silence = router.GetLoop().After(
            wait, [this, pid] { Next(pid); }, &self);
        return;
    }
    // Runs before each sending, so again when a prompt primary is repeated; it has to bear being
    // run twice.
    if (step.before)
        step.before();
    pair.order = Send(step.to->Cid(), step.order, step.words);
    // Nobody took the order, which ends the manoeuvre like a refusal. The number 0 equals
    // pair.order, so Finish accepts it, and it also tells Finish not to repeat a prompt primary.
    if (pair.order == 0) {
        Finish(pid, 0, 1);
        return;
    }
    // Silence counts as success here. The number is captured so that this timer cannot finish a
    // later order. Other orders wait without a limit.
    if (MayStaySilent(step.order))
        pair.silence = router.GetLoop().After(
            kSilence, [this, pid, order = pair.order] { Finish(pid, order, 0); }, &self);
}

// The step that waits for this order has its answer.
void Supervisor::Finish(uint32_t pid, uint32_t order, uint32_t ret)
{
    Pair &pair = pairs[pid];
    if (pair.steps.empty() || pair.order != order)
        return; // another manoeuvre has begun meanwhile
    router.GetLoop().Cancel(pair.silence);
    pair.order = 0;
    // The step stays at the front and is sent again after 1 s, until the copy accepts, cannot be
    // reached any more (order 0) or another manoeuvre takes over.
    if (ret != 0 && order != 0 && pair.steps.front().order == HAF_PROMPT_PRIMARY) { // else there would be no master
        pair.steps.front().wait = kRepeat;
        Next(pid);
        return;
    }
    // Moved out before the queue shrinks, because the failure text and 'after' still need it.
    const Step step = std::move(pair.steps.front());
    pair.steps.pop_front();
    if (ret != 0) {
        failures.push_back(std::string(OrderName(step.order)) + " refused by " + std::to_string(step.to->Cid()));
        ZIB_syslog(3, "supervisor: %s", failures.back().c_str());
        // The later steps build on this one, so a refusal drops them all.
        pair.steps.clear();
        return;
    }
    // Comes before Next, so that the following step already meets its effect, such as the swapped
    // roles in SwitchOver.
    if (step.after)
        step.after();
    Next(pid);
}

// The PID moves first: what the peers answer must reach the new master.
Supervisor::Step Supervisor::BecomeMaster(Component &copy, uint8_t order)
{
    // Start work has to name the role; prompt primary says it by its type and has no words.
    return {.order = order,
            .to = &copy,
            .words = order == HAF_START_WORK ? std::vector<uint32_t>{HAF_ROLE_MASTER} : std::vector<uint32_t>{},
            .before = [this, &copy] {
                router.SetMaster(copy.Pid(), copy.Cid());
                CopyOf(copy.Cid()).isWorking = true;
            }};
}

Supervisor::Step Supervisor::NewBackup(Component &master, const Component &slave, uint32_t cause)
{
    // The causes passed in this class are 0 at the first start, 1 after a switch-over and 2 for a
    // restarted or added slave; AnnounceBackup passes on its caller's.
    return {HAF_NEW_BACKUP, &master, {slave.Cid(), cause}};
}

static void ConstructOnce(Component &copy)
{
    // Local data shows that the copy has been constructed, so a second call does nothing.
    if (!copy.Local())
        copy.Construct();
}

void Supervisor::Start(Component &master, Component *slave)
{
    const uint32_t pid = master.Pid();
    Pair &pair = pairs[pid];
    pair.master = &master;
    pair.slave = slave;
    pair.isProtected = false;

    ConstructOnce(master);
    // The order of steps matters: the master works first, then the slave, and only then does the
    // master hear of its backup, which by that time has accepted its own start. The pair counts as
    // protected once the master reports the backup ready.
    std::deque<Step> steps = {BecomeMaster(master, HAF_START_WORK)};
    if (slave) {
        ConstructOnce(*slave);
        steps.push_back(
            {HAF_START_WORK, slave, {HAF_ROLE_SLAVE}, [this, slave] { CopyOf(slave->Cid()).isWorking = true; }});
        steps.push_back(NewBackup(master, *slave, 0));
    }
    Run(pid, std::move(steps));
}

void Supervisor::SwitchOver(uint32_t pid)
{
    Pair &pair = pairs[pid];
    if (!pair.master || !pair.slave || !pair.slave->IsAlive()) {
        WrongUse();
        return;
    }
    // Taken now, because the swap between the first and second step changes what pair.master and
    // pair.slave point to, while the steps must keep their targets.
    Component &former = *pair.master;
    Component &next = *pair.slave;
    const auto exchange = [&pair] { // a master that refuses to stop stays the master
        std::swap(pair.master, pair.slave);
        pair.isProtected = false;
    };
    Run(pid, {{.order = HAF_STOP_PRIMARY, .to = &former, .after = exchange},
              BecomeMaster(next, HAF_PROMPT_PRIMARY),
              NewBackup(next, former, 1)});
}

void Supervisor::FailMaster(uint32_t pid, Loop::Time unnoticed)
{
    Pair &pair = pairs[pid];
    if (!pair.master || !pair.slave) {
        WrongUse();
        return;
    }
    // The roles change at once, unlike in SwitchOver, since a failed master cannot reply. From
    // here pair.slave is the failed copy, which is killed but stays in the pair, where
    // RestartSlave can take it up again.
    std::swap(pair.master, pair.slave);
    pair.isProtected = false;
    CopyOf(pair.slave->Cid()).isWorking = false;
    pair.slave->Kill();
    Step takeOver = BecomeMaster(*pair.master, HAF_PROMPT_PRIMARY);
    // The failure is noticed only after this time: until then the new master gets no order and the
    // PID is not moved to it.
    takeOver.wait = unnoticed;
    Run(pid, {std::move(takeOver)});
}

void Supervisor::RestartSlave(uint32_t pid)
{
    Pair &pair = pairs[pid];
    if (!pair.master || !pair.slave) {
        WrongUse();
        return;
    }
    Component *slave = pair.slave;
    pair.isProtected = false;
    CopyOf(slave->Cid()).isWorking = false;
    slave->Kill();
    // Runs just before the second step is sent, so the slave is built anew only after the master
    // has acknowledged the loss or stayed silent for 5 s.
    const auto construct = [this, slave] {
        slave->Construct();
        CopyOf(slave->Cid()).isWorking = true;
    };
    Run(pid, {{HAF_BACKUP_GONE, pair.master, {}},
              {HAF_START_WORK, slave, {HAF_ROLE_SLAVE}, construct},
              NewBackup(*pair.master, *slave, 2)});
}

void Supervisor::LoseSlave(uint32_t pid)
{
    Pair &pair = pairs[pid];
    if (!pair.master || !pair.slave) {
        WrongUse();
        return;
    }
    // Empties the slot as well, which AddSlave requires; after RestartSlave the same copy remains
    // the slave.
    Component *slave = std::exchange(pair.slave, nullptr);
    pair.isProtected = false;
    CopyOf(slave->Cid()).isWorking = false;
    slave->Kill();
    Run(pid, {{HAF_BACKUP_GONE, pair.master, {}}});
}

void Supervisor::AddSlave(uint32_t pid, Component &slave)
{
    Pair &pair = pairs[pid];
    if (!pair.master || pair.slave) {
        WrongUse();
        return;
    }
    pair.slave = &slave;
    pair.isProtected = false;
    const auto construct = [this, &slave] {
        // An added copy may have been constructed already, while RestartSlave has just killed its
        // own and constructs without asking.
        ConstructOnce(slave);
        CopyOf(slave.Cid()).isWorking = true;
    };
    Run(pid, {{HAF_START_WORK, &slave, {HAF_ROLE_SLAVE}, construct}, NewBackup(*pair.master, slave, 2)});
}

void Supervisor::Stop(Component &copy)
{
    // Counts as idle from now on, but is destroyed only after it has accepted the order or stayed
    // silent for 5 s. A refusal leaves it undestroyed.
    CopyOf(copy.Cid()).isWorking = false;
    Pair &pair = pairs[copy.Pid()];
    pair.isProtected = false;
    Run(copy.Pid(), {{.order = HAF_STOP_WORK, .to = &copy, .after = [&copy] { copy.Destroy(); }}});
}

void Supervisor::AnnounceBackup(uint32_t pid, uint32_t cause)
{
    const Pair &pair = pairs[pid];
    // Sends new backup alone, without starting a copy or changing the protection, and like the
    // others replaces a manoeuvre that is still running for this PID.
    if (pair.master && pair.slave)
        Run(pid, {NewBackup(*pair.master, *pair.slave, cause)});
    else
        WrongUse();
}

bool Supervisor::IsBusy() const
{
    // A step leaves the queue only when it is finished, so waiting for a timer or a reply counts
    // as busy too.
    return std::any_of(pairs.begin(), pairs.end(), [](const auto &pair) { return !pair.second.steps.empty(); });
}

bool Supervisor::IsProtected(uint32_t pid) const
{
    const auto pair = pairs.find(pid);
    return pair != pairs.end() && pair->second.isProtected;
}

bool Supervisor::IsCopying() const
{
    // True while some slave is alive and working but its master has not yet reported the backup
    // ready.
    return std::any_of(pairs.begin(), pairs.end(), [this](const auto &each) {
        const Pair &pair = each.second;
        return pair.slave && pair.slave->IsAlive() && IsWorking(pair.slave->Cid()) && !pair.isProtected;
    });
}

bool Supervisor::IsWorking(uint32_t cid) const
{
    const auto copy = copies.find(cid);
    return copy != copies.end() && copy->second.isWorking;
}

bool Supervisor::Answer(uint8_t type, uint32_t cid, uint32_t ret)
{
    // The stop-work answer names the agent that once sent start work.
    const auto agent =
        std::find_if(copies.begin(), copies.end(), [cid](const auto &copy) { return copy.second.agent->Cid() == cid; });
    // An answer that names the copy itself matches no agent and is used as it is.
    if (type == HAF_STOP_WORK && agent != copies.end())
        cid = agent->first;
    const auto *component = Registry::Find<Component>(IdKind::Cid, cid);
    if (!component)
        return false;
    const auto found = pairs.find(component->Pid());
    if (found == pairs.end())
        return false;

    Pair &pair = found->second;
    // Belongs to no step and leaves the queue alone. Only a result of 0 from the present master
    // protects the pair; a failure, or a report from the other copy, takes the protection away.
    if (type == HAF_BACKUP_READY) {
        pair.isProtected = ret == 0 && pair.master == component;
        if (ret != 0)
            failures.push_back("backup not ready at " + std::to_string(cid));
        return true;
    }
    // A reply that fits no waiting order is logged and still counts as handled, so the component
    // is not blamed for wrong use. The order number is tested first because it is nonzero only
    // while a step is queued, which keeps front() off an empty queue.
    if (pair.order == 0 || pair.steps.front().order != type || pair.steps.front().to != component) {
        ZIB_syslog(5, "supervisor: late answer %u of 0x%x to %s", ret, cid, OrderName(type));
        return true;
    }
    // Not here: the component is in the middle of its call.
    router.GetLoop().Call([this, pid = component->Pid(), order = pair.order, ret] { Finish(pid, order, ret); }, &self);
    return true;
}

bool Supervisor::Acknowledge(uint8_t, uint32_t order)
{
    Registry::Remove(IdKind::Order, order);
    // An order that this supervisor does not have on its list is reported as a failure to the
    // component.
    if (orders.erase(order) == 0)
        return false;
    // Partner and load messages belong to no step, so for them the removal above is all. An order
    // of a manoeuvre is finished with result 0, after the component's call has returned.
    for (const auto &[pid, pair] : pairs)
        if (pair.order == order)
            router.GetLoop().Call([this, number = pid, order] { Finish(number, order, 0); }, &self);
    return true;
}

// --- Load ---

uint32_t Supervisor::Load(uint32_t cid) const
{
    // A mere question creates no entry: an unknown copy has load 0.
    const auto copy = copies.find(cid);
    return copy == copies.end() ? 0 : copy->second.load;
}

void Supervisor::SetLoad(uint32_t cid, uint32_t level)
{
    Copy &copy = CopyOf(cid);
    // Levels end at 5, so 9 is stored as 5. The new level is kept even when nobody is told.
    const uint32_t before = std::exchange(copy.load, std::min(level, 5U));
    if (copy.load == before || !copy.isLoadWanted)
        return;
    // The notice marks leaving or reaching level 0. From 0 to 3 it goes out with state 1, followed
    // by the level; from 3 to 5 the level goes alone; from 5 to 0 the notice has state 2.
    if ((copy.load == 0) != (before == 0))
        Send(cid, HAF_OVERLOAD_NOTICE, {1, copy.load != 0 ? 1U : 2U}, kOverload);
    Send(cid, HAF_OVERLOAD_LEVEL, {6U << 16 | 8, copy.load, cid}, kOverload);
}

std::string Supervisor::Dump() const
{
    std::string text;
    char line[160];
    for (const auto &[cid, copy] : copies) {
        const auto *component = Registry::Find<Component>(IdKind::Cid, cid);
        // The master is the copy to which the PID leads in the registry, whatever role the pair
        // has in mind.
        const bool isMaster = component && Registry::Find<Component>(IdKind::Pid, component->Pid()) == component;
        std::snprintf(line, sizeof(line), "0x%x %s, %s, load %u, threshold %u%%, %zu partners\n", cid,
                      !component ? "gone"
                      : isMaster ? "master"
                                 : "slave",
                      copy.isWorking ? "working" : "idle", copy.load, copy.threshold, copy.partners.size());
        text += line;
    }
    return text;
}

// --- Partners ---

uint32_t Supervisor::StatusOf(uint32_t partner) const
{
    // What SetPartner was told outranks what is really there. Results are 0 for available, 1 for
    // known but down, and kUnknown.
    const auto set = told.find(partner);
    if (set != told.end())
        return set->second ? 0 : 1;
    for (const IdKind kind : {IdKind::SocketService, IdKind::InterfaceManager, IdKind::PeerExchange})
        if (Registry::Find<void>(kind, partner))
            return 0;
    bool isKnown = false;
    for (const auto &component : router.Components()) {
        // The identifier may be a PID or a CID. Copies of a pair share their PID, so one living
        // copy is enough for 0, and 1 needs all the matching ones to be down.
        const bool isMeant = component->Pid() == partner || component->Cid() == partner;
        if (isMeant && component->IsAlive())
            return 0;
        isKnown |= isMeant;
    }
    return isKnown ? 1 : kUnknown;
}

void Supervisor::TellStatus(uint32_t cid, uint32_t partner, uint32_t status)
{
    // The last three words are sent although they are 0, because HAF_GetPartnerInfo refuses a
    // message without word 4.
    Send(cid, HAF_PARTNER_STATUS, {partner, status, 0, 0, 0});
}

void Supervisor::Subscribe(uint32_t cid, uint32_t partner)
{
    const uint32_t status = StatusOf(partner);
    // The status is remembered even when it is unknown and nothing is sent, so that TellPartners
    // sees the partner's appearance as a change.
    CopyOf(cid).partners[partner] = status;
    if (status != kUnknown)
        TellStatus(cid, partner, status);
}

void Supervisor::Unsubscribe(uint32_t cid, uint32_t partner)
{
    CopyOf(cid).partners.erase(partner);
}

void Supervisor::SetPartner(uint32_t id, bool isAvailable)
{
    told[id] = isAvailable;
    TellPartners();
}

void Supervisor::TellPartners()
{
    for (auto &[cid, copy] : copies) {
        if (!Registry::Find<Component>(IdKind::Cid, cid)) {
            copy.partners.clear(); // a copy that has gone begins anew
            copy.isLoadWanted = false;
            continue;
        }
        for (auto &[partner, last] : copy.partners) {
            const uint32_t status = StatusOf(partner);
            // The exchange stands first so that the new status is stored in any case. A partner
            // going from 0 to unknown and back to 0 causes one message, on its return.
            if (std::exchange(last, status) != status && status != kUnknown)
                TellStatus(cid, partner, status);
        }
    }
}
