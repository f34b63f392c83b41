/*
 * Answers a query for one inspect item: the conditions of the query are decoded into an item
 * number and up to four parameters, the item is looked up in the caller's table, and its handler
 * runs. The handler calls back into the line functions here, which append text records to the same
 * response. Both sides share the line state of that response, a count of free places and a closed
 * flag. It is set up before the handler runs and closed after it, so a later line is refused.
 */
#include "platform/inspect.h"

#include <algorithm>
#include <cstring>

#include "platform/bytes.h"
#include "platform/sim/config.h"
#include "platform/sim/log.h"

namespace
{
constexpr uint32_t kInspectClass = 0x09732301;
constexpr uint32_t kFewestLines = 64;
constexpr size_t kLongestLine = 255;
constexpr uint32_t kOutput = 1; // a response has one output

// The item that is asked for; what its parameters are goes into 'param'.
uint32_t ReadItem(const void *atom, RSVP_INSPECT_PARAM_S *param)
{
    uint32_t item = 0;
    uint8_t count = 0;
    CMF_GetCondNum(atom, &count);
    for (uint8_t i = 0; i < count; i++) {
        const CMF_FIELD_S *field = nullptr;
        const void *value = nullptr;
        if (CMF_GetTblFldCond(atom, i, &field, &value) != 0)
            break;
        const uint32_t word = LoadBe32(value);
        switch (field->fieldId) {
        case 1:
            item = word;
            continue;
        case 2:
            param->first = word;
            break;
        case 3:
            param->second = word;
            break;
        case 4:
            param->third = word;
            break;
        case 5:
            param->fourth = word;
            break;
        default:
            continue;
        }
        // Only fields 2 to 5 get here, the others continue the loop. A parameter whose value is 0
        // counts as given too.
        param->isGiven = 1;
    }
    return item;
}
} // namespace

uint32_t APP_CMF_InspectQuery(const void *atom, const void *req, CMF_RSP **rsp, const RSVP_INSPECT_TBL_DESC_S *table,
                              RSVP_LOCAL_DATA_S *local)
{
    if (!atom || !req || !rsp || !*rsp || !table || !table->row)
        return WrongUse();
    CMF_AddQueryRec(rsp, 0);
    // A limit of 10 still gives room for 64 lines, one of 500 for 500.
    uint32_t limit = 0;
    CMF_GetQueryNum(atom, &limit);
    (*rsp)->lines = {std::max(limit, kFewestLines), false};

    RSVP_INSPECT_PARAM_S param = {};
    param.output = kOutput;
    const uint32_t item = ReadItem(atom, &param);
    const RSVP_INSPECT_PROC_S *end = table->row + table->rows;
    const RSVP_INSPECT_PROC_S *row =
        std::find_if(table->row, end, [item](const RSVP_INSPECT_PROC_S &candidate) { return candidate.index == item; });
    // An item without a row or a handler is answered with 0 and no lines.
    uint32_t result = 0;
    if (row != end && row->handler) {
        const void *continuation = nullptr;
        CMF_GetOptionData(req, &continuation);
        result = row->handler(rsp, &param, continuation, local);
    }
    (*rsp)->lines.isClosed = true;
    return result;
}

uint32_t APP_CMF_IsExistQueryParam(const RSVP_INSPECT_PARAM_S *param, RSVP_LOCAL_DATA_S *)
{
    return param ? param->isGiven : 0;
}

uint32_t APP_CMF_FillOneLine(CMF_RSP **rsp, uint32_t output, const RSVP_INSPECT_FILL_CTX_S *ctx, const char *text,
                             RSVP_LOCAL_DATA_S *)
{
    if (!rsp || !*rsp || output != kOutput || !ctx || !text)
        return WrongUse();
    auto &lines = (*rsp)->lines;
    if (lines.isClosed)
        return CMF_INSPECT_CLOSED;
    if (lines.room == 0)
        return CMF_INSPECT_FULL;
    // Longer text is cut: 300 characters give a record of 256 bytes, terminator included.
    const std::string line(text, strnlen(text, kLongestLine));
    CMF_AddRec(rsp, line.c_str(), static_cast<uint32_t>(line.size() + 1), kInspectClass);
    lines.room--;
    // With room for 64, the 64th line is stored and already answers CMF_INSPECT_FULL, so a handler
    // can stop without losing one.
    return lines.room == 0 ? uint32_t{CMF_INSPECT_FULL} : 0;
}

// Ends the output early: further lines get CMF_INSPECT_CLOSED even while there is room.
uint32_t APP_CMF_FillOver(CMF_RSP **rsp, uint32_t output, const RSVP_INSPECT_FILL_CTX_S *ctx, RSVP_LOCAL_DATA_S *)
{
    if (!rsp || !*rsp || output != kOutput || !ctx)
        return WrongUse();
    (*rsp)->lines.isClosed = true;
    return 0;
}
