// Measures the work of the audio thread for one second of sound: 200 positional sounds, and 32 plain sounds mixed by
// SDL as the baseline.
#include <SDL.h>

#include "benchmark.h"
#include "platform/media/mixer.h"

namespace {
// A block holds 1,024 stereo frames. The division rounds down: at 48,000 Hz, 46 blocks cover
// slightly less than a second.
constexpr size_t Block = 2 * 1024, Blocks = SampleRate / 1024;

// One second of stereo sound, a sawtooth that climbs in steps of 31 and starts over below 4,000:
// sample 129 is 3,999, sample 130 is 30.
Samples wave() {
    Samples samples(2 * SampleRate);
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<int16_t>(i * 31 % 4000);
    return samples;
}

double mixPositionalSounds() {
    const auto samples = std::make_shared<const Samples>(wave());
    std::vector<Mixer::Voice> voices;
    // The voices share one buffer but have their own ids, starting at 1.
    for (uint64_t i = 1; i <= 200; ++i) voices.push_back({i, samples, nullptr, true, false, 0.3f, 0.5f});
    Mixer mixer;
    mixer.setVoices(voices);
    Samples out(Block);
    return secondsPerCall([&] {
        for (size_t i = 0; i < Blocks; ++i) mixer.mix(out);
    });
}
double mixBySdl() {
    const Samples samples = wave();
    Samples out(Block);
    return secondsPerCall([&] {
        // Each of the 32 sounds is one pass over all blocks. `out` is never cleared, and SDL clips
        // the growing sum.
        for (size_t i = 0; i < Blocks * 32; ++i)
            SDL_MixAudioFormat(reinterpret_cast<Uint8*>(out.data()), reinterpret_cast<const Uint8*>(samples.data()), AUDIO_S16SYS,
                               Block * sizeof(int16_t), SDL_MIX_MAXVOLUME / 2);
    });
}

const BenchmarkGroup rows({
    {"audio, mixing 200 positional sounds for 1 s", mixPositionalSounds, "32 plain sounds by SDL", mixBySdl, times(1)},
});
}  // namespace
