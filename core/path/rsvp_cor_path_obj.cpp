/*
 * Copies objects of a received Path into what is kept of the LSP, and fills the addresses and
 * headers of messages that go downstream. Functions that replace an allocated object build the new
 * one first and free the old one afterwards, so a shortage of memory leaves the kept state
 * untouched. The TTL and MTU functions store the received value and tell whether it differs, which
 * lets the caller decide if there is something to pass on. The rest compare upstream labels, mark
 * messages for a bypass and record faults.
 */
#include "core/path/rsvp_cor_path_obj.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "basic/codec/rsvp_bas_encdec_head.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/resv/rsvp_cor_resv_obj.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_route.h"
#include "include/rsvp_type_trans.h"
#include "scheduler/rsvp_bas_dbg_perf.h"

static constexpr RSVP_SOURCE_S kSource{1084, "rsvp_cor_path_obj"};

RSVP_S2L_LEAF_KEY_S RSVP_LeafKeyOfPath(const RSVP_COMM_MSG_S *path, const RSVP_S2L_DESC_NODE_S *s2l,
                                       RSVP_LOCAL_DATA_S *local)
{
    // Starts as zeros, so fields that the call does not fill have a defined value.
    RSVP_S2L_LEAF_KEY_S key{};
    RSVP_GetS2LLeafKeyFromPathMsg(path, s2l, &key, local);
    return key;
}

uint32_t RSVP_UpstreamLabelOfPath(const RSVP_COMM_MSG_S *path)
{
    return RSVP_IsPresent(path, RSVP_HAS_UPSTREAM_LABEL) ? path->path.upstreamLabel.label : RSVP_NONE;
}

// False for an LSP that is not GMPLS and before there is an incoming branch to compare with. A
// Path without the object counts as RSVP_NONE, so it differs from a branch that holds a real
// label.
bool RSVP_HasOtherUpstreamLabel(const RSVP_COMM_MSG_S *path, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_IsGmpls(psb) || !psb->inBranch)
        return false;
    const uint32_t label = RSVP_UpstreamLabelOfPath(path);
    if (label == psb->inBranch->LabelFromUpstream)
        return false;
    RSVP_TRACE(RSVP_DBG_PATH, "Received upstream label %d is different from LabelFromUpStream %d in Inbranch.", label,
               psb->inBranch->LabelFromUpstream);
    return true;
}

void RSVP_CopySessionAttr(RSVP_SESSION_ATTR_S *to, const RSVP_SESSION_ATTR_S *from)
{
    *to = *from;
    // The assignment covers the fixed part of the structure. The name is copied separately by its
    // length, without relying on a terminating zero.
    std::memcpy(RSVP_SessionName(to), RSVP_SessionName(from), from->nameLength);
}

uint32_t RSVP_ReplaceSessionAttr(RSVP_SESSION_ATTR_S **kept, const RSVP_COMM_MSG_S *path, RSVP_LOCAL_DATA_S *local)
{
    bool isPresent = RSVP_IsPresent(path, RSVP_HAS_SESSION_ATTRIBUTE);
    const RSVP_SESSION_ATTR_S *received = &path->path.sessionAttr.head;
    // Without the object the new attribute has a name length of 0 and keeps what
    // RSVP_CreateSessionAttr put in it. 'received' is not read in that case.
    RSVP_SESSION_ATTR_S *attr = RSVP_CreateSessionAttr(isPresent ? received->nameLength : 0, local);
    if (!attr)
        return RSVP_ERR;
    if (isPresent)
        RSVP_CopySessionAttr(attr, received);
    RSVP_Free(kept, local);
    *kept = attr;
    return RSVP_OK;
}

uint32_t RSVP_ReplacePsbXro(RSVP_PSB_S *psb, const RSVP_XRO_INFO_S *xro, RSVP_LOCAL_DATA_S *local)
{
    RSVP_XRO_INFO_S *copy = nullptr;
    if (xro) {
        copy = RSVP_NewRoute<RSVP_XRO_INFO_S>(RSVP_MEM_SIGNAL, xro->count, local);
        if (!copy)
            return RSVP_ERR;
        copy->isSent = xro->isSent;
        std::memcpy(copy->entries, xro->entries, xro->count * sizeof(xro->entries[0]));
    }
    // Reached once the copy is complete. A null 'xro' gets here with a null copy, which removes
    // the old XRO and clears its mark.
    RSVP_Free(&psb->xro, local);
    psb->xro = copy;
    RSVP_MarkObject(psb->pathObjects, RSVP_HAS_XRO, copy != nullptr);
    return RSVP_OK;
}

void RSVP_FillPathCheckInPsb(const RSVP_COMM_MSG_S *path, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_IsPresent(path, RSVP_HAS_PATH_CHECK))
        return;
    const RSVP_PATH_CHECK_S &check = path->path.pathCheck;
    psb->pathCheckLeft = check.left;
    psb->pathCheckRight = check.right;
    // RSVP_FillLspTypeInPsb writes the same field. When a Path has both objects, the function
    // called last decides, except that an LSP type of 0 there leaves this value in place.
    psb->lspType = check.type;
    RSVP_SetObject(psb->pathObjects, RSVP_HAS_PATH_CHECK);
    RSVP_TRACE(RSVP_DBG_PATH, "path check L:%u R:%u T:%u", check.left, check.right, check.type);
}

