#pragma once
#include <span>

#include "server/rules.h"

namespace server {

/// All features, in the order in which an account is settled.
std::span<const Feature* const> features();

/// Seconds that a player may still play today: 0 when his time is up, -1 without a limit.
int32_t playTime(const Account& account, int64_t now);

extern const Feature profile;

}  // namespace server
