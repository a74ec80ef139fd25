#pragma once
#include <cstdint>

#include "net/message_names.h"  // generated from message.proto by message_names.awk

#define ENTRY(name, value) name = value,
/// The message id in the header of every packet. C is a request, S a reply or a push of the server; a reply has the id
/// of its request plus one. The body of `CroleList` is a `msg::cRoleList`.
enum class messageID : uint16_t { messageID_NAMES(ENTRY) };
/// The result codes in the first field of most replies.
enum class eResult : int32_t { eResult_NAMES(ENTRY) };
/// The attributes of heroes with the server's ids.
enum class eAttr : int32_t { eAttr_NAMES(ENTRY) };
#undef ENTRY
