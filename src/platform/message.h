#pragma once
#include <initializer_list>
#include <memory>
#include <string>

namespace google::protobuf {
class Descriptor;
class Message;
}
struct MessageList;

/// A new message of this kind. Whatever lies in it lasts as long as anybody holds it or one of its records, also what was
/// taken out of its lists.
std::shared_ptr<google::protobuf::Message> newMessage(const google::protobuf::Message& kind);

/// An empty list for records of this kind.
MessageList emptyListOf(const google::protobuf::Descriptor& record);

/// A message as JSON, for log lines. Fields that are at their defaults or secret are left out.
std::string toText(const google::protobuf::Message& message);
/// Its encoding, the same for equal messages, which plain serialisation does not promise.
std::string deterministicBytes(const google::protobuf::Message& message);
/// Keeps fields out of every text form, each as "message.field". Called while the statics are made.
void registerSecretFields(std::initializer_list<const char*> fields);
