// What the sound sources say is playing, heard through the machine's sound card.
#include <SDL.h>

#include <cstdlib>
#include <filesystem>
#include <map>

#include "platform/media/loudness.h"
#include "platform/media/media.h"
#include "platform/media/decoder.h"
#include "platform/log.h"
#include "platform/loop.h"

namespace {
class AudioOutput {
   public:
    ~AudioOutput() {
        if (mDevice) SDL_CloseAudioDevice(mDevice);
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }

    bool open() {
        SDL_AudioSpec wanted{};
        wanted.freq = SampleRate;
        wanted.format = AUDIO_S16SYS;
        wanted.channels = 2;
        wanted.samples = 1024;
        wanted.userdata = &mMixer;
        wanted.callback = [](void* mixer, Uint8* bytes, int count) {
            static_cast<Mixer*>(mixer)->mix({reinterpret_cast<int16_t*>(bytes), static_cast<size_t>(count) / sizeof(int16_t)});
        };
        mDevice = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0 ? SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0) : 0;
        if (mDevice) SDL_PauseAudioDevice(mDevice, 0);
        return mDevice;
    }

    /// Follows the sources: starts what is new, ends what is over, sets the volumes.
    void update() {
        mVoices.clear();
        for (const AudioSource* source : AudioSource::all()) {
            if (source->videoSound) {
                const auto id = ~reinterpret_cast<uintptr_t>(source->videoSound.get());  // far above all that are counted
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
    /// Decoded when it is heard for the first time.
    const std::shared_ptr<const Samples>& samplesOf(const std::shared_ptr<AudioClip>& clip, bool isMusic) {
        auto& known = mSamples[clip];
        if (known) return known;
        const auto made = std::make_shared<Samples>();
        known = made;
        tryRun(clip->name, [&] {
            *made = decodeSamples(clip->bytes);
            if (isMusic)
                made->resize(normaliseMusicLoop(*made));
            else
                limitLoudness(*made);
        });
        return known;
    }
    Mixer mMixer;
    SDL_AudioDeviceID mDevice = 0;
    std::vector<Mixer::Voice> mVoices;
    std::map<std::shared_ptr<AudioClip>, std::shared_ptr<const Samples>> mSamples;
};
}  // namespace

void openAudioOutput() {
    if (!std::getenv("SDL_AUDIODRIVER") && !std::getenv("PULSE_SERVER") && !std::filesystem::exists("/dev/snd/controlC0"))
        return logInfo("there is no sound card");  // asking for one would fill the screen with its drivers' errors
    const auto speakers = std::make_shared<AudioOutput>();
    if (!speakers->open()) return logInfo(std::string("no sound: ") + SDL_GetError());
    Loop::get().onPhase(Phase::Render, [speakers] { speakers->update(); });
}
