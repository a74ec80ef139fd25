#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

// One message on the wire, in both directions: a 16-bit id and the 32-bit length of the body, both big-endian, then the
// body. Nothing stands between two messages.

std::string makeFrame(uint16_t id, std::string_view body);

/// Cuts a stream back into messages, wherever the reads split it.
class FrameReader {
   public:
    static constexpr uint32_t MaxBody = 16 << 20;

    /// Adds what was read and hands over every message that is whole by now. A longer body than `MaxBody` throws a
    /// FormatError with id and length: the stream is of no use from there on.
    void read(std::string_view bytes, const std::function<void(uint16_t id, std::string_view body)>& onMessage);

   private:
    std::string mRest;  // an unfinished message
};
