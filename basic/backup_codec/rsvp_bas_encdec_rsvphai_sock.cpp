/*
 * Writes and reads three kinds of backup message: sockets, socket paths and white list sessions.
 * Each has one Wire function as its only field list, which the encoder runs over a writer and the
 * decoder over a padded reader, so both directions change together. Sockets and paths put their
 * fields straight into the TLV, while a session sits in a sub-TLV of its own. The decoders check
 * their pointers first and fill a record of the caller.
 */
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_sock.h"

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_key.h"

static constexpr RSVP_SOURCE_S kSource{1233, "rsvp_bas_encdec_rsvphai_sock"};

// Sockets

static void WireSocket(auto &io, auto &socket)
{
    // Runs over RSVP_SOCKET_CB_S when writing and RSVP_HA_SOCKET_S when reading, so both must name
    // these fields alike.
    WIRE_U32(socket.ipAddr);
    WIRE_U32(socket.socketId);
}

void RSVP_HA_EncTlv_BackupSocket(RSVP_WRITER_S &out, const RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    // With a null pointer nothing at all is written, not even an empty TLV.
    if (RSVP_AnyNull({socket, local}))
        return;
    auto tlv = RSVP_BeginPeerTlv(out, RSVP_HAI_TLV_SOCKET);
    WireSocket(out, *socket);
}

static uint32_t ReadSocket(const RSVP_PEER_TLV_S *tlv, uint16_t type, RSVP_HA_SOCKET_S *socket,
                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, socket, local}))
        return RSVP_ERR;
    // Socket and socket close have the same layout, so only the type tells them apart. Without
    // this check a close could be read as a backup, and the other way round.
    if (tlv->type != type)
        return RSVP_FAIL("Invalid tlv type: %d.", tlv->type);
    RSVP_ReadPadded(tlv->value, [=](RSVP_READER_S &in) { WireSocket(in, *socket); });
    return RSVP_OK;
}

uint32_t RSVP_HA_DecTlv_BackupSocket(const RSVP_PEER_TLV_S *tlv, RSVP_HA_SOCKET_S *socket, RSVP_LOCAL_DATA_S *local)
{
    return ReadSocket(tlv, RSVP_HAI_TLV_SOCKET, socket, local);
}

uint32_t RSVP_HA_DecTlv_NotifySocketClose(const RSVP_PEER_TLV_S *tlv, RSVP_HA_SOCKET_S *socket,
                                          RSVP_LOCAL_DATA_S *local)
{
    return ReadSocket(tlv, RSVP_HAI_TLV_SOCKET_CLOSE, socket, local);
}

// Socket paths

static void WirePath(auto &io, auto &path)
{
    // 24 bytes: five words, subState at 20, one skipped byte, and pathInvalidType at 22.
    WIRE_U32(path.key.srcAddr);
    WIRE_U32(path.key.destAddr);
    WIRE_U32(path.key.outIfIndex);
    WIRE_U32(path.sockHandle);
    WIRE_U32(path.pathId);
    WIRE_U8(path.subState);
    WIRE_SKIP(1);
    WIRE_U16(path.pathInvalidType);
}

#define SOCKET_PATH_FMT                                                                                                \
    "socket path: handle:0x%x, srcAddr:0x%x, destAddr:0x%x, outIfIndex:%u, pathId:%u, subState:%u, "                   \
    "pathInvalidType:%u."
// The order follows SOCKET_PATH_FMT, with the handle first, and not the order on the wire. Change
// the two macros together.
#define SOCKET_PATH_ARGS(path)                                                                                         \
    (path).sockHandle, (path).key.srcAddr, (path).key.destAddr, (path).key.outIfIndex, (path).pathId, (path).subState, \
        (path).pathInvalidType

void RSVP_HA_EncTlv_BackupSocketPath(RSVP_WRITER_S &out, uint16_t tlvType, const RSVP_SOCK_PATH_BACKUP_S &path,
                                     RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "encode backup " SOCKET_PATH_FMT, SOCKET_PATH_ARGS(path));
    auto tlv = RSVP_BeginPeerTlv(out, tlvType);
    WirePath(out, path);
}

uint32_t RSVP_HA_DecTlv_BackupSocketPath(const RSVP_PEER_TLV_S *tlv, RSVP_SOCK_PATH_BACKUP_S *path,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, path, local}))
        return RSVP_ERR;
    // The type isn't checked here, as backup and deletion share the layout; the caller has to tell
    // them apart.
    RSVP_ReadPadded(tlv->value, [=](RSVP_READER_S &in) { WirePath(in, *path); });
    RSVP_TRACE(RSVP_DBG_EVENT, "Decode backup " SOCKET_PATH_FMT, SOCKET_PATH_ARGS(*path));
    return RSVP_OK;
}

// White list

static void WireSession(auto &io, auto &key)
{
    // 16 bytes: the skipped pairs at 2 and 8 put destination at 4, tunnelId at 10 and tunnelExtId
    // at 12.
    WIRE_U8(key.cType);
    WIRE_U8(key.flags);
    WIRE_SKIP(2);
    WIRE_U32(key.destination);
    WIRE_SKIP(2);
    WIRE_U16(key.tunnelId);
    WIRE_U32(key.tunnelExtId);
}

void RSVP_HA_EncTlv_BackupPathWl(RSVP_WRITER_S &out, uint16_t tlvType, const RSVP_SESSION_KEY_S &sessionKey,
                                 RSVP_LOCAL_DATA_S *)
{
    auto tlv = RSVP_BeginPeerTlv(out, tlvType);
    // Declared after the outer scope and so destroyed before it, which closes the inner TLV first.
    auto session = RSVP_BeginPeerTlv(out, RSVP_HAI_TLV_WL_SESSION);
    WireSession(out, sessionKey);
}

// The key is cleared before the walk, so without a session sub-TLV the answer is RSVP_OK with a
// zeroed key. If several come, the last one stays.
uint32_t RSVP_HA_DecTlv_PathWl(const RSVP_PEER_TLV_S *tlv, RSVP_SESSION_KEY_S *sessionKey, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, sessionKey, local}))
        return RSVP_ERR;
    *sessionKey = {};
    // A copy, so the walk moves its own position and leaves the caller's TLV as it is.
    RSVP_READER_S in = tlv->value;
    RSVP_PEER_TLV_S sub;
    while (RSVP_NextPeerTlv(in, &sub)) {
        if (sub.type == RSVP_HAI_TLV_WL_SESSION) {
            RSVP_ReadPadded(sub.value, [=](RSVP_READER_S &io) { WireSession(io, *sessionKey); });
            continue;
        }
        RSVP_TRACE(RSVP_DBG_ERROR, "Unkown Tlv(Type: %u).", sub.type);
        // An unknown sub-TLV is only logged and counted; the walk goes on to the next.
        RSVP_CountUp(local->backup.slaveCnt.unknownTlv);
    }
    return RSVP_OK;
}
