#pragma once
#include <memory>
#include <string>
#include <vector>

#include "net/message_id.h"
#include "platform/value.h"

// Messages by their id, without their classes: what travels as CdrugUse is a `cDrugUse`.

/// An empty one; throws for an id that has no message.
std::shared_ptr<google::protobuf::Message> newMessage(messageID id);
/// The message of a body that came under this id; throws a FormatError that keeps the content to itself.
std::shared_ptr<google::protobuf::Message> readMessage(messageID id, const std::string& body);

/// Argument `i` as text, whatever it is; throws when it is missing or null.
std::string textArgument(const Args& args, size_t i);

/// A request whose fields, by name, take the arguments of an event in their order. A number must be one (an int64, of
/// which the low 32 bits go out), a list a list of numbers, and a text takes the text form of anything. Else it throws.
std::shared_ptr<google::protobuf::Message> makeRequest(messageID id, const std::vector<const char*>& fields,
                                                       const Args& args);
/// Makes it, sends it and gives it back.
std::shared_ptr<google::protobuf::Message> sendRequest(messageID id, const std::vector<const char*>& fields,
                                                       const Args& args);
