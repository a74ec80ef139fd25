#pragma once
#include <string_view>

// The result of a battle that the server has not confirmed yet. A file in the data folder keeps it for its player until the next
// sign-in, so that the rewards also arrive if the game was closed or the player signed out while the server could not be reached.

void storeBattleReport(std::string_view report);  ///< a serialised `cDungeonEnd` of the current player
void removeStoredBattleReport();
void sendStoredBattleReport();  ///< sends it a last time; does nothing if the current player has none
