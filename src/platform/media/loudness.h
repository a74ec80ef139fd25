#pragma once
#include <cstddef>
#include <cstdint>
#include <span>

// Adjusts the volume of sound files, which come from many authors with different levels. Samples are interleaved stereo.

/// Scales a music loop to the common loudness, and crossfades its end into its beginning for a seamless repetition.
/// Returns the number of samples to keep.
size_t normaliseMusicLoop(std::span<int16_t> samples);

/// Scales a sound down if it is too loud. Quiet sounds stay as they are.
void limitLoudness(std::span<int16_t> samples);
