#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// One message on the wire, in both directions: a 16-bit id and the 32-bit length of the body, both big-endian, then the
// body. Nothing stands between two messages.

struct Frame {
    uint16_t id = 0;
    std::string_view body;
};

std::string makeFrame(uint16_t id, std::string_view body);

/// Cuts the first message off `stream`; nothing while it is not whole. A length that no message has throws a FormatError
/// with id and length: the stream is of no use from there on.
std::optional<Frame> takeFrame(std::string_view& stream);

/// Puts together what the reads have split.
class FrameReader {
   public:
    /// Adds what was read and gives all messages that are whole by now, as one block for `takeFrame`. Much smaller
    /// messages than reads come this way at the cost of the reads. A length that no message has throws, but only when
    /// the messages before it were given: call again with nothing more until nothing comes.
    std::string read(std::string_view bytes);

   private:
    std::string mRest;  // an unfinished message
};
