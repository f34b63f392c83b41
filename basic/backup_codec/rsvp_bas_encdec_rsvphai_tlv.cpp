/*
 * Walks the sub-TLVs of a container and holds them against its rules. RSVP_NextHaiPart hands out
 * one part at a time, Admit marks it in parts.seen, and IsComplete looks at those marks when the
 * input is used up.
 */
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_tlv.h"

#include "include/rsvp_log.h"

static constexpr RSVP_SOURCE_S kSource{1004, "rsvp_bas_encdec_rsvphai_tlv"};

// Notes the sub-TLV; false for a second one where there may be one.
static bool Admit(RSVP_HAI_PARTS_S &parts, uint16_t type, RSVP_LOCAL_DATA_S *local)
{
    for (size_t i = 0; i < parts.rules.size(); i++) {
        const RSVP_HAI_RULE_S &rule = parts.rules[i];
        if (rule.type != type)
            continue;
        const bool isRepeated = (parts.seen >> i & 1) != 0;
        // Bit i stands for rule i: a part under rule 2 sets 4, and a second one finds 4 >> 2 & 1 =
        // 1.
        parts.seen |= uint64_t{1} << i;
        if (!isRepeated || !rule.repeated)
            return true;
        RSVP_TRACE(RSVP_DBG_ERROR, "%s", rule.repeated);
        return false;
    }
    return true;
}

static bool IsComplete(const RSVP_HAI_PARTS_S &parts)
{
    for (size_t i = 0; i < parts.rules.size(); i++)
        if (parts.rules[i].isRequired && (parts.seen >> i & 1) == 0)
            return false;
    return true;
}

bool RSVP_NextHaiPart(RSVP_HAI_PARTS_S &parts, RSVP_PEER_TLV_S *part, RSVP_LOCAL_DATA_S *local)
{
    if (parts.result != RSVP_OK)
        return false;
    const size_t left = RSVP_Left(parts.in);
    if (left == 0) {
        parts.result = IsComplete(parts) ? RSVP_OK : RSVP_HAI_MISSING;
        return false;
    }
    // Only logs; the result comes from RSVP_NextPeerTlv below, which gets no whole header from
    // such a rest.
    if (left < RSVP_PEER_TLV_HEAD_SIZE)
        RSVP_TRACE(RSVP_DBG_ERROR, "%s", parts.strayText);
    if (!RSVP_NextPeerTlv(parts.in, part) || !Admit(parts, part->type, local))
        parts.result = RSVP_HA_MALFORMED;
    return parts.result == RSVP_OK;
}

uint32_t RSVP_HA_CalcSubTlvNum(const RSVP_PEER_TLV_S &tlv)
{
    uint32_t count = 0;
    RSVP_READER_S in = tlv.value;
    for (RSVP_PEER_TLV_S part; RSVP_NextPeerTlv(in, &part);)
        count++;
    return count;
}
