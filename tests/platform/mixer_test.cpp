#include "platform/media/mixer.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

static std::shared_ptr<const Samples> samples(Samples all) { return std::make_shared<const Samples>(std::move(all)); }

TEST(MixerTest, MixesChannelsSeparately) {
    Mixer mixer;
    std::vector<Mixer::Voice> voices{{2, samples({100, 100, 200, 200, 300, 300}), nullptr, false, false, 1, 0.5f},
                                     {1, samples({10, 20}), nullptr, true, false, 1, 1},
                                     {3, samples({30000, 30000}), nullptr, true, true, 1, 1}};
    mixer.setVoices(voices);
    Samples out(4);
    mixer.mix(out);
    EXPECT_THAT(out, ElementsAre(110, 70, 210, 120));

    // Changes the order and volumes and resumes the third voice. Its sum with the others is clipped instead of
    // overflowing.
    voices = {{3, samples({30000, 30000}), nullptr, true, false, 1, 1}, {2, samples({100, 100, 200, 200, 300, 300}), nullptr, false, false, 100, 0}};
    mixer.setVoices(voices);
    mixer.mix(out);
    EXPECT_THAT(out, ElementsAre(32767, 30000, 30000, 30000)) << "the second voice continues where it was, and ends";
}

/// The loop is longer than the mixer's block and not a multiple of it.
TEST(MixerTest, LoopsHaveNoGap) {
    Mixer mixer;
    Samples wave(46), out(500);
    for (size_t i = 0; i < wave.size(); ++i) wave[i] = static_cast<int16_t>(i + 1);
    std::vector<Mixer::Voice> voices{{1, samples(wave), nullptr, true, false, 1, 1}};
    mixer.setVoices(voices);
    mixer.mix(out);
    for (size_t i = 0; i < out.size(); ++i) ASSERT_EQ(out[i], i % 46 + 1);
}
