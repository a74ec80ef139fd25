#include "platform/files/loudness.h"

#include <algorithm>
#include <cmath>

// Parts of the loudest that a sample can hold.
static constexpr double Music = 0.085, LoudestSound = 0.25;
static constexpr size_t Moment = 2 * 44100 / 20;  // what an ear takes for one: a twentieth of a second
static constexpr size_t Seam = 2 * 44100 / 100;

static double loudness(std::span<const int16_t> samples) {
    double sum = 0;
    for (const double sample : samples) sum += sample * sample;
    return samples.empty() ? 0 : std::sqrt(sum / static_cast<double>(samples.size())) / INT16_MAX;
}

static void scale(std::span<int16_t> samples, double factor) {
    for (int16_t& sample : samples) sample = static_cast<int16_t>(std::clamp<double>(sample * factor, INT16_MIN, INT16_MAX));
}

size_t settleMusic(std::span<int16_t> samples) {
    if (samples.size() < 4 * Seam) return samples.size();
    const size_t left = samples.size() - Seam;
    for (size_t i = 0; i < Seam; ++i) {
        const double part = static_cast<double>(i / 2 * 2) / Seam;
        samples[i] = static_cast<int16_t>(samples[i] * part + samples[left + i] * (1 - part));
    }
    const double now = loudness(samples.first(left));
    double peak = 1;
    for (const double sample : samples.first(left)) peak = std::max(peak, std::abs(sample));
    if (now > 0) scale(samples.first(left), std::min(Music / now, INT16_MAX / peak));
    return left;
}

void softenSound(std::span<int16_t> samples) {
    double loudest = 0;
    for (size_t i = 0; i < samples.size(); i += Moment)
        loudest = std::max(loudest, loudness(samples.subspan(i, std::min(Moment, samples.size() - i))));
    if (loudest > LoudestSound) scale(samples, LoudestSound / loudest);
}
