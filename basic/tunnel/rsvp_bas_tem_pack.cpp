// Headers, keys and buffer sizes of the messages to the tunnel manager. The channel offers 4000 bytes; an entry that
// needs more says so and is packed again.
#include "basic/tunnel/rsvp_bas_tem_pack.h"

#include "basic/model/rsvp_bas_data_key.h"
#include "include/rsvp_log.h"

static constexpr RSVP_SOURCE_S kSource{1019, "rsvp_bas_tem_pack"};

RSVP_PEER_MSG_HEAD_S RSVP_TemMsgHead(const RSVP_CHANNEL_MSG_S &msg)
{
    uint8_t flags = (msg.op & MMGR_RESPONSE) != 0 ? RSVP_PEER_FLAG_RESPONSE : RSVP_PEER_FLAG_REQUEST;
    return {.flags = flags, .type = RSVP_OpMsgType(msg.op), .number = msg.number};
}

RSVP_WRITER_S RSVP_TemDryRunWriter(RSVP_LOCAL_DATA_S *local)
{
    return {local->frame.packetBuffer, local->frame.packetBuffer + RSVP_PACKET_BUFFER_SIZE, true};
}

uint32_t RSVP_AskForTemBuffer(void *entry, uint32_t needed, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kUsualBuffer = 4000;
    constexpr uint32_t kBufferSizeFlag = 0;
    if (needed >= RSVP_TEM_OVERSIZE)
        return RSVP_ERR;
    if (needed > kUsualBuffer)
        APPMMGR_SetSendEntryFlags(local->peers.tem.inst, entry, kBufferSizeFlag, needed, local);
    return RSVP_TEM_TOO_SHORT;
}

uint32_t RSVP_RefuseShortTemBuffer(const RSVP_CHANNEL_MSG_S &msg, uint32_t needed, uint32_t logCategory,
                                   RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(logCategory, "Buffer len not enough(%u > %u)", needed, msg.size);
    return RSVP_AskForTemBuffer(msg.data, needed, local);
}

void RSVP_WriteTemLspKey(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &leafKey, RSVP_LOCAL_DATA_S *local)
{
    RSVP_P2P_LSP_KEY_S key{};
    RSVP_GetP2pLspKeyByS2lLeafKey(&key, &leafKey, local);
    RSVP_WireP2pLspKey(out, key);
}
