// What the interface manager's messages consist of: keys, which name what was asked for, and items of information.
// Also the black-box records of everything that is learnt from the manager.
#pragma once
#include <optional>

#include "include/rsvp_fwd.h"
#include "include/rsvp_wire.h"
#include "platform/ifm.h"

struct RSVP_IFM_KEY_S {
    uint16_t type;  // IFM_KEY_
    uint32_t value; // interface index, IPv4 address or physical type
    uint32_t vrId;  // virtual router of an address or a physical type
};

void RSVP_WireIfmKeyValue(auto &io, auto &key)
{
    if (key.type != IFM_KEY_IF_INDEX)
        WIRE_U32(key.vrId);
    if (key.type == IFM_KEY_ADDRESS)
        WIRE_SKIP(4);
    WIRE_U32(key.value);
}

// A key with its type and length, as the client library takes it.
struct RSVP_IFM_KEY_IMAGE_S {
    uint8_t bytes[16];
    uint16_t length;
};
RSVP_IFM_KEY_IMAGE_S RSVP_IfmKeyImage(const RSVP_IFM_KEY_S &key);

// The types of information that a request asks for, as the client library takes them.
struct RSVP_IFM_TYPES_S {
    uint8_t bytes[20];
    uint32_t count;
};
RSVP_IFM_TYPES_S RSVP_IfmTypesOfKey(uint16_t keyType);
RSVP_IFM_TYPES_S RSVP_IfmTypes(std::initializer_list<uint16_t> types); // five at most

struct RSVP_IFM_ITEM_S {
    uint16_t type;        // IFM_INFO_
    uint16_t length;      // 0: the manager has no information of this type
    const uint8_t *value; // in the received message
};

// These fail the reader when the key or item does not fit. A key of an unknown type is skipped and has no value.
RSVP_IFM_KEY_S RSVP_ReadIfmKey(RSVP_READER_S &in);
RSVP_IFM_ITEM_S RSVP_ReadIfmItem(RSVP_READER_S &in);
// A 32-bit word of the value, counted from 0; nothing when the value is too short.
std::optional<uint32_t> RSVP_IfmWord(const RSVP_IFM_ITEM_S *item, uint32_t index = 0);

// Everything is being subscribed to again, after a registration.
bool RSVP_IsIfmSmoothing(const RSVP_LOCAL_DATA_S *local);
// Adds RSVP_IF_INFO_ bits to what a subscription has brought. Answers to a verification add nothing.
void RSVP_NoteIfInfo(uint8_t *infoMask, uint8_t info, const RSVP_LOCAL_DATA_S *local);

// The second form puts "[VERIFY]" in front while the answer to a verification is applied.
[[gnu::format(printf, 2, 3)]] void RSVP_IfmBlackBox(RSVP_LOCAL_DATA_S *local, const char *format, ...);
[[gnu::format(printf, 2, 3)]] void RSVP_IfmItemBlackBox(RSVP_LOCAL_DATA_S *local, const char *format, ...);
