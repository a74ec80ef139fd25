// What the sound sources say is playing, heard through the machine's sound card.
#include <SDL2/SDL.h>
#include <SDL2/SDL_mixer.h>

#include <cstdlib>
#include <filesystem>
#include <map>

#include "platform/files/loudness.h"
#include "platform/files/media.h"
#include "platform/log.h"
#include "platform/loop.h"

namespace {
class Speakers {
   public:
    ~Speakers() {
        mChunks.clear();
        Mix_CloseAudio();
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }

    /// Follows the sources: starts what is new, ends what is over, sets the volumes.
    void follow() {
        for (auto& [voice, heard] : mHeard) heard.isOver = true;
        for (const AudioSource* source : AudioSource::all())
            for (const AudioSource::Voice& voice : source->voices()) {
                if (!source->sounds(voice)) continue;
                const auto [known, isNew] = mHeard.try_emplace(voice.id);
                if (isNew) start(known->second, voice, source->loops && !voice.once);
                known->second.isOver = false;
                const int channel = known->second.channel;
                if (channel < 0) continue;
                Mix_Volume(channel, static_cast<int>(std::clamp(source->volume, 0.0f, 1.0f) * MIX_MAX_VOLUME));
                source->paused() ? Mix_Pause(channel) : Mix_Resume(channel);
            }
        std::erase_if(mHeard, [](const auto& entry) {
            const Heard& heard = entry.second;
            if (heard.isOver && heard.channel >= 0) Mix_HaltChannel(heard.channel);
            return heard.isOver;
        });
    }

   private:
    struct FreeChunk {
        void operator()(Mix_Chunk* chunk) const { Mix_FreeChunk(chunk); }
    };
    struct Heard {
        int channel = -1;  // none once the sound card is through with it
        bool isOver = false;
    };
    static void settle(Mix_Chunk& chunk, bool isMusic) {
        const std::span samples(reinterpret_cast<int16_t*>(chunk.abuf), chunk.alen / sizeof(int16_t));
        if (isMusic)
            chunk.alen = static_cast<Uint32>(settleMusic(samples) * sizeof(int16_t));
        else
            softenSound(samples);
    }
    void start(Heard& heard, const AudioSource::Voice& voice, bool loops) {
        auto& chunk = mChunks[voice.clip];
        if (!chunk) {
            const std::string& bytes = voice.clip->bytes;
            chunk.reset(Mix_LoadWAV_RW(SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size())), 1));
            if (!chunk) return logRepeating(voice.clip->name + " cannot be played: " + Mix_GetError());
            settle(*chunk, loops);
        }
        const int channel = Mix_PlayChannel(-1, chunk.get(), loops ? -1 : 0);
        // The game's time may be behind the card's: who had this channel must not end what plays there now.
        for (auto& [other, earlier] : mHeard)
            if (earlier.channel == channel) earlier.channel = -1;
        heard.channel = channel;
    }
    std::map<std::shared_ptr<AudioClip>, std::unique_ptr<Mix_Chunk, FreeChunk>> mChunks;
    std::map<uint64_t, Heard> mHeard;  // by the voice's number
};
}  // namespace

void openSpeakers() {
    if (!std::getenv("SDL_AUDIODRIVER") && !std::getenv("PULSE_SERVER") && !std::filesystem::exists("/dev/snd/controlC0"))
        return logInfo("there is no sound card");  // asking for one would fill the screen with its drivers' errors
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0 || Mix_OpenAudio(44100, AUDIO_S16SYS, 2, 1024) != 0) {
        logInfo(std::string("no sound: ") + SDL_GetError());
        return;
    }
    Mix_AllocateChannels(32);
    Loop::get().onPhase(Phase::Paint, [speakers = std::make_shared<Speakers>()] { speakers->follow(); });
}
