#pragma once
#include <cstdint>

#include "net/message_names.h"  // made from message.proto, where a name and its number stand once

#define ENTRY(name, value) name = value,
/// The 16-bit id in the header of every frame. C is a request, S a reply or a push; a reply's id is its request's
/// plus one. The message of `CroleList` is `msg::cRoleList`.
enum class messageID : uint16_t { messageID_NAMES(ENTRY) };
/// The result that most replies carry in their first field.
enum class eResult : int32_t { eResult_NAMES(ENTRY) };
/// A hero's attributes, as the server numbers them.
enum class eAttr : int32_t { eAttr_NAMES(ENTRY) };
#undef ENTRY
