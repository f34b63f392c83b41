/*
 * Decodes objects of a Path, each from its body and head into a field of the caller's record. The
 * decoders follow one pattern: test the pointers, look in the shared context for an earlier object
 * of the kind, check C-Type and length, read the fields in wire order and set the mark last. A
 * mark thus vouches for a field, which may be partly written where a decoder failed. What a
 * duplicate leads to differs from object to object. ADSPEC is the largest: its services are read
 * one by one and its lengths are recomputed from what was kept.
 */
#include "basic/codec/rsvp_bas_decode_path.h"

#include <algorithm>
#include <cctype>

#include "basic/codec/rsvp_bas_decode_basobj.h"
#include "basic/codec/rsvp_bas_decode_walk.h"
#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "include/rsvp_type_route.h"

static constexpr RSVP_SOURCE_S kSource{1166, "rsvp_bas_decode_path"};

// Priorities run from 0, the highest, to 7, so taking a minimum can only raise a priority.
static constexpr uint8_t kLowestPriority = 7;

uint32_t RSVP_DecodeLabelReqObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_LABEL_REQUEST_S *request,
                                RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_REFUSAL_S kUnknownCType{RSVP_ERRPKT_LABEL_REQUEST, RSVP_ERR_UNKNOWN_CTYPE,
                                                  RSVP_VALUE_IS_OBJECT};
    static constexpr uint16_t kLength = 8;
    static constexpr uint16_t kWithRange = 16; // the range of labels is not looked at: no such link is supported
    if (RSVP_AnyNull({body, request, ctx, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(ctx, RSVP_HAS_LABEL_REQUEST))
        return RSVP_REFUSE(RSVP_DROP, "repeat process label request object.");
    // A range test, so the C-Types between PLAIN and GMPLS must stay consecutive.
    if (head.cType < RSVP_LABEL_REQUEST_PLAIN || head.cType > RSVP_LABEL_REQUEST_GMPLS)
        return RSVP_REFUSE(kUnknownCType, "unknown label request type:%d.", head.cType);
    bool hasRange = head.cType == RSVP_LABEL_REQUEST_ATM || head.cType == RSVP_LABEL_REQUEST_FRAME_RELAY;
    // The length is settled here, before 'request' is touched, which is why the reads below are
    // not checked again.
    if (head.length < (hasRange ? kWithRange : kLength))
        return RSVP_REFUSE(RSVP_DROP, "encounter invalid object length.");

    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    request->cType = head.cType;
    // Both forms fill the same 4 bytes: two single bytes or one reserved half-word, then the
    // protocol. Together with the head that makes the 8 of kLength.
    if (head.cType == RSVP_LABEL_REQUEST_GMPLS) {
        WIRE_U8(request->encodingType);
        WIRE_U8(request->switchingType);
    } else {
        WIRE_U16(request->reserved);
    }
    WIRE_U16(request->protocol);
    RSVP_MarkPresent(ctx, RSVP_HAS_LABEL_REQUEST);
    return RSVP_OK;
}

uint32_t RSVP_DecodeSessionAttrObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_SESSION_ATTR_ROOM_S *attr,
                                   RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, attr, ctx, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(ctx, RSVP_HAS_SESSION_ATTRIBUTE))
        return RSVP_OK; // the first one stays

    RSVP_SESSION_ATTR_S &fields = attr->head;
    // The caller's head is cleared and filled before the object is known to be good. After a
    // refusal it may hold some values, but no mark.
    fields = {};
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    // The affinity form has 12 bytes of link filters in front; from the priorities on both forms
    // are alike.
    if (head.cType == RSVP_ATTRIBUTE_AFFINITY) {
        WIRE_U32(fields.excludeAny);
        WIRE_U32(fields.includeAny);
        WIRE_U32(fields.includeAll);
    }
    WIRE_U8(fields.setupPriority);
    WIRE_U8(fields.holdingPriority);
    WIRE_U8(fields.flags);
    WIRE_U8(fields.nameLength);
    bool isKnown = head.cType == RSVP_ATTRIBUTE_AFFINITY || head.cType == RSVP_ATTRIBUTE_PLAIN;
    if (isKnown && !io.ok)
        (void)RSVP_FAIL("encounter invalid object length.");
    // A known C-Type that is too short is refused in the same way as an unknown one; only the
    // extra message above tells them apart.
    if (!isKnown || !io.ok)
        return RSVP_REFUSE(RSVP_UNKNOWN_CTYPE, "unknown session attr type:%d.", head.cType);

    fields.cType = head.cType;
    // Setup must be limited before holding, as holding is measured against it. An LSP may not hold
    // its place with less priority than it took it: setup 3 and holding 5 become 3 and 3, setup 9
    // and holding 8 become 7 and 7.
    fields.setupPriority = std::min(fields.setupPriority, kLowestPriority);
    fields.holdingPriority = std::min(fields.holdingPriority, fields.setupPriority);
    // The length that the sender claims is cut to the bytes that are there: a claim of 20 with 8
    // left becomes 8.
    fields.nameLength = static_cast<uint8_t>(std::min<size_t>(fields.nameLength, RSVP_Left(io)));
    RSVP_WireBytes(io, "name", attr->name, fields.nameLength);
    RSVP_MarkPresent(ctx, RSVP_HAS_SESSION_ATTRIBUTE);
    return RSVP_OK;
}

