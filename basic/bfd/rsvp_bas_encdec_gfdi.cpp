// Writes the messages to fault detection when rsvp_bas_mmgr_gfdi sends them, and reads the session TLV for the intake.
#include "basic/bfd/rsvp_bas_encdec_gfdi.h"

#include "basic/bfd/rsvp_bas_mmgr_bfd_entry.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "platform/bytes.h"

static constexpr RSVP_SOURCE_S kSource{1125, "rsvp_bas_encdec_gfdi"};

// Reading

RSVP_READER_S RSVP_OpenGfdiMsg(const uint8_t *msg, RSVP_GFDI_HEAD_S *head)
{
    RSVP_READER_S in{msg, msg + LoadBe16(msg), true};
    RSVP_WireGfdiHead(in, *head);
    return in;
}

RSVP_GFDI_HEAD_S RSVP_GfdiMsgHead(const uint8_t *msg)
{
    RSVP_GFDI_HEAD_S head;
    RSVP_OpenGfdiMsg(msg, &head);
    return head;
}

uint32_t RSVP_DecTlvGfdIpv4(const RSVP_PEER_TLV_S &tlv, RSVP_GFD_SESSION_S *session, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, local}))
        return RSVP_ERR;
    RSVP_ReadPadded(tlv.value, [&](auto &in) { RSVP_WireGfdiSession(in, *session); });
    RSVP_TRACE(RSVP_DBG_EVENT, "Dec GFD ipv4 session[src 0x%x, dst 0x%x, if %u, CbitFlag %u].", session->source,
               session->destination, session->ifIndex, session->cbitFlag);
    return RSVP_OK;
}

// Writing

// Writes the header and what 'writeTlvs' adds, and returns the length of both.
static int WriteRequest(RSVP_WRITER_S &out, const RSVP_GFDI_PACK_INFO_S &info, auto writeTlvs)
{
    const RSVP_GFDI_HEAD_S head{.type = RSVP_OpMsgType(info.op), .number = info.number};
    RSVP_LENGTH_SCOPE_S scope(out, RSVP_PEER_MSG_FORM);
    RSVP_WireGfdiHead(out, head);
    writeTlvs();
    return static_cast<int>(out.next - scope.start);
}

void RSVP_EncodeMsgGfdiRegister(RSVP_WRITER_S &io, const RSVP_GFDI_PACK_INFO_S &info, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint16_t kSendOption = 6;
    int length = WriteRequest(io, info, [&] {
        for (uint16_t msgType : {RSVP_GFDI_SUBSCRIBE, RSVP_GFDI_UNSUBSCRIBE, RSVP_GFDI_NOTIFY}) {
            auto tlv = RSVP_BeginPeerTlv(io, RSVP_GFDI_TLV_REGISTER);
            WIRE_U16(msgType);
            WIRE_U16(kSendOption);
            WIRE_SKIP(4);
        }
    });
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP encode register msg to GFDI:[MsgType=%u, TransNum=%u, MsgLen=%u]",
               RSVP_GFDI_REGISTER, info.number, length);
}

void RSVP_EncodeTlvGfdiSubsIpv4(RSVP_WRITER_S &out, const RSVP_GFD_SESSION_S &session, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_GFD_SESSION_S request{session.destination, session.source, session.ifIndex, session.reserved,
                                     session.vrId};
    auto tlv = RSVP_BeginPeerTlv(out, RSVP_GFDI_TLV_SESSION);
    RSVP_WireGfdiSession(out, request);
    RSVP_TRACE(RSVP_DBG_EVENT, "GFD SUBS TLV Encoded [0x%x, 0x%x, %u].", session.source, session.destination,
               session.ifIndex);
}

void RSVP_EncodeMsgGfdiSubsIpv4(RSVP_WRITER_S &out, const RSVP_GFDI_PACK_INFO_S &info,
                                const RSVP_GFD_SESSION_S &session, RSVP_LOCAL_DATA_S *local)
{
    int length = WriteRequest(out, info, [&] { RSVP_EncodeTlvGfdiSubsIpv4(out, session, local); });
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP Encoded GFDI Subs/Unsubs msg header, msg type = %d, msg len = %d, sn = %d",
               RSVP_OpMsgType(info.op), length, info.number);
}

uint32_t RSVP_PackGfdiMsgRegister(const RSVP_GFDI_PACK_INFO_S &info, RSVP_LOCAL_DATA_S *local)
{
    RSVP_WRITER_S out = RSVP_WriterOf(info);
    RSVP_EncodeMsgGfdiRegister(out, info, local);
    return RSVP_FinishBfdMsg(info, out);
}

uint32_t RSVP_PackGfdiMsgSubs(const RSVP_GFDI_PACK_INFO_S &info, RSVP_LOCAL_DATA_S *local)
{
    RSVP_WRITER_S out = RSVP_WriterOf(info);
    RSVP_EncodeMsgGfdiSubsIpv4(out, info, *RSVP_BfdEntryData<RSVP_GFD_SESSION_S>(info.data), local);
    return RSVP_FinishBfdMsg(info, out);
}

uint32_t RSVP_PackGfdiTlvSubs(const RSVP_GFDI_PACK_INFO_S &info, RSVP_LOCAL_DATA_S *local)
{
    RSVP_WRITER_S out = RSVP_WriterOf(info);
    RSVP_EncodeTlvGfdiSubsIpv4(out, *RSVP_BfdEntryData<RSVP_GFD_SESSION_S>(info.data), local);
    return RSVP_FinishBfdMsg(info, out);
}

uint32_t RSVP_PackGfdiMsgNotify(const RSVP_GFDI_PACK_INFO_S &info, RSVP_LOCAL_DATA_S *)
{
    return RSVP_PackBfdEcho(info);
}

uint32_t RSVP_PackGfdiMsgInfoComplete(const RSVP_GFDI_PACK_INFO_S &info, RSVP_LOCAL_DATA_S *)
{
    return RSVP_PackBfdEcho(info);
}
