#include "net/protobuf_extention.h"

#include <google/protobuf/message.h>

#include "platform/class_binding.h"
#include "platform/message.h"

using google::protobuf::Message;

std::string ProtobufExtention::Deserialize(const Message& message) { return message.SerializeAsString(); }

void parseMessage(const std::string& body, Message& into) {
    if (!into.ParseFromString(body)) throw FormatError("no " + into.GetDescriptor()->name());
}

/// What no log line may hold: who signs in with what, and who that is.
static const bool schema = (defineMessages("message.proto"),
                            registerSecretFields({"cLogin.code", "cRegedit.name", "cRegedit.idNum"}), true);

static ClassBinding<ProtobufExtention> protobufExtention("ProtobufExtention", {
    {"Deserialize", +[](std::shared_ptr<Message> message) {
         if (!message) throw NullReference("there is no message");
         return ProtobufExtention::Deserialize(*message);
     }},
});
