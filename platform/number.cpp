#include "platform/number.h"

#include <cmath>
#include <cstdio>

int ZIB_Dcmp(double a, double b)
{
    if (std::isnan(a) || std::isnan(b))
        return 3;
    return a == b ? 0 : a > b ? 1 : 2;
}

int ZIB_Scmp(float a, float b)
{
    return ZIB_Dcmp(a, b);
}

int ZIB_FPCLASSIFY_Check(float dividend, float divisor)
{
    return std::isfinite(dividend) && std::isfinite(divisor) && divisor != 0 ? 0 : 1;
}

uint32_t ZIB_Float2Uint32(float value)
{
    if (!(value > 0)) // also not-a-number
        return 0;
    return value < 4294967296.0f ? static_cast<uint32_t>(value) : UINT32_MAX;
}

void ZIB_Float2String(float value, char *buf, uint32_t size)
{
    if (buf && size > 0)
        std::snprintf(buf, size, "%f", static_cast<double>(value));
}

void QOD_IpAddrToStr(uint32_t addr, char *buf)
{
    std::snprintf(buf, 16, "%u.%u.%u.%u", addr >> 24, addr >> 16 & 0xFF, addr >> 8 & 0xFF, addr & 0xFF);
}

uint16_t QOD_INET_Cksum(const void *data, uint32_t len)
{
    const auto *at = static_cast<const uint8_t *>(data);
    uint64_t sum = 0;
    for (; len > 1; at += 2, len -= 2)
        sum += static_cast<uint32_t>(at[0] << 8 | at[1]);
    if (len == 1)
        sum += static_cast<uint32_t>(at[0] << 8);
    while (sum >> 16)
        sum = (sum & 0xFFFF) + (sum >> 16);
    return static_cast<uint16_t>(~sum);
}
