#include "scenes/reply_steps.h"

#include "platform/text.h"

using google::protobuf::FieldDescriptor;

static const FieldDescriptor& fieldOf(const MessagePtr& message, const char* name) {
    const FieldDescriptor* field = message->GetDescriptor()->FindFieldByName(name);
    if (!field) throw ArgumentError(message->GetDescriptor()->name() + " has no field " + name);
    return *field;
}

/// Returns a field as an event argument. A list is not copied and keeps the message alive.
static Value valueOf(const MessagePtr& message, const char* name) {
    const FieldDescriptor& field = fieldOf(message, name);
    const auto& reflection = *message->GetReflection();
    if (field.is_repeated()) return MessageList{message, field.number()};
    if (field.cpp_type() == FieldDescriptor::CPPTYPE_STRING) return toValidUtf8(reflection.GetString(*message, &field));
    return static_cast<eResult>(reflection.GetEnumValue(*message, &field));
}

ReplyHandler handle(messageID id, std::vector<ReplyStep> steps) {
    return {id, [id, steps = std::move(steps)](const std::string& body) {
        const MessagePtr message = readMessage(id, body);
        for (const ReplyStep& step : steps) step(message);
    }};
}

ReplyStep ifOk(ReplyStep then, ReplyStep otherwise) {
    return [then = std::move(then), otherwise = std::move(otherwise)](const MessagePtr& message) {
        const bool isOk = message->GetReflection()->GetEnumValue(*message, &fieldOf(message, "result")) == msg::ok;
        if (const ReplyStep& next = isOk ? then : otherwise) next(message);
    };
}

ReplyStep raise(GameEvent event, std::vector<const char*> fields) {
    return [event, fields = std::move(fields)](const MessagePtr& message) {
        Args args;
        for (const char* field : fields) args.push_back(valueOf(message, field));
        NotifyMgr::GetInstance().SendMsg(event, args);
    };
}

ReplyStep raiseWithMessage(GameEvent event) {
    return [event](const MessagePtr& message) { NotifyMgr::GetInstance().SendMsg(event, {message}); };
}

ReplyStep logMessage(const char* text) {
    return [text](const MessagePtr& message) { Log::d(text, message); };
}