uint32_t RSVP_DecodeDetourObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_DETOUR_INFO_S **detour,
                              RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr size_t kPairLength = 8;
    if (RSVP_AnyNull({body, detour, ctx, local}))
        return RSVP_ERR;
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    // Whole pairs only: a body of 20 bytes gives 2 entries and the last 4 bytes are ignored. As
    // the count comes from the bytes left, the reads in the loop cannot run out.
    auto count = static_cast<uint32_t>(RSVP_Left(io) / kPairLength);
    if (RSVP_IsPresent(ctx, RSVP_HAS_DETOUR) || count == 0 || head.cType != RSVP_DETOUR_IPV4)
        return RSVP_ERR;
    auto *info = RSVP_NewRoute<RSVP_DETOUR_INFO_S>(RSVP_MEM_DETOUR, count, local);
    if (!info)
        return RSVP_FAIL("MemAlloc detour memory Failed!\r\n");
    for (uint32_t i = 0; i < count; i++) {
        WIRE_U32(info->entries[i].plr);
        WIRE_U32(info->entries[i].avoidNode);
    }
    // The former block is released only after the new one is complete, so a failed allocation
    // leaves the caller's detour as it was. The caller's pointer then owns the new block.
    RSVP_Free(detour, local);
    *detour = info;
    RSVP_MarkPresent(ctx, RSVP_HAS_DETOUR);
    return RSVP_OK;
}

// ADSPEC (RFC 2210). Lengths are in 32-bit words and leave out the head that tells them.
enum : uint8_t { // services
    GENERAL = 1,
    GUARANTEED = 2,
    CONTROLLED_LOAD = 5,
};
// One word for the parameter's head and one for its value.
static constexpr uint16_t kParamWords = 2;
static constexpr uint16_t kFourParams = 4 * kParamWords;
// The most parameters accepted beyond the fixed ones; a service with more is refused, not cut.
static constexpr uint32_t kMoreParamsMax = 4;

// What stands at one position of a service; the name serves only the error messages.
struct ADSPEC_PARAM_RULE_S {
    uint8_t param;
    const char *name;
};

