#pragma once

/// Plays all audio sources through the sound card, until the frame loop is destroyed. Without a sound card the game
/// stays silent, which is logged.
void openAudioOutput();
