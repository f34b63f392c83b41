#include "basic/model/rsvp_bas_tool.h"

#include "include/rsvp_mem.h"
#include "platform/secrets.h"

uint32_t RSVP_Random(uint32_t n)
{
    uint32_t word = 0;
    if (CRYPT_random(&word, sizeof(word)) != ZIB_OK)
        return 0;
    return static_cast<uint32_t>(uint64_t{n} * word / 0xFFFFFFFF);
}

uint32_t RSVP_HasBw(const RSVP_BW_RECORD_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return 0;
    for (double bandwidth : record->bandwidth)
        if (bandwidth <= -1e-6 || bandwidth >= 1e-6)
            return 1;
    return 0;
}
