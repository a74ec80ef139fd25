#include "platform/message.h"

#include <google/protobuf/arena.h>
#include <google/protobuf/descriptor.h>
#include <google/protobuf/io/coded_stream.h>
#include <google/protobuf/io/zero_copy_stream_impl_lite.h>
#include <google/protobuf/message.h>
#include <google/protobuf/util/json_util.h>

#include <memory>
#include <vector>

#include "platform/loop.h"
#include "platform/value.h"

using google::protobuf::Descriptor;
using google::protobuf::Message;

static std::vector<std::string>& secretFields() {
    static std::vector<std::string> fields;
    return fields;
}
void registerSecretFields(std::initializer_list<const char*> fields) {
    secretFields().insert(secretFields().end(), fields.begin(), fields.end());
}

std::shared_ptr<Message> newMessage(const Message& prototype) {
    const auto memory = makeRecord<google::protobuf::Arena>();
    return {memory, prototype.New(memory.get())};
}

std::shared_ptr<Message> newMessage(const Descriptor& type) {
    return newMessage(*google::protobuf::MessageFactory::generated_factory()->GetPrototype(&type));
}

/// Uses the first repeated field of this type in the schema, in a new message.
MessageList emptyListOf(const Descriptor& record) {
    for (int i = 0; i < record.file()->message_type_count(); ++i) {
        const Descriptor& owner = *record.file()->message_type(i);
        for (int at = 0; at < owner.field_count(); ++at)
            if (owner.field(at)->is_repeated() && owner.field(at)->message_type() == &record)
                return {newMessage(owner), owner.field(at)->number()};
    }
    throw CastError("there is no list of " + record.name() + " in the schema");
}

std::string toText(const Message& message) {
    const std::unique_ptr<Message> copy(message.New());
    copy->CopyFrom(message);
    for (const std::string& secret : secretFields()) {
        const size_t dot = secret.find('.');
        if (secret.compare(0, dot, message.GetDescriptor()->name()) != 0) continue;
        const auto* field = message.GetDescriptor()->FindFieldByName(secret.substr(dot + 1));
        if (field) copy->GetReflection()->ClearField(copy.get(), field);
    }
    std::string text;
    const auto status = google::protobuf::util::MessageToJsonString(*copy, &text);
    return status.ok() ? text : message.GetDescriptor()->name();
}

std::string deterministicBytes(const Message& message) {
    std::string bytes;
    google::protobuf::io::StringOutputStream stream(&bytes);
    google::protobuf::io::CodedOutputStream output(&stream);
    output.SetSerializationDeterministic(true);
    message.SerializeToCodedStream(&output);
    output.Trim();
    return bytes;
}
