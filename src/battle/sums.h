#pragma once
#include <concepts>
#include <limits>
#include <type_traits>

// Scripts, tables and servers may set a number to anything that it holds. What a battle adds to it stays within its type.

template <std::integral T>
constexpr T sum(T a, std::type_identity_t<T> b) {
    T result{};
    if (!__builtin_add_overflow(a, b, &result)) return result;
    return b > 0 ? std::numeric_limits<T>::max() : std::numeric_limits<T>::min();
}
/// Counts one, or more.
template <std::integral T>
constexpr T addTo(T& number, std::type_identity_t<T> more = 1) {
    return number = sum(number, more);
}
