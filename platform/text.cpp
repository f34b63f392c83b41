/*
 * Puts size checks in front of the C library's memory and text calls. Copying and filling report a
 * refusal through Refuse, while appending returns its error directly. Formatting cuts what does
 * not fit and counts only the characters stored.
 */
#include "platform/text.h"

#include <cerrno>
#include <cstdio>
#include <cstring>

// The copying functions leave a cleared destination behind when they refuse.
static int Refuse(void *dest, size_t max, int error)
{
    // Clears all 'max' bytes, whatever 'count' was, so 'max' must not exceed the real buffer.
    if (dest)
        std::memset(dest, 0, max);
    return error;
}

int memcpy_s(void *dest, size_t max, const void *source, size_t count)
{
    return memmove_s(dest, max, source, count); // overlapping ranges do no harm here
}

int memmove_s(void *dest, size_t max, const void *source, size_t count)
{
    if (!dest || !source)
        return Refuse(dest, max, EINVAL);
    if (count > max)
        return Refuse(dest, max, ERANGE);
    std::memmove(dest, source, count);
    return 0;
}

int memset_s(void *dest, size_t max, int value, size_t count)
{
    if (!dest || count > max)
        return Refuse(dest, max, dest ? ERANGE : EINVAL);
    std::memset(dest, value, count);
    return 0;
}

int strncat_s(char *dest, size_t max, const char *source, size_t count)
{
    if (!dest || !source)
        return EINVAL;
    size_t present = strnlen(dest, max);
    size_t added = strnlen(source, count);
    // The terminator needs a byte too: with 'max' 8 and 5 characters present, 2 more fit and 3 are
    // refused. 'present' equals 'max' when no terminator was found.
    if (present == max || added >= max - present)
        return ERANGE;
    std::memcpy(dest + present, source, added);
    dest[present + added] = '\0';
    return 0;
}

int vsnprintf_truncated_s(char *dest, size_t max, const char *format, va_list args)
{
    if (!dest || max == 0 || !format)
        return -1;
    int length = std::vsnprintf(dest, max, format, args);
    if (length < 0) {
        dest[0] = '\0';
        return -1;
    }
    // vsnprintf returns the uncut length: 12 characters into a 'max' of 8 give 7 here.
    return static_cast<size_t>(length) < max ? length : static_cast<int>(max - 1);
}

int snprintf_truncated_s(char *dest, size_t max, const char *format, ...)
{
    va_list args;
    va_start(args, format);
    int length = vsnprintf_truncated_s(dest, max, format, args);
    va_end(args);
    return length;
}
