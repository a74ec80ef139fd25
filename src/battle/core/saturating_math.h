#pragma once
#include <concepts>
#include <limits>
#include <type_traits>

#include "platform/value.h"

// Scripts, tables and servers may set a number to anything that it holds. What a battle adds to it stays within its type.

template <std::integral T>
constexpr T addSaturated(T a, std::type_identity_t<T> b) {
    T result{};
    if (!__builtin_add_overflow(a, b, &result)) return result;
    return b > 0 ? std::numeric_limits<T>::max() : std::numeric_limits<T>::min();
}
/// Counts one, or more.
template <std::integral T>
constexpr T addTo(T& number, std::type_identity_t<T> more = 1) {
    return number = addSaturated(number, more);
}

/// `mult` times `whole`, without its fraction.
inline int32_t scaled(float mult, int64_t whole) { return toInt(mult * static_cast<float>(whole)); }
/// A number and that part of it more.
inline int32_t increasedBy(int32_t whole, float mult) { return toInt(int64_t{whole} + scaled(mult, whole)); }