// The four parameters that a service begins with, each of one word.
static uint32_t DecodeFixedParams(RSVP_READER_S &io, const ADSPEC_PARAM_RULE_S (&rules)[4],
                                  RSVP_ADSPEC_PARAM_S (&params)[4], RSVP_LOCAL_DATA_S *local)
{
    // Position and id must agree, so the four parameters in another order are refused even when
    // each id is known.
    for (size_t i = 0; i < 4; i++) {
        RSVP_WireAdspecParam(io, params[i]);
        const RSVP_PARAM_HEAD_S &head = params[i].head;
        if (head.param != rules[i].param)
            return RSVP_FAIL("unknow adspec %s id:%d.", rules[i].name, head.param);
        // The length leaves out the parameter's head, so 1 stands for the value alone.
        if (head.words != 1)
            return RSVP_FAIL("unknow adspec %s len:%d.", rules[i].name, head.words);
    }
    return io.ok ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_DecodeADSpecGuaSrv(RSVP_READER_S *in, RSVP_ADSPEC_S *adspec, RSVP_LOCAL_DATA_S *local)
{
    static constexpr ADSPEC_PARAM_RULE_S kParams[4] = {{133, "Ctot"}, {134, "Dtot"}, {135, "Csum"}, {136, "Dsum"}};
    // The service head of 4 bytes and four parameters of 8 each. 'left' is therefore taken before
    // the head is read.
    static constexpr size_t kLeastBytes = 36;
    static constexpr uint8_t kBreak = 0x80; // somewhere on the path the service is not there
    if (RSVP_AnyNull({in, adspec, local}))
        return RSVP_ERR;
    RSVP_SERVICE_HEAD_S &head = adspec->guaranteed;
    adspec->hasGuaranteed = 1;
    adspec->guaranteedMoreCount = 0;
    head.service = GUARANTEED;
    size_t left = RSVP_Left(*in);
    RSVP_WireServiceHead(*in, head);
    if (!in->ok || (head.words != 0 && left < kLeastBytes))
        return RSVP_FAIL("encounter invalid object length.");
    // An empty service is replaced by one with four zero parameters and the break bit, so the
    // record grows from 0 to 8 words. DecodeAdspec has to recompute the total length because of
    // this.
    if (head.words == 0) { // sent on in full, with parameters that say nothing
        head = {GUARANTEED, kBreak, kFourParams};
        for (size_t i = 0; i < 4; i++)
            adspec->guaranteedParams[i] = {{kParams[i].param, 0, 1}, 0};
        return RSVP_OK;
    }
    if (head.words < kFourParams)
        return RSVP_FAIL("unknown adspec len:%d.", head.words);
    // Confines the parameters to the length that the service claims, so they cannot run into the
    // service behind it.
    RSVP_READER_S io = RSVP_Nested(*in, size_t{head.words} * 4);
    if (!io.ok || DecodeFixedParams(io, kParams, adspec->guaranteedParams, local) != RSVP_OK)
        return RSVP_ERR;

    // An odd word at the end is dropped. With 13 words, 8 are fixed and the other 5 give 2
    // parameters, so the stored length becomes 12. 17 words still pass with 4 parameters, 18 are
    // refused.
    uint32_t count = (head.words - kFourParams) / kParamWords;
    if (count > kMoreParamsMax)
        return RSVP_FAIL("unknown adspec NofGsParams to much.");
    for (uint32_t i = 0; i < count; i++)
        RSVP_WireAdspecParam(io, adspec->guaranteedMore[i]);
    adspec->guaranteedMoreCount = count;
    head.words = static_cast<uint16_t>(kFourParams + count * kParamWords);
    return RSVP_OK;
}

// Unlike the guaranteed service this one has no fixed parameters, so a length of 0 is valid and
// yields a count of 0.
uint32_t RSVP_DecodeADSpecCtlSrv(RSVP_READER_S *in, RSVP_ADSPEC_S *adspec, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({in, adspec, local}))
        return RSVP_ERR;
    RSVP_SERVICE_HEAD_S &head = adspec->controlledLoad;
    adspec->hasControlledLoad = 1;
    adspec->controlledLoadCount = 0;
    RSVP_WireServiceHead(*in, head);
    RSVP_READER_S io = RSVP_Nested(*in, size_t{head.words} * 4);
    if (!io.ok)
        return RSVP_FAIL("encounter invalid object length.");

    // Whole parameters only: 5 words give 2 parameters and a stored length of 4.
    uint32_t count = head.words / kParamWords;
    if (count > kMoreParamsMax)
        return RSVP_FAIL("unknown adspec ctserver NOfClsParams to much.");
    for (uint32_t i = 0; i < count; i++)
        RSVP_WireAdspecParam(io, adspec->controlledLoadParams[i]);
    adspec->controlledLoadCount = count;
    head.words = static_cast<uint16_t>(count * kParamWords);
    return RSVP_OK;
}

static uint32_t DecodeGeneralService(RSVP_READER_S &io, RSVP_ADSPEC_S *adspec, RSVP_LOCAL_DATA_S *local)
{
    static constexpr ADSPEC_PARAM_RULE_S kParams[4] = {
        {4, "hop count"}, {6, "bw"}, {8, "path latency"}, {10, "MTU parameter"}};
    RSVP_WireServiceHead(io, adspec->general);
    if (adspec->general.service != GENERAL)
        return RSVP_FAIL("unknow adspec service id:%d.", adspec->general.service);
    // Exactly 8 words: the general service may not carry parameters beyond its four.
    if (adspec->general.words != kFourParams)
        return RSVP_FAIL("unknow adspec service len:%d.", adspec->general.words);
    return DecodeFixedParams(io, kParams, adspec->generalParams, local);
}

