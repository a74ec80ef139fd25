/*
 * Measures the root mean square of a sound and multiplies its samples in place by a single factor,
 * so its inner dynamics stay. Music is measured as a whole, other sounds by their loudest
 * twentieth of a second.
 */
#include "platform/media/loudness.h"

#include <algorithm>
#include <cmath>

#include "platform/media/mixer.h"

// Root mean square, relative to the largest sample value.
static constexpr double MusicLoudness = 0.085, MaxSoundLoudness = 0.25;
static constexpr size_t LoudnessWindow = 2 * SampleRate / 20;  // samples in a twentieth of a second
static constexpr size_t CrossfadeLength = 2 * SampleRate / 100;  // samples in a hundredth of a second

static double loudness(std::span<const int16_t> samples) {
    double sum = 0;
    for (const double sample : samples) sum += sample * sample;
    return samples.empty() ? 0 : std::sqrt(sum / static_cast<double>(samples.size())) / INT16_MAX;
}

static void scale(std::span<int16_t> samples, double factor) {
    for (int16_t& sample : samples) sample = static_cast<int16_t>(std::clamp<double>(sample * factor, INT16_MIN, INT16_MAX));
}

size_t normaliseMusicLoop(std::span<int16_t> samples) {
    // Shorter loops stay unchanged and are kept whole.
    if (samples.size() < 4 * CrossfadeLength) return samples.size();
    const size_t length = samples.size() - CrossfadeLength;
    for (size_t i = 0; i < CrossfadeLength; ++i) {
        // Both channels of a pair get the same weight. It starts at 0, so the loop begins with
        // exactly the samples that follow its new end.
        const double t = static_cast<double>(i / 2 * 2) / CrossfadeLength;
        samples[i] = static_cast<int16_t>(samples[i] * t + samples[length + i] * (1 - t));
    }
    const double current = loudness(samples.first(length));
    double peak = 1;
    for (const double sample : samples.first(length)) peak = std::max(peak, std::abs(sample));
    // The peak limits the factor: a loudness of 0.02 asks for 4.25, but a peak of 16384 allows
    // only about 2. Silence is left alone.
    if (current > 0) scale(samples.first(length), std::min(MusicLoudness / current, INT16_MAX / peak));
    return length;
}

void limitLoudness(std::span<int16_t> samples) {
    double loudest = 0;
    for (size_t i = 0; i < samples.size(); i += LoudnessWindow)
        loudest = std::max(loudest, loudness(samples.subspan(i, std::min(LoudnessWindow, samples.size() - i))));
    if (loudest > MaxSoundLoudness) scale(samples, MaxSoundLoudness / loudest);
}
