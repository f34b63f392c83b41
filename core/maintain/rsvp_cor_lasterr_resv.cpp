// Turns the code and value of a ResvErr that this router sends into the last error of the LSP.
#include "core/maintain/rsvp_cor_lasterr_resv.h"

#include <cstdio>

#include "core/maintain/rsvp_cor_lasterr.h"
#include "include/rsvp_error_spec.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_mem.h"
#include "platform/number.h"

// Tests the error code for missing path state and then for a style conflict before it looks at the
// value, so a matching code decides alone. A loop also gets a text with the conflicting address.
void RSVP_RecordResvError(const RSVP_RESV_ERROR_S *error, const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({error, key, local}))
        return;
    if (error->code == RSVP_ERR_NO_PATH) {
        RSVP_RecordLspLastError(RSVP_LASTERR_NO_MATCH_PSB, error->ifIndex, key, "no path info", local);
    } else if (error->code == RSVP_ERR_CONFLICTING_STYLE) {
        RSVP_RecordLspLastError(RSVP_LASTERR_CONFLICT_STYLE, error->ifIndex, key, "conflict style", local);
    } else if (error->value == RSVP_ROUTING_LOOP) {
        // Holds the longest dotted address, 15 characters, and its terminator. The text below then
        // has at most 44 characters and fits the record.
        char address[16];
        QOD_IpAddrToStr(error->conflictAddr, address);
        char text[RSVP_LASTERR_TEXT_SIZE];
        std::snprintf(text, sizeof(text), "%s conflicted with other router", address);
        RSVP_RecordLspLastError(RSVP_LASTERR_RESV_LOOP, error->ifIndex, key, text, local);
    }
}