static uint32_t DecodeServices(RSVP_READER_S io, RSVP_ADSPEC_S *adspec, RSVP_LOCAL_DATA_S *local)
{
    static constexpr size_t kHeadLength = 4;
    // A tail shorter than a service head is ignored. A service that occurs twice overwrites its
    // first occurrence, so the record holds one of each kind.
    while (RSVP_Left(io) >= kHeadLength) {
        // Only looked at, not consumed, because the decoder of the service reads its head itself.
        uint8_t service = io.next[0];
        uint32_t result = service == GUARANTEED        ? RSVP_DecodeADSpecGuaSrv(&io, adspec, local)
                          : service == CONTROLLED_LOAD ? RSVP_DecodeADSpecCtlSrv(&io, adspec, local)
                                                       : RSVP_FAIL("unknow adspec service type:%d.", service);
        if (result != RSVP_OK)
            return result;
    }
    return RSVP_OK;
}

static uint32_t DecodeAdspec(RSVP_READER_S io, RSVP_ADSPEC_S *adspec, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint16_t kGeneralWords = 9;
    // The ADSPEC head of 4 bytes and the general service of 9 words, 4 + 36.
    static constexpr size_t kLeastBytes = 40;
    if (RSVP_Left(io) < kLeastBytes)
        return RSVP_FAIL("encounter invalid object length.");
    WIRE_U8(adspec->version);
    WIRE_U8(adspec->reserved);
    WIRE_U16(adspec->words);
    if (adspec->version >> 4 != 0)
        return RSVP_FAIL("unknow adspec version:%d.", adspec->version >> 4);
    // Keeps the subtraction below from going under zero.
    if (adspec->words < kGeneralWords)
        return RSVP_FAIL("unknow adspec len:%d.", adspec->words);
    if (DecodeGeneralService(io, adspec, local) != RSVP_OK)
        return RSVP_ERR;

    // The services get the words that are claimed beyond the 9 of the general service: a length of
    // 19 leaves 10 words, or 40 bytes, for them. Bytes of the object behind that are not read.
    RSVP_READER_S services = RSVP_Nested(io, size_t{4} * (adspec->words - kGeneralWords));
    if (!services.ok)
        return RSVP_FAIL("encounter invalid object length.");
    // An ADSPEC that names no service gets an empty controlled load service, which makes a length
    // of 9 + 1 + 0 = 10 words.
    if (RSVP_Left(services) == 0) {
        adspec->hasControlledLoad = 1;
        adspec->controlledLoad = {CONTROLLED_LOAD, 0, 0};
    }
    if (DecodeServices(services, adspec, local) != RSVP_OK)
        return RSVP_ERR;

    // The record is sent on as it is, so its length must be that of what was kept.
    adspec->words = static_cast<uint16_t>(kGeneralWords + (adspec->hasGuaranteed ? 1 + adspec->guaranteed.words : 0) +
                                          (adspec->hasControlledLoad ? 1 + adspec->controlledLoad.words : 0));
    return RSVP_OK;
}

