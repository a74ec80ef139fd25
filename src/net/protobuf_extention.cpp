#include "net/protobuf_extention.h"

#include <google/protobuf/message.h>

#include "platform/class_binding.h"

using google::protobuf::Message;

std::string ProtobufExtention::Deserialize(const Message& message) { return message.SerializeAsString(); }

void parseMessage(const std::string& body, Message& into) {
    if (!into.ParseFromString(body)) throw FormatError("invalid " + into.GetDescriptor()->name());
}

/// Registers the messages, and the fields that logs must not show: credentials, real names and id card numbers.
static const bool schema = (registerMessages("message.proto"),
                            registerSecretFields({"cLogin.code", "cRegedit.name", "cRegedit.idNum"}), true);

static ClassBinding<ProtobufExtention> protobufExtention("ProtobufExtention", {
    {"Deserialize", +[](std::shared_ptr<Message> message) {
         if (!message) throw NullReference("the message is null");
         return ProtobufExtention::Deserialize(*message);
     }},
});
