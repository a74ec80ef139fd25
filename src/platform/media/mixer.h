#pragma once
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

/// Samples of two channels, in turns, 44,100 of each a second.
using Samples = std::vector<int16_t>;
constexpr int SampleRate = 44100;

/// Sound that is made while it is heard.
class SoundStream {
   public:
    virtual ~SoundStream() = default;
    /// Fills what it has something for; the rest is silent already. On the sound card's thread.
    virtual void read(std::span<int16_t> out) = 0;
};

/// Adds up what sounds. One thread says what that is, the sound card's thread takes the sum.
class Mixer {
   public:
    struct Voice {
        uint64_t id = 0;
        std::shared_ptr<const Samples> samples;
        std::shared_ptr<SoundStream> stream;  ///< in place of samples
        bool loops = false, paused = false;
        float left = 1, right = 1;
        size_t position = 0;  ///< the mixer's own
    };
    /// These are heard from now on, and no others. Known ones go on where they are. Takes the list and leaves one to be used again.
    void setVoices(std::vector<Voice>& voices);
    void mix(std::span<int16_t> out);

   private:
    void add(Voice& voice, size_t count);
    std::mutex mLock;
    std::vector<Voice> mVoices;  // by their numbers
    std::vector<float> mSum;
    Samples mStreamBuffer;
};
