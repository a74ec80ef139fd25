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

    // Changes the order and volumes and resumes the third voice.
    voices = {{3, samples({20000, 20000}), nullptr, true, false, 1, 1},
              {2, samples({100, 100, 200, 200, 300, 300}), nullptr, false, false, 2, 0}};
    mixer.setVoices(voices);
    mixer.mix(out);
    EXPECT_THAT(out, ElementsAre(20600, 20000, 20000, 20000)) << "the second voice continues where it was, and ends";
}

/// A sum that is too loud keeps its shape: samples of different loudness remain different.
TEST(MixerTest, LoudSumsAreCompressed) {
    Mixer mixer;
    std::vector<Mixer::Voice> voices{{1, samples({24000, 28000, 32000, -32000}), nullptr, false, false, 1, 1},
                                     {2, samples({0, 0, 32000, -16000}), nullptr, false, false, 1, 1}};
    mixer.setVoices(voices);
    Samples out(4);
    mixer.mix(out);
    EXPECT_EQ(out[0], 24000);
    EXPECT_LT(out[0], out[1]);
    EXPECT_LT(out[1], -out[3]);
    EXPECT_LT(-out[3], out[2]);
    EXPECT_LT(out[2], INT16_MAX);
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
