// Bounded text and memory functions.
#pragma once
#include <cstdarg>
#include <cstddef>

// 0, or an error number when an argument is missing or 'count' passes 'max': then nothing beyond 'max' is touched and
// the destination is cleared.
int memcpy_s(void *dest, size_t max, const void *source, size_t count);
int memmove_s(void *dest, size_t max, const void *source, size_t count);
int memset_s(void *dest, size_t max, int value, size_t count);
// 0, or an error number when the text does not fit: then the destination is unchanged.
int strncat_s(char *dest, size_t max, const char *source, size_t count);

// Characters written, at most max - 1; a text that was cut is no error. Negative: no buffer, or a format error.
[[gnu::format(printf, 3, 4)]] int snprintf_truncated_s(char *dest, size_t max, const char *format, ...);
[[gnu::format(printf, 3, 0)]] int vsnprintf_truncated_s(char *dest, size_t max, const char *format, va_list args);
