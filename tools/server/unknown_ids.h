#pragma once
#include <google/protobuf/message.h>

namespace server {

struct Tables;

/// Takes out what the tables do not know: rows leave them between two starts, and people write numbers by hand. Each
/// such thing is a warning in the log that begins with `where`.
void removeUnknownIds(google::protobuf::Message& message, const Tables& tables, const std::string& where);

}  // namespace server
