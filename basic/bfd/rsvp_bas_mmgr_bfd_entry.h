// What the channels to the BFD component and to fault detection have in common. An entry is a word that tells its kind,
// then the data of that kind.
#pragma once
#include <type_traits>

#include "basic/peers/rsvp_bas_mmgr.h"
#include "include/rsvp_order.h"
#include "include/rsvp_wire.h"

enum : uint32_t {               // kinds on both channels
    RSVP_BFD_KIND_CONTROL = 1,  // no data
    RSVP_BFD_KIND_RESPONSE = 2, // the number of the request, or the whole request when it is echoed
};

// What an entry is made from; the data is copied then.
struct RSVP_BFD_ENTRY_S {
    uint32_t kind;
    const void *data = nullptr;
    uint32_t size = 0;

    RSVP_BFD_ENTRY_S(uint32_t entryKind) : kind(entryKind) {}
    template <class Data>
    RSVP_BFD_ENTRY_S(uint32_t entryKind, const Data &record) : kind(entryKind), data(&record), size(sizeof(Data))
    {
        static_assert(!std::is_pointer_v<Data> && alignof(Data) <= alignof(uint32_t));
    }
};
RSVP_BFD_ENTRY_S RSVP_BfdEchoOf(const uint8_t *request);

// An entry or a probe; null without a channel or without memory.
void *RSVP_NewBfdEntry(MmgrInst *inst, const RSVP_BFD_ENTRY_S &content, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_QueueBfdEntry(MmgrInst *inst, uint32_t op, const RSVP_BFD_ENTRY_S &content, RSVP_LOCAL_DATA_S *local);
// Whether a request with this number waits for its answer, which it then has. Without memory for the probe the answer
// is refused, and the request is repeated.
uint32_t RSVP_VerifyBfdEntry(MmgrInst *inst, uint32_t op, uint32_t number, const RSVP_BFD_ENTRY_S &like,
                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CancelBfdEntry(MmgrInst *inst, uint32_t op, const RSVP_BFD_ENTRY_S &like, RSVP_LOCAL_DATA_S *local);

inline uint32_t RSVP_BfdEntryKind(const void *entry)
{
    return *static_cast<const uint32_t *>(entry);
}
template <class Data> Data *RSVP_BfdEntryData(void *entry)
{
    return static_cast<Data *>(static_cast<void *>(static_cast<uint32_t *>(entry) + 1));
}
template <class Data> const Data *RSVP_BfdEntryData(const void *entry)
{
    return static_cast<const Data *>(static_cast<const void *>(static_cast<const uint32_t *>(entry) + 1));
}

// Requests for one session are equal, and so are those of a kind that names none. No response equals anything.
template <class Session> int32_t RSVP_CompareBfdEntries(const void *a, const void *b, uint32_t sessionKind)
{
    if (!a || !b)
        return 1;
    const uint32_t kind = RSVP_BfdEntryKind(a);
    if (kind != RSVP_BfdEntryKind(b))
        return RSVP_Order(kind, RSVP_BfdEntryKind(b));
    if (kind != sessionKind)
        return kind == RSVP_BFD_KIND_RESPONSE ? 1 : 0;
    return RSVP_OrderBy(RSVP_BfdEntryData<Session>(a), RSVP_BfdEntryData<Session>(b), &Session::destination,
                        &Session::ifIndex, &Session::source);
}

// Writing

inline RSVP_WRITER_S RSVP_WriterOf(const RSVP_CHANNEL_MSG_S &msg)
{
    return {msg.buffer, msg.buffer + msg.size, true};
}
// Tells the channel what 'out' has written: nothing, and RSVP_NO_ROOM, when it did not fit.
uint32_t RSVP_FinishBfdMsg(const RSVP_CHANNEL_MSG_S &msg, const RSVP_WRITER_S &out);
uint32_t RSVP_PackBfdEcho(const RSVP_CHANNEL_MSG_S &msg); // the request in the entry, marked as a response
uint32_t RSVP_BfdEchoNumber(const void *entry);
