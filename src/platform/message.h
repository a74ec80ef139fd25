#pragma once
#include <initializer_list>
#include <memory>
#include <string>

namespace google::protobuf {
class Descriptor;
class Message;
}
struct MessageList;

/// Create an empty message, of the prototype's type or of `type`. The pointer, and every pointer to a record inside the
/// message, keeps the whole message alive, so a record stays valid after it was removed from its list.
std::shared_ptr<google::protobuf::Message> newMessage(const google::protobuf::Message& prototype);
std::shared_ptr<google::protobuf::Message> newMessage(const google::protobuf::Descriptor& type);

/// Returns an empty list for records of this type. Throws a CastError if no message has such a list.
MessageList emptyListOf(const google::protobuf::Descriptor& record);

/// Returns a message as JSON for log lines, without its secret fields and those at their defaults.
std::string toText(const google::protobuf::Message& message);
/// Serialises a message. Equal messages give equal bytes, which plain serialisation does not guarantee.
std::string deterministicBytes(const google::protobuf::Message& message);
/// Hides fields from `toText`, each written as "message.field". Hides them only when this message is logged itself, not
/// as a record in another one. Call during static initialisation.
void registerSecretFields(std::initializer_list<const char*> fields);
