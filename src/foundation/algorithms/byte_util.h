#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/error.h"

/// Reads integers from the start of a byte string; throws a RangeError if that is too short. Mind the byte order.
struct ByteUtil {
    static uint16_t ByteToUInt16(std::string_view data) { return __builtin_bswap16(read<uint16_t>(data)); }  ///< big-endian
    static int16_t ByteToInt16(std::string_view data) { return read<int16_t>(data); }                        ///< little-endian
    static uint32_t ByteToUInt(std::string_view data) { return read<uint32_t>(data); }                       ///< little-endian
    static uint64_t ByteToUInt64(std::string_view data) { return read<uint64_t>(data); }                     ///< little-endian
    /// Writes a big-endian integer into the first two bytes of `buffer`.
    static void CopyUInt16(std::string& buffer, uint16_t data) {
        if (buffer.size() < 2) throw RangeError("the buffer has less than two bytes");
        buffer[0] = static_cast<char>(data >> 8);
        buffer[1] = static_cast<char>(data);
    }

   private:
    template <class T>
    static T read(std::string_view data) {
        if (data.size() < sizeof(T)) throw RangeError("too few bytes");
        T value = 0;
        for (size_t i = sizeof(T); i-- > 0;)
            value = static_cast<T>(static_cast<uint64_t>(value) << 8 | static_cast<uint8_t>(data[i]));
        return value;
    }
};
