#pragma once
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

/// Interleaved stereo samples: left, right, left, … at 44,100 per second and channel.
using Samples = std::vector<int16_t>;
constexpr int SampleRate = 44100;

/// A source of samples that are produced while they are played.
class SoundStream {
   public:
    virtual ~SoundStream() = default;
    /// Writes the next samples to `out`, which is filled with silence. Called on the sound card's thread.
    virtual void read(std::span<int16_t> out) = 0;
};

/// Mixes all voices into one signal. The main thread sets the voices, the sound card's thread reads the result.
class Mixer {
   public:
    struct Voice {
        uint64_t id = 0;
        std::shared_ptr<const Samples> samples;
        std::shared_ptr<SoundStream> stream;  ///< used instead of `samples` if set
        bool loops = false, paused = false;
        float left = 1, right = 1;  ///< volume of each side
        size_t position = 0;        ///< index of the next sample; maintained by the mixer
    };
    /// Replaces all voices. A voice with the id of an earlier one continues at its position. Swaps the lists, so that
    /// the caller can reuse the memory of the old one.
    void setVoices(std::vector<Voice>& voices);
    /// Fills `out` with the next samples. Called on the sound card's thread.
    void mix(std::span<int16_t> out);

   private:
    void add(Voice& voice, size_t count);
    std::mutex mLock;
    std::vector<Voice> mVoices;  // sorted by id
    std::vector<float> mSum;
    Samples mStreamBuffer;
};
