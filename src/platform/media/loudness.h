#pragma once
#include <cstddef>
#include <cstdint>
#include <span>

// Sounds come from many hands, each as loud as its maker liked it. Samples are those of two channels, in turns.

/// Brings a piece that plays on and on to the loudness of all others, and lets its end run into its beginning. Gives the number
/// of samples that are left.
size_t normaliseMusicLoop(std::span<int16_t> samples);

/// Softens a sound that would drown all others. Soft ones stay soft.
void limitLoudness(std::span<int16_t> samples);
