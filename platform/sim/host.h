// Routers and their components, as tests, scenarios and the lab see them. What a component itself may call stands in
// platform/host.h.
#pragma once
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/sim/loop.h"
#include "platform/types.h"

class Router;

// One running copy of a component: signalling, master or slave, or a fake peer written in a test.
class Component
{
  public:
    struct Entry { // the two functions that a component's library exports
        uint32_t (*construct)(uint32_t phase, uint32_t pid, uint32_t cid, RSVP_LOCAL_DATA_S *local);
        uint32_t (*receive)(uint8_t *msg, RSVP_LOCAL_DATA_S *local);
    };
    struct Setup {
        uint32_t pid = 0;      // 0: a new one, as for the next two
        uint32_t cid = 0;      // master and slave have one PID and two CIDs
        uint32_t location = 0; // the board
        Entry entry = {};      // none for a fake peer
        std::function<void(const uint8_t *msg)> onMessage = {};
    };

    // Everything the component does inside the scope is done in its name, as in a dispatch.
    class Scope
    {
      public:
        explicit Scope(Component &component);
        ~Scope();
        Scope(const Scope &) = delete;
        Scope &operator=(const Scope &) = delete;

      private:
        Component *outer;
    };

    Component(Router &home, Setup description);
    ~Component();
    Component(const Component &) = delete;
    Component &operator=(const Component &) = delete;

    // Phases 0, 1 and 2; the first result that is not 0 ends the component. One that has ended may be constructed anew.
    uint32_t Construct();
    void Destroy(); // lets it release everything, then frees its local data; what is left is in MemoryBlocks()
    void Kill();    // a lost board: drops messages, wake-ups and memory without calling it

    void OnEnd(std::function<void()> told); // once, when this life of it ends, however it does
    // Where the events of its pipes go; nothing until it names a function.
    using PipeReceiver = void (*)(uint32_t pipe, uint32_t handle, uint32_t state, RSVP_LOCAL_DATA_S *local);
    PipeReceiver pipeReceiver = nullptr;
    // For measurements: is handed every message, pipe event and wake-up of the component, and runs it.
    std::function<void(const std::function<void()> &dispatch)> aroundDispatch;

    bool IsAlive() const { return isAlive; }
    uint32_t Pid() const { return setup.pid; }
    uint32_t Cid() const { return setup.cid; }
    uint32_t Location() const { return setup.location; }
    Router &Home() const { return router; }
    RSVP_LOCAL_DATA_S *Local() const { return local; }

    // Sends in its name, as the component would. The channel is interface << 8 | sub-interface.
    uint32_t Send(uint32_t dest, uint16_t channel, std::span<const uint8_t> bytes);
    uint32_t Send(uint32_t dest, uint16_t channel, std::initializer_list<uint8_t> bytes);

    // Tells the master of another component something that is said only once: also a congested receiver gets it.
    void Tell(uint32_t pid, uint16_t channel, std::span<const uint8_t> bytes);

    void SetEnv(uint32_t id, uint32_t value); // ZIB_ENV_…
    bool GetEnv(uint32_t id, uint32_t *value) const;

    static constexpr uint32_t kNoLimit = 0xFFFFFFFF;
    void SetMessageLimit(uint32_t limit); // more waiting messages are refused; 0 refuses all but its own
    uint32_t WaitingMessages() const { return waiting; }

    void FailAllocation(uint32_t n);               // the n-th one from now fails, once
    std::vector<std::string> MemoryBlocks() const; // "file:line, size bytes" of all that is still allocated

    // What ZIB_Assert recorded: "file:line text". Tests that expect some clear them.
    // A component that leaves memory behind when it ends gets one for each of the first blocks.
    const std::vector<std::string> &Assertions() const { return assertions; }
    void ClearAssertions() { assertions.clear(); }

    // For the operations of platform/host.h.
    void Report(const std::string &assertion);
    uint32_t Accept(uint8_t *msg, uint32_t dest); // queues it, or frees it and tells why
    RSVP_LOCAL_DATA_S *CreateLocal(uint32_t size);
    // Holds what a service keeps for the component until it ends. An ended library leaves its empty shell here, so that
    // a call with its old handle is answered and not followed.
    void Keep(std::shared_ptr<void> shell);

  private:
    friend class Loop;
    struct Refused { // who waits for the end of congestion
        uint32_t senderCid;
        uint32_t dest; // as the sender had addressed it: PID or CID
        bool operator==(const Refused &) const = default;
    };

    static void Drop(uint8_t *msg); // one that was queued
    void Start();
    void End();
    void EndWithReport();
    void Enqueue(uint8_t *msg);
    void Run(const std::function<void()> &dispatch);
    void Deliver(uint8_t *msg);
    void ReleaseSenders();

    Router &router;
    Setup setup;
    RSVP_LOCAL_DATA_S *local = nullptr;
    bool isAlive = false;
    bool isRunning = false;                  // inside its own dispatch
    void (Component::*whenBack)() = nullptr; // an end that was asked for meanwhile
    std::map<uint32_t, uint32_t> env;
    uint32_t messageLimit = kNoLimit;
    uint32_t waiting = 0;
    std::vector<Refused> refused;
    std::vector<std::string> assertions;
    std::vector<std::shared_ptr<void>> shells;
    std::vector<std::function<void()>> whenEnded;
};

// Assertions that were raised while no component was running.
std::vector<std::string> &StrayAssertions();

class Router
{
  public:
    Router(Loop &home, std::string routerName, uint32_t routerAddress = 0);
    ~Router();
    Router(const Router &) = delete;
    Router &operator=(const Router &) = delete;

    Component &Add(Component::Setup setup); // stays until the router goes, also when the component ends
    // Moves the PID to this copy. Until the first call it is with the copy that was added first.
    bool SetMaster(uint32_t pid, uint32_t cid);

    Loop &GetLoop() const { return loop; }
    const std::string &Name() const { return name; }
    uint32_t Address() const { return address; }
    uint32_t Number() const { return number; } // logical router and configuration database have this number
    const std::vector<std::unique_ptr<Component>> &Components() const { return components; }

    std::function<void()> onChange; // told after a copy has begun or ended; set by the supervisor
    std::string rootPath;           // of the file log; empty: none is set
    uint32_t cpuPercent = 0;
    uint32_t memoryKilobytes = 16 << 20; // of each board

  private:
    Loop &loop;
    std::string name;
    uint32_t address;
    uint32_t number;
    std::vector<std::unique_ptr<Component>> components;
};
