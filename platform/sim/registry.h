// Identifiers to objects. Identifiers are unique in the process, so a call that carries nothing else finds its router.
#pragma once
#include <cstdint>
#include <unordered_map>

// What a number names. Each service adds its own kinds here.
enum class IdKind : uint32_t {
    Cid,           // Component: one running copy
    Pid,           // Component: the copy that is master
    Router,        // Router, by its logical router number
    Database,      // configuration database
    Location,      // Router, by the location indexes of its components
    SocketService, // by PID, by CID, and by the number of its router
    Socket,
    Pipe,
    InterfaceManager,
    PeerExchange,
    MessageManager, // of a component, by its CID
    Config,         // services of a router, by its logical router number
    Supervisor,
    Log,
    Secrets,
    Maintenance,
    ConfigRequest, // ConfigFramework: who waits for the answer
    Selection,     // ConfigDb: an open cursor
    Order,         // Supervisor: an order that may still be acknowledged
    KeychainLib,   // what the libraries hand out as their handle
    MetricsLib,
    DebugLib,
    SyncLib,
};

class Registry
{
  public:
    Registry(); // installs itself in place of the one before
    ~Registry();
    Registry(const Registry &) = delete;
    Registry &operator=(const Registry &) = delete;

    // Without an installed registry nothing is found and nothing kept.
    static void Put(IdKind kind, uint32_t number, void *object); // replaces what was there
    static void Remove(IdKind kind, uint32_t number);
    static uint32_t NewNumber(IdKind kind); // 1, 2, … for each kind, never one that is taken

    template <class T> static T *Find(IdKind kind, uint32_t number)
    {
        return static_cast<T *>(FindObject(kind, number));
    }

  private:
    static void *FindObject(IdKind kind, uint32_t number);

    Registry *outer;
    std::unordered_map<uint64_t, void *> objects;
    std::unordered_map<IdKind, uint32_t> lastNumber;
};

// A library gives its number in place of a pointer, so that a handle that is used too late names nothing.
inline void *HandleOf(uint32_t number)
{
    return reinterpret_cast<void *>(uintptr_t{number}); // NOLINT(performance-no-int-to-ptr)
}
inline uint32_t NumberOf(const void *handle)
{
    const auto number = reinterpret_cast<uintptr_t>(handle);
    return number <= UINT32_MAX ? static_cast<uint32_t>(number) : 0;
}
