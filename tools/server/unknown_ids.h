#pragma once
#include <google/protobuf/message.h>

namespace server {

struct Tables;

/// Removes ids, and records with ids, that the tables do not have: rows are deleted between two starts, and files are edited by
/// hand. Logs a warning for each of them, which begins with `logPrefix`.
void removeUnknownIds(google::protobuf::Message& message, const Tables& tables, const std::string& logPrefix);

}  // namespace server
