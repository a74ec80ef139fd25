#include "platform/media/loudness.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

/// Returns 1.25 s of a tone that ends in the middle of a wave, as a stereo signal.
static std::vector<int16_t> tone(double loud) {
    std::vector<int16_t> samples(2 * 55125);
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = static_cast<int16_t>(loud * std::sin(static_cast<double>(i / 2) * 0.0301));
    return samples;
}

static double peak(std::span<const int16_t> samples) {
    double highest = 0;
    for (const double sample : samples) highest = std::max(highest, std::abs(sample));
    return highest;
}

TEST(LoudnessTest, MusicIsNormalisedAndLoopsSeamlessly) {
    for (const double loud : {900.0, 30000.0}) {
        auto music = tone(loud);
        const size_t left = normaliseMusicLoop(music);
        EXPECT_NEAR(peak(std::span(music).first(left)), 3939, 60);
        EXPECT_LT(std::abs(music[0] - music[left - 2]), 150);
    }
}

TEST(LoudnessTest, OnlyLoudSoundsAreAttenuated) {
    for (const auto& [loud, expected] : {std::pair{900.0, 900.0}, {30000.0, 11585.0}}) {
        auto sound = tone(loud);
        limitLoudness(sound);
        EXPECT_NEAR(peak(sound), expected, 200);
    }
}
