// Keys and items of the interface manager's messages, for the channel, the intake and the verification alike.
#include "basic/interface/rsvp_bas_ifm.h"

#include <cstdarg>
#include <iterator>

#include "basic/maintain/rsvp_bas_black_box.h"
#include "core/smooth/rsvp_cor_ha_smooth_ifm.h"
#include "include/rsvp_local.h"
#include "platform/text.h"

RSVP_IFM_KEY_IMAGE_S RSVP_IfmKeyImage(const RSVP_IFM_KEY_S &key)
{
    RSVP_SIZER_S value{};
    RSVP_WireIfmKeyValue(value, key);
    RSVP_IFM_KEY_IMAGE_S image{};
    RSVP_WRITER_S io{image.bytes, std::end(image.bytes), true};
    WIRE_U16(key.type);
    WIRE_U16(value.size);
    RSVP_WireIfmKeyValue(io, key);
    image.length = static_cast<uint16_t>(io.next - image.bytes);
    return image;
}

RSVP_IFM_TYPES_S RSVP_IfmTypes(std::initializer_list<uint16_t> types)
{
    RSVP_IFM_TYPES_S list{.count = static_cast<uint32_t>(types.size())};
    RSVP_WRITER_S io{list.bytes, std::end(list.bytes), true};
    for (uint16_t type : types) {
        WIRE_U16(type);
        WIRE_SKIP(2);
    }
    return list;
}

// The manager answers in this order. The VRF comes before the addresses that it may rule out, and the last item is one
// that cannot fail, so that it completes the subscription.
RSVP_IFM_TYPES_S RSVP_IfmTypesOfKey(uint16_t keyType)
{
    switch (keyType) {
    case IFM_KEY_ADDRESS:
        return RSVP_IfmTypes({IFM_INFO_ADDRESSES});
    case IFM_KEY_PHY_TYPE:
        return RSVP_IfmTypes(
            {IFM_INFO_TE_LINK_ID, IFM_INFO_TE_LINK_STATE, IFM_INFO_TE_LINK_PEER, IFM_INFO_TE_CONTROL_IF});
    default:
        return RSVP_IfmTypes({IFM_INFO_VRF, IFM_INFO_IPV4_STATE, IFM_INFO_ADDRESSES, IFM_INFO_MTU, IFM_INFO_PHY_STATE});
    }
}

RSVP_IFM_ITEM_S RSVP_ReadIfmItem(RSVP_READER_S &in)
{
    RSVP_READER_S &io = in;
    RSVP_IFM_ITEM_S item{};
    WIRE_U16(item.type);
    WIRE_U16(item.length);
    item.value = RSVP_Take(io, item.length);
    return item;
}

RSVP_IFM_KEY_S RSVP_ReadIfmKey(RSVP_READER_S &in)
{
    const RSVP_IFM_ITEM_S item = RSVP_ReadIfmItem(in);
    RSVP_IFM_KEY_S key{.type = item.type};
    if (!in.ok || (key.type != IFM_KEY_IF_INDEX && key.type != IFM_KEY_ADDRESS && key.type != IFM_KEY_PHY_TYPE))
        return key;
    RSVP_READER_S value{item.value, item.value + item.length, true};
    RSVP_WireIfmKeyValue(value, key);
    in.ok = value.ok;
    return key;
}

std::optional<uint32_t> RSVP_IfmWord(const RSVP_IFM_ITEM_S *item, uint32_t index)
{
    uint32_t word = 0;
    RSVP_READER_S io{item->value, item->value + item->length, true};
    WIRE_SKIP(index * sizeof(word));
    WIRE_U32(word);
    return io.ok ? std::optional(word) : std::nullopt;
}

bool RSVP_IsIfmSmoothing(const RSVP_LOCAL_DATA_S *local)
{
    const uint32_t state = local->smooth.ifm.state;
    return state >= RSVP_HA_WAITING_SMOOTH_START_ACK && state <= RSVP_HA_WAITING_SMOOTH_END_ACK;
}

void RSVP_NoteIfInfo(uint8_t *infoMask, uint8_t info, const RSVP_LOCAL_DATA_S *local)
{
    if (local->interface.isVerifying == 0)
        *infoMask |= info;
}

[[gnu::format(printf, 3, 0)]] static void Record(RSVP_LOCAL_DATA_S *local, const char *prefix, const char *format,
                                                 va_list args)
{
    char text[sizeof(RSVP_BLACK_BOX_RECORD_S::text)];
    const auto used = static_cast<size_t>(snprintf_truncated_s(text, sizeof(text), "%s", prefix));
    vsnprintf_truncated_s(text + used, sizeof(text) - used, format, args);
    RSVP_RecoredBlackBox(local, RSVP_BLACK_BOX_TAG, text);
}

void RSVP_IfmBlackBox(RSVP_LOCAL_DATA_S *local, const char *format, ...)
{
    va_list args;
    va_start(args, format);
    Record(local, "", format, args);
    va_end(args);
}

void RSVP_IfmItemBlackBox(RSVP_LOCAL_DATA_S *local, const char *format, ...)
{
    va_list args;
    va_start(args, format);
    Record(local, local->interface.isVerifying != 0 ? "[VERIFY]" : "", format, args);
    va_end(args);
}
