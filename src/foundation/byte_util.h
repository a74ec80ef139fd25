/*
 * Decodes integers from the first bytes of a string and overwrites the first two bytes of a
 * buffer; input that is too short throws.
 */
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/error.h"

/// Whole numbers at the beginning of some bytes. Mind the order: it differs.
struct ByteUtil {
    // `read` takes the low byte first, so the bytes 01 02 arrive as 0x0201 and the swap makes them
    // 0x0102.
    static uint16_t ByteToUInt16(std::string_view data) { return __builtin_bswap16(read<uint16_t>(data)); }  ///< high byte first
    static int16_t ByteToInt16(std::string_view data) { return read<int16_t>(data); }                        ///< low byte first
    static uint32_t ByteToUInt(std::string_view data) { return read<uint32_t>(data); }
    static uint64_t ByteToUInt64(std::string_view data) { return read<uint64_t>(data); }
    /// High byte first.
    static void CopyUInt16(std::string& buffer, uint16_t data) {
        if (buffer.size() < 2) throw RangeError("two bytes are needed");
        buffer[0] = static_cast<char>(data >> 8);
        buffer[1] = static_cast<char>(data);
    }

   private:
    template <class T>
    static T read(std::string_view data) {
        if (data.size() < sizeof(T)) throw RangeError("there are too few bytes");
        T value = 0;
        // From the last byte down, so that data[0] ends lowest on any machine. Without the uint8_t
        // cast, 0xFF would spread its sign upwards.
        for (size_t i = sizeof(T); i-- > 0;)
            value = static_cast<T>(static_cast<uint64_t>(value) << 8 | static_cast<uint8_t>(data[i]));
        return value;
    }
};
