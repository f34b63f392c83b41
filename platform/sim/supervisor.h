// The system supervisor of a router: brings copies of a component to work, moves the master's role between them, tells
// them which partners are there and how loaded they are.
#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "platform/sim/host.h"
#include "platform/supervisor.h"

class Supervisor
{
  public:
    explicit Supervisor(Router &home); // which outlives it
    ~Supervisor();
    Supervisor(const Supervisor &) = delete;
    Supervisor &operator=(const Supervisor &) = delete;

    // Manoeuvres. They return at once; each step starts when the answer to the one before is in, and a refused step
    // ends the manoeuvre, except that a copy is told every second to become master until it does. A new one for the
    // same component takes the place of one that is under way.
    void Start(Component &master, Component *slave = nullptr); // constructs them where that is still to be done
    void SwitchOver(uint32_t pid);
    // The master's board is lost now; the slave takes over when that has been noticed, in 1 to 9 s as a rule.
    void FailMaster(uint32_t pid, Loop::Time unnoticed = {});
    void RestartSlave(uint32_t pid);                   // also brings back the copy that was lost with FailMaster
    void LoseSlave(uint32_t pid);                      // with its board; the master is told
    void AddSlave(uint32_t pid, Component &slave);     // in place of one that was lost, or of none
    void Stop(Component &copy);                        // and destroys it
    void AnnounceBackup(uint32_t pid, uint32_t cause); // 3: without a batch

    bool IsBusy() const;                  // a manoeuvre is under way
    bool IsProtected(uint32_t pid) const; // the slave has its copy of the state
    bool IsCopying() const;               // a slave that works does not have it yet
    bool IsWorking(uint32_t cid) const;   // has been told to
    const std::vector<std::string> &Failures() const { return failures; }
    std::vector<std::string> TakeFailures() { return std::exchange(failures, {}); }

    void SetLoad(uint32_t cid, uint32_t level); // 0 idle to 5; told when it changes to a copy that has subscribed

    // A partner is available while it exists, unless this says otherwise.
    void SetPartner(uint32_t id, bool isAvailable);
    void TellPartners(); // posts what has changed to those who subscribed

    // What the component's answers and questions come down to.
    bool Answer(uint8_t type, uint32_t cid, uint32_t ret);
    bool Acknowledge(uint8_t type, uint32_t order);
    void Subscribe(uint32_t cid, uint32_t partner);
    void Unsubscribe(uint32_t cid, uint32_t partner);
    uint32_t Load(uint32_t cid) const;
    void SubscribeLoad(uint32_t cid, bool isOn) { CopyOf(cid).isLoadWanted = isOn; }
    void SetThreshold(uint32_t cid, uint32_t percent) { CopyOf(cid).threshold = percent; }

    std::string Dump() const; // one line for each copy, for people

  private:
    struct Copy {
        Component *agent = nullptr; // the supervisor on the copy's board: sends its orders
        bool isWorking = false;
        bool isLoadWanted = false;
        uint32_t load = 0;
        uint32_t threshold = 0;                // percent; kept for the dump, since the load is never measured
        std::map<uint32_t, uint32_t> partners; // subscribed, with the status told last
    };
    struct Step {
        uint8_t order;
        Component *to;
        std::vector<uint32_t> words;
        std::function<void()> before = {};
        std::function<void()> after = {};
        Loop::Time wait = {}; // before it starts
    };
    struct Pair {
        Component *master = nullptr;
        Component *slave = nullptr;
        bool isProtected = false;
        std::deque<Step> steps; // the first one waits for its answer while 'order' is not 0
        uint32_t order = 0;
        Loop::WakeUp silence = {}; // or the wait before the first step
    };

    Copy &CopyOf(uint32_t cid);
    uint32_t Send(uint32_t cid, uint8_t type, const std::vector<uint32_t> &words, uint8_t subInterface = 32);
    void Run(uint32_t pid, std::deque<Step> steps);
    void Next(uint32_t pid);
    void Finish(uint32_t pid, uint32_t order, uint32_t ret);
    Step BecomeMaster(Component &copy, uint8_t order);
    static Step NewBackup(Component &master, const Component &slave, uint32_t cause);
    uint32_t StatusOf(uint32_t partner) const;
    void TellStatus(uint32_t cid, uint32_t partner, uint32_t status);

    Router &router;
    Component &self;                 // in whose name steps are taken
    std::map<uint32_t, Copy> copies; // by CID
    std::map<uint32_t, Pair> pairs;  // by PID
    std::map<uint32_t, bool> told;   // partners whose status a scenario has set
    std::set<uint32_t> orders;       // that may still be acknowledged
    std::vector<std::string> failures;
};
