#pragma once
#include <functional>

#include "net/message_id.h"
#include "server/account.pb.h"

namespace server {

using Push = std::function<void(messageID id, const google::protobuf::Message& message)>;

/// Gives the pushes that bring a client which knows `told` up to `now`. Lists that a client takes record by record
/// carry only the records that differ. After a lost line the client may know more than `told` already.
void pushAccountChanges(const Account& before, const Account& after, bool clientMayBeAhead, const Push& push);

}  // namespace server
