#pragma once
#include <memory>
#include <string>

#include "platform/message.h"
#include "platform/ref.h"

namespace google::protobuf {
class Message;
}

struct ProtobufExtention : Object {
    /// Serialises a message. The name says the opposite, but scripts use it.
    static std::string Deserialize(const google::protobuf::Message& message);
};

/// Parses the body of a packet. Throws a FormatError if it is invalid, without the content, which may contain secrets.
void parseMessage(const std::string& body, google::protobuf::Message& into);
template <class M>
std::shared_ptr<M> parseMessage(const std::string& body) {
    const auto message = std::static_pointer_cast<M>(newMessage(M::default_instance()));
    parseMessage(body, *message);
    return message;
}
