#include "platform/frame_pacer.h"

#include <gtest/gtest.h>

#include <set>
#include <utility>
#include <vector>

TEST(FramePacer, PlaysAlikeOnEveryDisplay) {
    const std::vector<std::pair<float, std::set<int>>> displays{
        {20, {3}}, {30, {2}}, {50, {1, 2}}, {59.9f, {1}}, {60, {1}}};  // images per second, frames per image
    for (const auto& [imagesPerSecond, framesPerImage] : displays) {
        FramePacer pacer;
        std::set<int> counts;
        int frames = 0;
        for (float image = 0; image < 60 * imagesPerSecond; ++image) {
            const int count = pacer.framesAfter(1 / imagesPerSecond);
            counts.insert(count);
            frames += count;
        }
        EXPECT_EQ(counts, framesPerImage) << imagesPerSecond;
        EXPECT_NEAR(frames, 3600, 10) << imagesPerSecond;
    }
}
