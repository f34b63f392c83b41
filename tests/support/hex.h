// Bytes written as text: "00080501 00007530".
#pragma once
#include <cstdint>
#include <string>
#include <vector>

using Bytes = std::vector<uint8_t>;

// Whatever is no hexadecimal digit is passed over.
inline Bytes FromHex(const std::string &text)
{
    Bytes bytes;
    int high = -1;
    for (char c : text) {
        int digit = c >= '0' && c <= '9' ? c - '0' : c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
        if (digit < 0)
            continue;
        if (high >= 0)
            bytes.push_back(static_cast<uint8_t>(high * 16 + digit));
        high = high < 0 ? digit : -1;
    }
    return bytes;
}

// Without blanks.
inline std::string ToHex(const void *data, size_t size)
{
    static constexpr char kDigits[] = "0123456789abcdef";
    const auto *bytes = static_cast<const uint8_t *>(data);
    std::string text;
    for (size_t i = 0; i < size; i++)
        text += {kDigits[bytes[i] >> 4], kDigits[bytes[i] & 15]};
    return text;
}
