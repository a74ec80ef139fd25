/*
 * Builds protobuf messages from an id alone: the name of the id leads to a descriptor in the
 * generated pool, and reflection then fills the fields. A request starts as event arguments, which
 * `makeRequest` pairs with field names by position, and `sendRequest` serialises it for the
 * router. Received bodies are parsed into a message of the same kind by `readMessage`. Unsuitable
 * arguments end in an exception before anything is sent.
 */
#include "net/request.h"

#include <google/protobuf/descriptor.h>
#include <google/protobuf/message.h>

#include "net/protobuf_extention.h"
#include "net/router.h"
#include "platform/message.h"
#include "platform/scripts/script.h"

using google::protobuf::Descriptor;
using google::protobuf::DescriptorPool;
using google::protobuf::FieldDescriptor;
using google::protobuf::Message;

std::shared_ptr<Message> newMessage(messageID id) {
    std::string name = enumText(id);
    // The pool compares names exactly, so `Sheart` must become `sHeart` to find `msg.sHeart`.
    name[0] = static_cast<char>(std::tolower(name[0]));
    name[1] = static_cast<char>(std::toupper(name[1]));
    const Descriptor* type = DescriptorPool::generated_pool()->FindMessageTypeByName("msg." + name);
    if (!type) throw ArgumentError("unknown message " + name);
    return newMessage(*type);
}

std::shared_ptr<Message> readMessage(messageID id, const std::string& body) {
    auto message = newMessage(id);
    parseMessage(body, *message);
    return message;
}

static const Value& requireArgument(const Args& args, size_t i) {
    if (i >= args.size() || args[i].isNull()) throw RangeError("argument " + std::to_string(i + 1) + " is missing");
    return args[i];
}

std::string textArgument(const Args& args, size_t i) { return toText(requireArgument(args, i)); }

static int32_t toInt32(const Value& value) {
    const auto* const number = std::get_if<int32_t>(&value.data);
    // The cast drops the high half of an int64: 4294967301 becomes 5.
    return number ? *number : static_cast<int32_t>(value.as<int64_t>());
}

int32_t intArgument(const Args& args, size_t i) { return toInt32(requireArgument(args, i)); }

static void setField(Message& request, const FieldDescriptor* field, const Value& value) {
    const auto& reflection = *request.GetReflection();
    // Tested first, because `cpp_type` gives the element type of a repeated field, and the setters
    // for single values must not be used on one.
    if (field->is_repeated())
        for (const Value& item : itemsOf(value)) reflection.AddInt32(&request, field, toInt32(item));
    else if (field->cpp_type() == FieldDescriptor::CPPTYPE_STRING)
        reflection.SetString(&request, field, toText(value));
    else
        reflection.SetInt32(&request, field, toInt32(value));
}

std::shared_ptr<Message> makeRequest(messageID id, const std::vector<const char*>& fields, const Args& args) {
    auto request = newMessage(id);
    const std::string& name = request->GetDescriptor()->name();
    for (size_t i = 0; i < fields.size(); ++i) {
        const FieldDescriptor* field = request->GetDescriptor()->FindFieldByName(fields[i]);
        if (!field) throw ArgumentError(name + " has no field " + fields[i]);
        try {
            setField(*request, field, requireArgument(args, i));
        } catch (const std::exception& error) {
            // Adds the message and the field, which the functions that check and convert the value
            // do not know.
            throw ArgumentError(name + "." + fields[i] + ": " + error.what());
        }
    }
    return request;
}

std::shared_ptr<Message> sendRequest(messageID id, const std::vector<const char*>& fields, const Args& args) {
    auto request = makeRequest(id, fields, args);
    // Without a connection the router drops the message, but the request is still returned.
    Router::GetInstance().SendMsg(id, ProtobufExtention::Deserialize(*request));
    return request;
}