uint32_t RSVP_DecodeADSpecObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_ADSPEC_S *adspec, RSVP_DECODE_CTX_S *ctx,
                              RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_REFUSAL_S kBadAdspec{RSVP_ERRPKT_ADSPEC, RSVP_ERR_TRAFFIC_CONTROL, 5};
    if (RSVP_AnyNull({body, adspec, ctx, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(ctx, RSVP_HAS_ADSPEC))
        return RSVP_REFUSE(RSVP_DROP, "repeat adspec object.");
    if (head.cType != RSVP_ADSPEC_INTSERV)
        return RSVP_REFUSE(RSVP_UNKNOWN_CTYPE, "unknow adspec ctype:%d.", head.cType);
    // Whatever was wrong inside, the answer is this one refusal. The record may be partly filled
    // by then and must not be used without the mark.
    if (DecodeAdspec(RSVP_ObjectReader(body, head), adspec, local) != RSVP_OK)
        return RSVP_REFUSE(kBadAdspec, "bad Adspec(ErrCode = %d).", RSVP_ERR);
    RSVP_MarkPresent(ctx, RSVP_HAS_ADSPEC);
    return RSVP_OK;
}

// Looks at the head alone, so it can be called without the body. It makes the refusal itself, and
// RSVP_DecodeFastRerouteObj then only returns RSVP_ERR.
uint32_t RSVP_CheckFastRerouteObjIsRight(RSVP_OBJ_HEAD_S head, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint16_t kLength = 24;
    static constexpr uint16_t kShorterLength = 20; // without include-all
    if (RSVP_AnyNull({ctx, local}))
        return RSVP_ERR;
    if (head.cType != RSVP_FAST_REROUTE_FULL && head.cType != RSVP_FAST_REROUTE_SHORT)
        return RSVP_REFUSE(RSVP_UNKNOWN_CTYPE, "unknow fast reroute ctype:%d.", head.cType);
    if (head.length < (head.cType == RSVP_FAST_REROUTE_FULL ? kLength : kShorterLength))
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "encounter invalid object length.");
    return RSVP_OK;
}

uint32_t RSVP_DecodeFastRerouteObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_FAST_REROUTE_S *fastReroute,
                                   RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_REFUSAL_S kBadPriority{RSVP_ERRPKT_FRR_PRIORITY, 0, 0};
    static constexpr float kBytesPerKilobit = 125;
    if (RSVP_AnyNull({body, fastReroute, ctx, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(ctx, RSVP_HAS_FAST_REROUTE))
        return RSVP_REFUSE(RSVP_DROP, "repeat process fastreroute object.");
    if (RSVP_CheckFastRerouteObjIsRight(head, ctx, local) != RSVP_OK)
        return RSVP_ERR;

    RSVP_FAST_REROUTE_S fields{};
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    WIRE_U8(fields.setupPriority);
    WIRE_U8(fields.holdingPriority);
    WIRE_U8(fields.hopLimit);
    WIRE_U8(fields.flags);
    // Stricter than SESSION_ATTRIBUTE, where a priority above 7 is lowered to 7: here the object
    // is refused.
    if (fields.setupPriority > kLowestPriority || fields.holdingPriority > kLowestPriority)
        return RSVP_REFUSE(kBadPriority, "bad Prio in fast reroute:%d, %d.", fields.setupPriority,
                           fields.holdingPriority);
    fields.holdingPriority = std::min(fields.holdingPriority, fields.setupPriority);
    // Both forms take 4 bytes, so the fields behind are read from the same place either way. A
    // kilobit is 125 bytes: 1000 on the wire becomes 125000 bytes per second.
    if (local->bypass.bwCompatible == 1) { // older routers send kilobits per second as a whole number
        uint32_t kilobits = 0;
        WIRE_U32(kilobits);
        fields.bandwidth = static_cast<float>(kilobits) * kBytesPerKilobit;
    } else {
        WIRE_F32(fields.bandwidth);
    }
    // Include-any comes first here, whereas SESSION_ATTRIBUTE starts with exclude-any. In the
    // short form includeAll stays 0 from the initialisation.
    WIRE_U32(fields.includeAny);
    WIRE_U32(fields.excludeAny);
    if (head.cType == RSVP_FAST_REROUTE_FULL)
        WIRE_U32(fields.includeAll);
    *fastReroute = fields;
    RSVP_MarkPresent(ctx, RSVP_HAS_FAST_REROUTE);
    return RSVP_OK;
}

uint32_t RSVP_DecodeDiffServObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *diffServ, RSVP_DECODE_CTX_S *ctx,
                                RSVP_LOCAL_DATA_S *local)
{
    // The null test must stand first, as the setting is read through 'local'. With refuseDiffserv
    // at 1 the object gives RSVP_ERR; RSVP_DecodeDiffServObj_Ex does not ask for that setting.
    if (RSVP_AnyNull({body, diffServ, ctx, local}) || local->codec.refuseDiffserv == 1)
        return RSVP_ERR;
    return RSVP_DecodeDiffServObj_Ex(body, head, diffServ, ctx, local);
}

