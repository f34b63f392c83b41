// What the encoders of all messages to the tunnel manager share: the send entry that they read, the message header, and
// what happens when the buffer is too short. An encoder writes one TLV; its size is only asked for when it did not fit.
#pragma once
#include "basic/peers/rsvp_bas_mmgr.h"
#include "basic/tunnel/rsvp_bas_tem_msg.h"
#include "include/rsvp_result.h"

// An entry of the channel: the key kind, then the sender's record.
struct alignas(void *) RSVP_TEM_ENTRY_HEAD_S {
    uint32_t keyKind; // RSVP_TEM_KEY_
};
template <class Record> Record &RSVP_TemRecord(void *entry)
{
    return *static_cast<Record *>(static_cast<void *>(static_cast<RSVP_TEM_ENTRY_HEAD_S *>(entry) + 1));
}
template <class Record> const Record &RSVP_TemRecord(const void *entry)
{
    return *static_cast<const Record *>(
        static_cast<const void *>(static_cast<const RSVP_TEM_ENTRY_HEAD_S *>(entry) + 1));
}

enum RSVP_TEM_MODE : uint8_t {
    RSVP_TEM_WHOLE_MSG = 0,
    RSVP_TEM_TLV_ONLY = 1, // appended to the message of another entry
};
constexpr uint32_t RSVP_TemHeadSize(RSVP_TEM_MODE mode)
{
    return mode == RSVP_TEM_WHOLE_MSG ? RSVP_PEER_HEAD_SIZE : 0;
}
RSVP_PEER_MSG_HEAD_S RSVP_TemMsgHead(const RSVP_CHANNEL_MSG_S &msg);

// Writes the header that the mode asks for, then runs 'write(RSVP_WRITER_S &)'. Returns its failure, or
// RSVP_TEM_TOO_SHORT, or RSVP_OK with the length stored.
uint32_t RSVP_WriteTemMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, auto write)
{
    RSVP_WRITER_S out{msg.buffer, msg.buffer + msg.size, true};
    uint32_t ret;
    if (mode == RSVP_TEM_WHOLE_MSG) {
        RSVP_PEER_SCOPE_S message(out, RSVP_TemMsgHead(msg));
        ret = write(out);
    } else {
        ret = write(out);
    }
    if (ret != RSVP_OK)
        return ret;
    if (!out.ok)
        return RSVP_TEM_TOO_SHORT;
    *msg.length = static_cast<uint16_t>(out.next - msg.buffer);
    return RSVP_OK;
}

// The size of what 'write' writes, from a run into the packet buffer; RSVP_TEM_OVERSIZE when no message can hold it.
inline constexpr uint32_t RSVP_TEM_OVERSIZE = 0x10000;
RSVP_WRITER_S RSVP_TemDryRunWriter(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TemDryRun(auto write, RSVP_LOCAL_DATA_S *local)
{
    RSVP_WRITER_S out = RSVP_TemDryRunWriter(local);
    const uint8_t *start = out.next;
    write(out);
    return out.ok ? static_cast<uint32_t>(out.next - start) : RSVP_TEM_OVERSIZE;
}

// Tells the channel which buffer the entry needs: RSVP_TEM_TOO_SHORT. RSVP_ERR when there is none that large.
uint32_t RSVP_AskForTemBuffer(void *entry, uint32_t needed, RSVP_LOCAL_DATA_S *local);
// The same with a line in the log.
uint32_t RSVP_RefuseShortTemBuffer(const RSVP_CHANNEL_MSG_S &msg, uint32_t needed, uint32_t logCategory,
                                   RSVP_LOCAL_DATA_S *local);

// For a message whose 'write' cannot fail.
uint32_t RSVP_PackTemMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, uint32_t logCategory, auto write,
                         RSVP_LOCAL_DATA_S *local)
{
    auto writeAll = [&](RSVP_WRITER_S &out) {
        write(out);
        return RSVP_OK;
    };
    if (RSVP_WriteTemMsg(msg, mode, writeAll) == RSVP_OK)
        return RSVP_OK;
    return RSVP_RefuseShortTemBuffer(msg, RSVP_TemHeadSize(mode) + RSVP_TemDryRun(write, local), logCategory, local);
}

// The LSP key that every report begins with.
void RSVP_WriteTemLspKey(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &leafKey, RSVP_LOCAL_DATA_S *local);
