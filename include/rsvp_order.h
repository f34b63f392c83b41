// The order of keys, for the comparisons that trees are built with.
#pragma once
#include <cstdint>

template <class T> constexpr int32_t RSVP_Order(T a, T b)
{
    return a < b ? -1 : a > b ? 1 : 0;
}

// The first field that differs decides; the later ones are not read.
template <class Key, class... Field> constexpr int32_t RSVP_OrderBy(const Key *a, const Key *b, Field Key::*...fields)
{
    int32_t order = 0;
    (void)(((order = RSVP_Order(a->*fields, b->*fields)) != 0) || ...);
    return order;
}
