#pragma once
#include <string>

/// People remove a build that is odd, and the players' progress must outlive that: the folder becomes a link to one among
/// the user's own data, the same for each build in this place. What it holds already is taken along. Where that cannot be,
/// all stays as it is, with a log line.
void moveAccountsToUserData(const std::string& folder);
