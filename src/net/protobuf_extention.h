#pragma once
#include <memory>
#include <string>

#include "platform/message.h"
#include "platform/ref.h"

namespace google::protobuf {
class Message;
}

struct ProtobufExtention : Object {
    /// The message's bytes: it serialises, whatever the name says that scripts know it by.
    static std::string Deserialize(const google::protobuf::Message& message);
};

/// Reads a body. What is no such message throws a FormatError that names the kind and keeps the content to itself.
void parseMessage(const std::string& body, google::protobuf::Message& into);
template <class M>
std::shared_ptr<M> parseMessage(const std::string& body) {
    const auto made = std::static_pointer_cast<M>(newMessage(M::default_instance()));
    parseMessage(body, *made);
    return made;
}
