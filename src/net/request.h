#pragma once
#include <memory>
#include <string>
#include <vector>

#include "net/message_id.h"
#include "platform/value.h"

// Creates and parses messages by their id, without including their classes: the id CdrugUse belongs to `cDrugUse`.

/// The id of a reply is one higher than that of its request.
constexpr messageID replyTo(messageID request) { return static_cast<messageID>(static_cast<int>(request) + 1); }
constexpr messageID requestOf(messageID reply) { return static_cast<messageID>(static_cast<int>(reply) - 1); }

/// Creates an empty message. Throws for an id without a message.
std::shared_ptr<google::protobuf::Message> newMessage(messageID id);
/// Parses the body of a packet with this id. Throws a FormatError if it is invalid.
std::shared_ptr<google::protobuf::Message> readMessage(messageID id, const std::string& body);

/// Returns argument `i` of an event as a string, whatever its type. Throws if it is missing or null.
std::string textArgument(const Args& args, size_t i);

/// Returns argument `i` of an event as an integer: the low 32 bits of an int64 from a script, or an int32 from C++ code. Throws
/// if it is missing or has another type.
int32_t intArgument(const Args& args, size_t i);

/// Creates a request and sets the named fields to the arguments of an event, in their order. Integer fields take
/// integers, of which the low 32 bits are sent, repeated ones lists of integers; string fields take any value. Throws
/// for other values.
std::shared_ptr<google::protobuf::Message> makeRequest(messageID id, const std::vector<const char*>& fields,
                                                       const Args& args);
/// Creates a request like `makeRequest`, sends it and returns it.
std::shared_ptr<google::protobuf::Message> sendRequest(messageID id, const std::vector<const char*>& fields,
                                                       const Args& args);
