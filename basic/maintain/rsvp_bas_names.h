// Numbers and addresses as the operator reads them.
#pragma once
#include <cstdint>
#include <span>

struct RSVP_NUMBER_NAME_S {
    uint32_t number;
    const char *name;
};
inline const char *RSVP_NameOf(std::span<const RSVP_NUMBER_NAME_S> names, uint32_t number, const char *otherwise)
{
    for (const RSVP_NUMBER_NAME_S &row : names)
        if (row.number == number)
            return row.name;
    return otherwise;
}

#define RSVP_DOTTED_FMT "%u.%u.%u.%u"
#define RSVP_DOTTED_ARGS(address) (address) >> 24, (address) >> 16 & 0xFF, (address) >> 8 & 0xFF, (address)&0xFF