void RSVP_FillLspTypeInPsb(const RSVP_COMM_MSG_S *path, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_IsPresent(path, RSVP_HAS_LSP_TYPE))
        return;
    if (path->path.lspType != 0) {
        psb->lspType = path->path.lspType;
        RSVP_TRACE(RSVP_DBG_PATH, "lsp type :%u", psb->lspType);
    }
    psb->CrcCompatibleFlag = path->path.isCompatLspType;
    RSVP_SetObject(psb->pathObjects, RSVP_HAS_LSP_TYPE);
}

bool RSVP_UpdateTtls(uint8_t *sendTtl, uint8_t *ipTtl, const RSVP_COMM_MSG_S *path)
{
    uint8_t ttl = path->head.sendTtl;
    // The comparison must come before the two stores. A Path with Send_TTL 64 and IP TTL 63 is
    // kept as 64 and 64, so the same Path reports a change again the next time: unequal TTLs tell
    // of a hop in between that does not speak RSVP.
    bool isChanged = *sendTtl != ttl || *ipTtl != path->ipTtl || ttl != path->ipTtl;
    *sendTtl = ttl;
    *ipTtl = ttl;
    return isChanged;
}

bool RSVP_UpdatePathMtu(uint32_t *mtu, const RSVP_COMM_MSG_S *path)
{
    uint32_t received = path->path.adspec.generalParams[RSVP_ADSPEC_MTU].value;
    // The value read above counts when the object is present; a Path without an ADSPEC leaves the
    // kept MTU alone and gives false.
    if (!RSVP_IsPresent(path, RSVP_HAS_ADSPEC) || received == *mtu)
        return false;
    *mtu = received;
    return true;
}

RSVP_S2L_DESC_NODE_S *RSVP_AppendS2L(RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> &s2lList, uint32_t destination,
                                     RSVP_LOCAL_DATA_S *local)
{
    auto *s2l = RSVP_New<RSVP_S2L_DESC_NODE_S>(RSVP_MEM_SIGNAL, local);
    if (!s2l)
        return nullptr;
    s2l->destination = destination;
    // From here on the list holds the descriptor, and the returned pointer is for filling in
    // further fields.
    RSVP_ListPushBack(s2lList, s2l);
    return s2l;
}

static uint8_t Decremented(uint8_t ttl)
{
    // Works on a copy of the argument, so the TTL kept in the PSB does not shrink with every
    // message that is sent.
    RSVP_CountDown(ttl);
    return ttl;
}

void RSVP_AddressDownstream(RSVP_COMM_MSG_S *msg, RSVP_HOP_S *hop, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_SIDE_S down = RSVP_DownstreamSide(psb);

    // The handle names the PSB's own interface, also over a bypass.
    *hop = {.cType = RSVP_CTYPE_IPV4, .address = down.nbrKey.localAddr, .lih = psb->OutIfIndex};
    // Replaces the hop built above, because a GMPLS hop has to identify the data link as well, by
    // way of gmplsOutIfId.
    if (RSVP_IsGmpls(psb))
        *hop = RSVP_GmplsHop(psb->OutIfIndex, psb->gmplsOutIfId, local);
    RSVP_MarkPresent(msg, RSVP_HAS_HOP);

    bool isHopByHop = RSVP_IsGmpls(psb) || RSVP_IsP2mp(psb);
    // An ordinary Path is addressed to the leaf, while a GMPLS or P2MP one goes to the neighbour
    // itself.
    msg->dstAddr = isHopByHop ? psb->NextHopAddr : psb->leafKey.destination;
    msg->srcAddr = psb->leafKey.sender;
    msg->inIfIndex = psb->InIfIndex;
    // Taken from the downstream side, unlike the handle in the hop: over a bypass the message may
    // leave by another interface than the PSB's own.
    msg->outIfIndex = down.ifIndex;
    msg->isFormed = 1;
    msg->head.versionFlags = RSVP_VERSION_1;
    msg->head.sendTtl = Decremented(psb->pathSendTtl);
    msg->ipTtl = Decremented(psb->pathIpTtl);
}

void RSVP_MarkTransForBypass(RSVP_DI_TRANS_MSG_S *trans, const RSVP_PSB_S *psb)
{
    // Without a bypass in use 'trans' stays as it was. The lines below rely on this test to know
    // that frrInfo is there.
    if (!RSVP_IsBypassInUse(psb))
        return;
    trans->frrTunnelId = psb->frrInfo->bypassFtid;
    trans->resvRefreshMs = psb->resvRefreshMs;
    trans->flags |= RSVP_TRANS_HAS_FRR_TUNNEL;
}

void RSVP_PerfLogMsg(const char *event, const RSVP_SESSION_KEY_S &session, uint16_t lspId, RSVP_LOCAL_DATA_S *local)
{
    // A partial key for the log: the extended tunnel ID stands in as the sender, and fields not
    // named here are zero.
    const RSVP_S2L_LEAF_KEY_S key{.tunnelId = session.tunnelId,
                                  .lspId = lspId,
                                  .destination = session.destination,
                                  .sender = session.tunnelExtId};
    RSVP_PerfLogLsp(event, key, local);
}

uint32_t RSVP_RecordPathFault(uint32_t lastError, uint32_t ifIndex, const RSVP_S2L_LEAF_KEY_S &key,
                              RSVP_LOCAL_DATA_S *local, const char *format, ...)
{
    char text[RSVP_LASTERR_TEXT_SIZE];
    va_list args;
    va_start(args, format);
    // Cuts a longer text to the buffer and still terminates it. The fixed RSVP_ERR at the end lets
    // a caller record and return in one statement.
    std::vsnprintf(text, sizeof(text), format, args);
    va_end(args);
    RSVP_RecordLspLastError(lastError, ifIndex, &key, text, local);
    return RSVP_ERR;
}
