// The words for the failures of path computation, as the last errors show them.
#include "basic/maintain/rsvp_bas_maintain_get.h"

#include <algorithm>
#include <iterator>

#include "include/rsvp_mem.h"
#include "platform/text.h"

// clang-format off
const RSVP_RESULT_TEXT_S g_astRsvpSwitchCase[15] = {
    {-2,  "SRLG constraint is not satisfied."},
    {-3,  "Avaliable hops are given as exclude hop."},
    {-4,  "Hop limit constraint not satisfied."},
    {-5,  "Bandwidth constraint not satisfied."},
    {-6,  "Color constraint not satisfied."},
    {-7,  "Configuration error in the explicit path."},
    {-8,  "Area between Local-LSR and nexthop computation is not found."},
    {-10, "Computed path has more hops than the maximum hops supported."},
    {0,   "Computed path result no change & no chop locally."},
    {-9,  "Path request paratmeter invalid."},
    {-1,  "System error occured."},
    {-14, "Inactive link exist."},
    {-13, "Loop exist in explicit-path."},
    {-18, "The number of expanded links processed reaches the upper limit."},
    {-21, "A conflict loopback address exists in the domain."},
};
// clang-format on

void RSVP_GetCspfCalcPathFailedString(char *text, uint32_t size, int32_t result, RSVP_LOCAL_DATA_S *local)
{
    // Codes above 0 leave without writing, so a caller that may pass one must have put a text
    // there beforehand. Zero goes on, as it has a row of its own.
    if (RSVP_AnyNull({text, local}) || result > 0)
        return;
    // The rows need no order and the codes may have gaps, since each result is compared in turn.
    // For -5 this finds "Bandwidth constraint not satisfied."; -11 has no row and gets the general
    // sentence below.
    const RSVP_RESULT_TEXT_S *row = std::ranges::find(g_astRsvpSwitchCase, result, &RSVP_RESULT_TEXT_S::result);
    // Must be known before row->text is read, because the end lies behind the last row.
    bool isKnown = row != std::end(g_astRsvpSwitchCase);
    snprintf_truncated_s(text, size, "%s", isKnown ? row->text : "CSPF failed to calculate a path.");
}