uint32_t RSVP_DecodeDiffServObj_Ex(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *diffServ,
                                   RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kLlsp = 2; // an LSP of one class of packets
    static constexpr uint16_t kLength = 8;
    if (RSVP_AnyNull({body, diffServ, ctx, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(ctx, RSVP_HAS_DIFFSERV))
        return RSVP_OK; // the first one stays
    // An object of another kind or too short is traced and skipped. It returns RSVP_OK with
    // *diffServ and the mark untouched, so a fitting object behind it is still taken.
    if (head.cType != kLlsp || head.length < kLength) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Error DiffServ object ObjLength:%u, CType:%u", head.length, head.cType);
        return RSVP_OK;
    }
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    WIRE_U32(*diffServ);
    RSVP_MarkPresent(ctx, RSVP_HAS_DIFFSERV);
    return RSVP_OK;
}

uint32_t RSVP_DecodeP2mpTrafficOperObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_S2L_DESC_NODE_S *leaf,
                                       RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint16_t kLength = 8;
    if (RSVP_AnyNull({body, leaf, ctx, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "Decode Traffic oper object [AdminValue=0x%x].", leaf->trafficOper);
    // A repeated object is skipped and the value of the first one stays, whereas a wrong C-Type or
    // length is refused.
    if (RSVP_IsPresent(ctx, RSVP_HAS_TRAFFIC_OPERATION)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Traffic oper object has already decode.");
        return RSVP_OK;
    }
    if (head.cType != RSVP_PRIVATE_TRAFFIC_OPER)
        return RSVP_REFUSE(RSVP_DROP, "Traffic oper object C-Type is %u, but expect is %u.", head.cType,
                           RSVP_PRIVATE_TRAFFIC_OPER);
    if (head.length < kLength)
        return RSVP_REFUSE(RSVP_DROP, "Traffic oper object invalid object length.");
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    WIRE_U32(leaf->trafficOper);
    RSVP_MarkPresent(ctx, RSVP_HAS_TRAFFIC_OPERATION);
    return RSVP_OK;
}

// Names the reason why a TLV length cannot be. The length includes the head of 4 bytes: with 20
// bytes left 24 is too long, and 1 to 3 are too short.
uint32_t RSVP_CheckTlvLengthValid(uint32_t length, uint32_t bytesLeft, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kHeadLength = 4;
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (length > bytesLeft)
        return RSVP_FAIL("Sub obj length not correct.");
    if (length == 0)
        return RSVP_FAIL("Sub obj length zero.");
    if (length < kHeadLength)
        return RSVP_FAIL("Sub obj length less than RSVP_FOUR.");
    return RSVP_OK;
}

static uint32_t DecodePathCheckTlvs(RSVP_READER_S in, RSVP_PATH_CHECK_S *check, RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_PART_FORM_S kTlvForm{4, 0, 2, 0, 1}; // u16 length, u16 type
    static constexpr size_t kHeadLength = 4;
    enum : uint16_t { DISCRIMINATORS = 1, TYPE = 2 };
    // Needs more than a bare head, so a rest of 4 bytes or fewer ends the loop without an error.
    while (RSVP_Left(in) > kHeadLength) {
        // Taken before the step, because the check in the failure branch needs the room that the
        // TLV had.
        auto left = static_cast<uint32_t>(RSVP_Left(in));
        RSVP_PART_S tlv{};
        if (RSVP_NextPart(in, kTlvForm, tlv) != RSVP_STEP_PART)
            return RSVP_CheckTlvLengthValid(static_cast<uint32_t>(tlv.length), left, local);
        // The type is in network byte order: the bytes 0 and 2 give 2.
        auto tlvType = static_cast<uint16_t>(tlv.head[2] << 8 | tlv.head[3]);
        RSVP_READER_S io = tlv.body;
        // A TLV of another type is passed over. One that is longer than its values is accepted, as
        // only a shortage clears io.ok.
        if (tlvType == DISCRIMINATORS) {
            WIRE_U32(check->left);
            WIRE_U32(check->right);
        } else if (tlvType == TYPE) {
            WIRE_U32(check->type);
        }
        if (!io.ok) // shorter than its own values
            return RSVP_FAIL("Sub obj length not correct.");
    }
    return RSVP_OK;
}

uint32_t RSVP_DecodePathCheckObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_PATH_CHECK_S *check,
                                 RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr char kMagic[4] = {'K', 'Z', 'K', 'Z'};
    // Object head 4, magic 4, the discriminators 4 + 8 and the type 4 + 4 add up to 28.
    static constexpr uint16_t kLength = 28;
    if (RSVP_AnyNull({body, check, ctx, local}) || RSVP_IsPresent(ctx, RSVP_HAS_PATH_CHECK))
        return RSVP_ERR;
    if (head.cType != 1)
        return RSVP_REFUSE(RSVP_DROP, "encounter invalid ctype.");
    if (head.length < kLength)
        return RSVP_REFUSE(RSVP_DROP, "encounter invalid object length.");

    // One byte more than the magic, so the text is terminated when it goes into the message as a
    // string.
    char magic[sizeof(kMagic) + 1]{};
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    RSVP_WireBytes(io, "magic", magic, sizeof(kMagic));
    if (!std::equal(kMagic, kMagic + sizeof(kMagic), magic)) {
        // Bytes that cannot be printed are masked for the message: 'A', 1, 'B', 0 appears as A.B.
        // with a dot for each. The parameter is an unsigned char because isprint must not get a
        // negative value.
        std::replace_if(
            magic, magic + sizeof(kMagic), [](unsigned char c) { return std::isprint(c) == 0; }, '.');
        return RSVP_REFUSE(RSVP_DROP, "Magic string %s failed.", magic);
    }
    // The TLVs go into a local record, so a bad one leaves the caller's record unchanged.
    RSVP_PATH_CHECK_S values{};
    if (DecodePathCheckTlvs(io, &values, local) != RSVP_OK)
        return RSVP_ERR;
    *check = values;
    RSVP_MarkPresent(ctx, RSVP_HAS_PATH_CHECK);
    return RSVP_OK;
}

uint32_t RSVP_DecLspTypeObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *lspType, RSVP_DECODE_CTX_S *ctx,
                            RSVP_LOCAL_DATA_S *local)
{
    // The same mark is used by RSVP_DecLspTypeObjCompat, so whichever form comes first wins and
    // the second gives RSVP_ERR.
    if (RSVP_AnyNull({body, lspType, ctx, local}) || RSVP_IsPresent(ctx, RSVP_HAS_LSP_TYPE))
        return RSVP_ERR;
    if (head.cType != RSVP_LSP_TYPE_CTYPE)
        return RSVP_REFUSE(RSVP_DROP, "unknown c-type in lsp type object:%u", head.cType);
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    uint32_t value = 0;
    WIRE_U32(value);
    if (!io.ok)
        return RSVP_REFUSE(RSVP_DROP, "encounter invalid object length.");
    *lspType = value;
    RSVP_TRACE(RSVP_DBG_OBJECT, "[CRC dec normal]lsp type object:%u", value);
    RSVP_MarkPresent(ctx, RSVP_HAS_LSP_TYPE);
    return RSVP_OK;
}

