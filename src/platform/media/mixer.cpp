#include "platform/media/mixer.h"

#include <algorithm>
#include <cmath>

void Mixer::setVoices(std::vector<Voice>& voices) {
    std::ranges::sort(voices, {}, &Voice::id);
    const std::lock_guard lock(mLock);
    auto old = mVoices.begin();
    for (Voice& voice : voices) {
        while (old != mVoices.end() && old->id < voice.id) ++old;
        if (old != mVoices.end() && old->id == voice.id) voice.position = old->position;
    }
    mVoices.swap(voices);
}

/// Adds interleaved samples to `sum`, each side with its volume.
/// Blocks of a fixed size let the compiler use vector instructions.
static void addScaled(float* sum, const int16_t* samples, size_t count, float left, float right) {
    constexpr size_t BlockSize = 16;
    float volumes[BlockSize];
    for (size_t i = 0; i < BlockSize; ++i) volumes[i] = i % 2 ? right : left;
    size_t at = 0;
    for (; at + BlockSize <= count; at += BlockSize)
        for (size_t i = 0; i < BlockSize; ++i) sum[at + i] += static_cast<float>(samples[at + i]) * volumes[i];
    for (; at < count; ++at) sum[at] += static_cast<float>(samples[at]) * volumes[at % 2];
}

void Mixer::add(Voice& voice, size_t count) {
    const bool isHeard = voice.left > 0 || voice.right > 0;
    if (voice.stream) {
        mStreamBuffer.assign(count, 0);
        voice.stream->read(mStreamBuffer);
        if (isHeard) addScaled(mSum.data(), mStreamBuffer.data(), count, voice.left, voice.right);
        return;
    }
    const Samples& samples = *voice.samples;
    for (size_t done = 0; done < count && !samples.empty();) {
        if (voice.position >= samples.size()) {
            if (!voice.loops) return;
            voice.position = 0;
        }
        const size_t part = std::min(count - done, samples.size() - voice.position);
        if (isHeard) addScaled(&mSum[done], &samples[voice.position], part, voice.left, voice.right);
        done += part;
        voice.position += part;
    }
}

/// Compresses values above three quarters of the largest sample, so that a loud sum is not cut off, which crackles.
static float limited(float sample) {
    constexpr float Threshold = 0.75f * INT16_MAX, Rest = INT16_MAX - Threshold;
    const float excess = (std::abs(sample) - Threshold) / Rest;
    return excess <= 0 ? sample : std::copysign(Threshold + Rest * (1 - 1 / (1 + excess)), sample);
}

void Mixer::mix(std::span<int16_t> out) {
    const std::lock_guard lock(mLock);
    mSum.assign(out.size(), 0);
    for (Voice& voice : mVoices)
        if (!voice.paused) add(voice, out.size());
    for (size_t i = 0; i < out.size(); ++i) out[i] = static_cast<int16_t>(std::lrint(limited(mSum[i])));
}
