#include "platform/frame_pacer.h"

#include <gtest/gtest.h>

#include <set>
#include <utility>
#include <vector>

TEST(FramePacer, PlaysAlikeOnEveryDisplay) {
    const std::vector<std::pair<float, std::set<int>>> displays{
        {20, {3}}, {50, {1, 2}}, {59.9f, {1}}, {60, {1}}};  // pictures per second, frames per picture
    for (const auto& [picturesPerSecond, framesPerPicture] : displays) {
        FramePacer pacer;
        std::set<int> counts;
        int frames = 0;
        for (float picture = 0; picture < 60 * picturesPerSecond; ++picture) {
            const int count = pacer.framesAfter(1 / picturesPerSecond);
            counts.insert(count);
            frames += count;
        }
        EXPECT_EQ(counts, framesPerPicture) << picturesPerSecond;
        EXPECT_NEAR(frames, 3600, 10) << picturesPerSecond;
    }
}
