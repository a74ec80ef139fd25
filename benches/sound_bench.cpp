// What the sound card's thread does for a second of sound: 200 sounds of the world, beside 32 by the usual library.
#include <SDL.h>

#include "benchmark.h"
#include "platform/media/mixer.h"

namespace {
constexpr size_t Block = 2 * 1024, Blocks = SampleRate / 1024;

Samples wave() {
    Samples made(2 * SampleRate);
    for (size_t i = 0; i < made.size(); ++i) made[i] = static_cast<int16_t>(i * 31 % 4000);
    return made;
}

double sounds() {
    const auto samples = std::make_shared<const Samples>(wave());
    std::vector<Mixer::Voice> voices;
    for (uint64_t i = 1; i <= 200; ++i) voices.push_back({i, samples, nullptr, true, false, 0.3f, 0.5f});
    Mixer mixer;
    mixer.setVoices(voices);
    Samples out(Block);
    return secondsPerCall([&] {
        for (size_t i = 0; i < Blocks; ++i) mixer.mix(out);
    });
}
double byTheLibrary() {
    const Samples samples = wave();
    Samples out(Block);
    return secondsPerCall([&] {
        for (size_t i = 0; i < Blocks * 32; ++i)
            SDL_MixAudioFormat(reinterpret_cast<Uint8*>(out.data()), reinterpret_cast<const Uint8*>(samples.data()), AUDIO_S16SYS,
                               Block * sizeof(int16_t), SDL_MIX_MAXVOLUME / 2);
    });
}

const BenchmarkGroup rows({{"sound, 200 with a place for a second", sounds, "32 without, by a library", byTheLibrary, times(1)}});
}  // namespace
