/*
 * Keeps the diagnosis ability of an LSP and the flag that its object is to be left out. When a PSB
 * is replaced, the flag travels from the old PSB into the Path's orluControl and from there into
 * the new PSB, so RSVP_FillOrluFlagForPathMsgInPsb has to run on the message before
 * RSVP_FillOrluAbilityInPsb. Later Paths change the ability and its mark but not the flag.
 */
#include "core/path/rsvp_cor_path_orlu.h"

#include "basic/model/rsvp_bas_data_query.h"
#include "core/path/rsvp_cor_path_update.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_msg.h"

static constexpr RSVP_SOURCE_S kSource{1193, "rsvp_cor_path_orlu"};

void RSVP_FillOrluFlagForPathMsgInPsb(const RSVP_PSB_S *oldPsb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({oldPsb, msg, local}) || (oldPsb->orluFlags & RSVP_ORLU_LEFT_OUT) == 0)
        return;
    msg->path.orluControl |= RSVP_ORLU_LEFT_OUT;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "update psb when old psb is not up,delete it and inherit flag that means no carry orlu "
               "object." RSVP_ORLU_FMT,
               RSVP_ORLU_ARGS(oldPsb));
}

void RSVP_FillOrluAbilityInPsb(RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    // Without the object the function ends here, and a flag in orluControl is not taken over
    // either.
    if (RSVP_AnyNull({msg, psb, local}) || !RSVP_IsPresent(msg, RSVP_HAS_DIAGNOSE))
        return;
    if (msg->path.orluControl & RSVP_ORLU_LEFT_OUT) {
        psb->orluFlags |= RSVP_ORLU_LEFT_OUT;
        // The bit is taken out once the PSB has it, so it does not stay in the message. The cast
        // is needed because ~ gives an int.
        msg->path.orluControl &= static_cast<uint8_t>(~RSVP_ORLU_LEFT_OUT);
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "rsvp set don't carry orlu obj flag in psb.(sessionId = %u, ingressLsrId = 0x%x, "
                   "egressLsrId = 0x%x, lspId = %u, psb flag = %u)",
                   RSVP_ORLU_ARGS(psb));
    }
    psb->OrluAbility = msg->path.orluAbility;
    RSVP_SetObject(psb->pathObjects, RSVP_HAS_DIAGNOSE);
    RSVP_TRACE(RSVP_DBG_PATH, "orlu ability :%u", psb->OrluAbility);
}

void RSVP_UpdateOrluAbilityInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, uint32_t *changes,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, changes, local}))
        return;
    bool isPresent = RSVP_IsPresent(msg, RSVP_HAS_DIAGNOSE);
    uint8_t ability = isPresent ? msg->path.orluAbility : uint8_t{0};
    // A missing object counts as ability 0, so presence is compared as well: a Path that now
    // carries the value 0 where there was no object is a change.
    if (isPresent != RSVP_HasObject(psb->pathObjects, RSVP_HAS_DIAGNOSE) || ability != psb->OrluAbility)
        *changes |= RSVP_CHANGED_PATH;
    psb->OrluAbility = ability;
    RSVP_MarkObject(psb->pathObjects, RSVP_HAS_DIAGNOSE, isPresent);
    RSVP_TRACE(RSVP_DBG_PATH, "update orlu ability :%u", ability);
}

void RSVP_HA_Update_Psb_OrluFlag(RSVP_PSB_S *psb, uint8_t backedUpFlags, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || (backedUpFlags & RSVP_ORLU_LEFT_OUT) == 0)
        return;
    // Sets the flag but does not clear it: a record without the bit returned above.
    psb->orluFlags |= RSVP_ORLU_LEFT_OUT;
    RSVP_TRACE(RSVP_DBG_EVENT, "decode don't carry orlu flag when backup lsp." RSVP_ORLU_FMT, RSVP_ORLU_ARGS(psb));
}
