#pragma once
#include <string>

/// Moves the accounts of the local game server to the user's data folder and leaves a symbolic link, so that they survive
/// the removal of the build folder. If that fails, the folder stays as it is and the log says why.
void moveAccountsToUserData(const std::string& folder);