// Reads the form that has an enterprise code in front of the value, so the body needs 8 bytes
// instead of 4. The C-Type is not looked at; the enterprise code has to match the configured one
// instead.
uint32_t RSVP_DecLspTypeObjCompat(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *lspType, RSVP_DECODE_CTX_S *ctx,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, lspType, ctx, local}) || RSVP_IsPresent(ctx, RSVP_HAS_LSP_TYPE))
        return RSVP_ERR;
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    uint32_t enterpriseCode = 0;
    uint32_t value = 0;
    WIRE_U32(enterpriseCode);
    WIRE_U32(value);
    if (!io.ok)
        return RSVP_REFUSE(RSVP_DROP, "[CRC dec] encounter invalid object length.");
    RSVP_TRACE(RSVP_DBG_OBJECT, "[CRC dec] compatible recevie !");
    // The output is written only after this match, so a foreign object leaves *lspType unchanged.
    if (enterpriseCode != local->codec.enterpriseCode)
        return RSVP_REFUSE(RSVP_DROP, "[CRC] enterprise code invalid(%u).", enterpriseCode);
    *lspType = value;
    RSVP_TRACE(RSVP_DBG_OBJECT, "[CRC dec] lsp type object:%u", value);
    RSVP_MarkPresent(ctx, RSVP_HAS_LSP_TYPE);
    return RSVP_OK;
}
