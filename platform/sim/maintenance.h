// What the maintenance libraries of a router's components have collected.
#pragma once
#include <cstdint>
#include <deque>
#include <map>
#include <string>
#include <vector>

#include "platform/maintenance.h"
#include "platform/sim/loop.h"

class Component;
class Router;

struct SyncRecord { // one verification of a peer's data
    uint32_t pid;
    std::string key;
    Loop::Time begin; // uptime; 0 while it is not known
    Loop::Time end;
    uint64_t added;
    uint64_t updated;
    uint64_t removed;
};

class Maintenance
{
  public:
    explicit Maintenance(Router &router);
    ~Maintenance();
    Maintenance(const Maintenance &) = delete;
    Maintenance &operator=(const Maintenance &) = delete;

    void SetMetricsSupport(uint32_t flags) { supported = flags; } // PM_SUPPORTS_…
    // Pulls the values of a class at once; the last ones when nothing changed, none when it failed.
    std::vector<uint32_t> Sample(uint32_t cid, uint32_t classId);

    const std::deque<SyncRecord> &SyncRecords() const { return syncRecords; } // the last 64

    struct MetricsClass {
        PM_CLASS_S about;
        std::vector<PM_NAME_S> attributes;
        std::vector<uint32_t> values;
        Loop::Time due;
    };
    struct MetricsLib {
        Maintenance *home;
        Component *component;
        RSVP_LOCAL_DATA_S *local;
        bool isMaster;
        std::map<std::pair<uint32_t, uint32_t>, MetricsClass> classes; // by virtual router and class
        Loop::WakeUp timer;
    };
    struct DebugLib {
        Maintenance *home;
        GENDBG_REG_S about;
    };
    struct SyncLib {
        Maintenance *home;
    };
    std::map<uint32_t, MetricsLib> metrics; // by the number behind the handle
    std::map<uint32_t, DebugLib> debug;
    std::map<uint32_t, SyncLib> sync;

    uint32_t Supported() const { return supported; }
    SyncRecord &SyncRecordOf(uint32_t pid, const std::string &key);

  private:
    uint32_t number; // of the router
    uint32_t supported = PM_SUPPORTS_LSP | PM_SUPPORTS_CRLSP;
    std::deque<SyncRecord> syncRecords;
};
