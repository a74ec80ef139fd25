#pragma once
#include <functional>

#include "net/message_id.h"
#include "server/account.pb.h"

namespace server {

using Push = std::function<void(messageID id, const google::protobuf::Message& message)>;

/// Sends the pushes that update a client from the account state `before` to `after`. Lists that clients merge by record contain
/// only the changed records.
void pushAccountChanges(const Account& before, const Account& after, const Push& push);

}  // namespace server
