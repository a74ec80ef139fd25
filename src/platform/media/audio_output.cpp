#include "platform/media/audio_output.h"

#include <SDL.h>

#include <cstdlib>
#include <filesystem>
#include <map>

#include "platform/media/audio_source.h"
#include "platform/media/loudness.h"
#include "platform/media/decoder.h"
#include "platform/log.h"
#include "platform/loop.h"

namespace {
/// Passes the voices of all audio sources to a mixer, from which the sound card's thread reads.
class AudioOutput {
   public:
    ~AudioOutput() {
        SDL_CloseAudioDevice(mDevice);
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }

    bool open() {  ///< false if there is no sound card
        SDL_CloseAudioDevice(mDevice);  // the stopped one; does nothing at the first call
        SDL_AudioSpec wanted{};
        wanted.freq = SampleRate;
        wanted.format = AUDIO_S16SYS;
        wanted.channels = 2;
        wanted.samples = 1024;
        wanted.userdata = &mMixer;
        wanted.callback = [](void* mixer, Uint8* bytes, int count) {
            static_cast<Mixer*>(mixer)->mix({reinterpret_cast<int16_t*>(bytes), static_cast<size_t>(count) / sizeof(int16_t)});
        };
        mDevice = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
        if (mDevice) SDL_PauseAudioDevice(mDevice, 0);
        return mDevice;
    }

    /// Copies the voices and volumes of all sources to the mixer. Called once per frame.
    void update() {
        // The device stops for good when the system's sound service restarts. Opening one takes milliseconds, even if it fails.
        if (Loop::get().time().frame % 60 == 0 && SDL_GetAudioDeviceStatus(mDevice) == SDL_AUDIO_STOPPED) open();
        mVoices.clear();
        for (const AudioSource* source : AudioSource::all()) {
            if (source->videoSound) {
                const auto id = ~reinterpret_cast<uintptr_t>(source->videoSound.get());  // inverted: never equals a voice's id
                mVoices.push_back({id, nullptr, source->videoSound, false, false, source->videoVolume, source->videoVolume});
            }
            if (source->voices().empty()) continue;
            const auto [left, right] = source->videoSound ? AudioSource::StereoVolume{0, 0} : source->stereoVolume();
            for (const AudioSource::Voice& voice : source->voices()) {
                if (!source->isAudible(voice)) continue;
                const bool loops = source->loops && !voice.isOneShot;
                mVoices.push_back({voice.id, samplesOf(voice.clip, loops), nullptr, loops, source->paused(), left, right});
            }
        }
        mMixer.setVoices(mVoices);
    }

   private:
    /// Decodes a clip at its first use, as a music loop or as a sound, and caches the samples. A clip that cannot be decoded is
    /// logged and stays silent.
    std::shared_ptr<const Samples> samplesOf(const std::shared_ptr<AudioClip>& clip, bool loops) {
        if (const auto cached = mCache.find({clip, loops}); cached != mCache.end()) return cached->second;
        limitCache();
        const auto samples = std::make_shared<Samples>();
        mCache[{clip, loops}] = samples;
        tryRun(clip->name, [&] {
            *samples = decodeSamples(clip->bytes);
            if (loops)
                samples->resize(normaliseMusicLoop(*samples));
            else
                limitLoudness(*samples);
        });
        return samples;
    }
    /// Removes the clips that are not playing when the cache has become large.
    void limitCache() {
        constexpr size_t MaxSamples = 360 * SampleRate * 2;  // six minutes, 64 MB
        size_t count = 0;
        for (const auto& [key, samples] : mCache) count += samples->size();
        if (count > MaxSamples) std::erase_if(mCache, [](const auto& entry) { return entry.second.use_count() == 1; });
    }
    Mixer mMixer;
    SDL_AudioDeviceID mDevice = 0;
    std::vector<Mixer::Voice> mVoices;
    std::map<std::pair<std::shared_ptr<AudioClip>, bool>, std::shared_ptr<const Samples>> mCache;  // by clip and whether it loops
};

bool hasSoundCard() {
    std::error_code missing;
    for (const auto& file : std::filesystem::directory_iterator("/dev/snd", missing))
        if (file.path().filename().string().starts_with("controlC")) return true;
    const char* const services = std::getenv("XDG_RUNTIME_DIR");  // of this user, such as one that plays on another machine
    return std::getenv("SDL_AUDIODRIVER") || std::getenv("PULSE_SERVER") ||
           (services && std::filesystem::exists(std::string(services) + "/pulse/native", missing));
}
}  // namespace

void openAudioOutput() {
    if (!hasSoundCard()) return logInfo("there is no sound card");  // opening one would print errors of the audio drivers
    const auto output = std::make_shared<AudioOutput>();
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0 || !output->open())
        return logInfo(std::string("cannot open the sound card: ") + SDL_GetError());
    Loop::get().onPhase(Phase::Render, [output] { output->update(); });
}
