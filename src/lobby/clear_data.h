#pragma once

/// Drops what a logout ends; whoever asks next finds these managers empty.
void clearSessionData();
/// Drops what outlives a logout, such as shops and raffles: it is of no use to another player.
void clearAccountData();
