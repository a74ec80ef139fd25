// What the sound sources say is playing, heard through the machine's sound card.
#include <SDL2/SDL.h>
#include <SDL2/SDL_mixer.h>

#include <cstdlib>
#include <filesystem>
#include <map>

#include "platform/log.h"
#include "platform/loop.h"
#include "platform/media.h"

namespace {
// Plays on the sound card what the audio sources report as sounding. `follow` runs in each Paint
// phase and compares the current voices with the channels of its previous run: new voices get a
// channel, known ones keep theirs, and the channels of the rest are halted. A loaded clip stays in
// `mChunks` for later voices.
class Speakers {
   public:
    ~Speakers() {
        // The chunks must go while the mixer is still open; the map's own destructor would run
        // only after this body.
        mChunks.clear();
        Mix_CloseAudio();
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }

    /// Follows the sources: starts what is new, ends what is over, sets the volumes.
    void follow() {
        // Voices found again are taken out of `before`, so what is left at the end is over or
        // silent.
        std::map<uint64_t, int> before = std::exchange(mChannels, {});
        for (const AudioSource* source : AudioSource::all())
            for (const AudioSource::Voice& voice : source->voices()) {
                if (!source->sounds(voice)) continue;
                const auto known = before.find(voice.id);
                const int channel = known == before.end() ? start(voice, source->loops && !voice.once) : known->second;
                if (known != before.end()) before.erase(known);
                // Without a channel the voice is not recorded, so the next run tries to start it
                // again.
                if (channel < 0) continue;
                mChannels[voice.id] = channel;
                // A volume of 0.5 becomes 64 of 128. The clamp matters below 0, too, where
                // `Mix_Volume` would only query the volume.
                Mix_Volume(channel, static_cast<int>(std::clamp(source->volume, 0.0f, 1.0f) * MIX_MAX_VOLUME));
                source->paused() ? Mix_Pause(channel) : Mix_Resume(channel);
            }
        for (const auto& [voice, channel] : before) Mix_HaltChannel(channel);
    }

   private:
    struct FreeChunk {
        void operator()(Mix_Chunk* chunk) const { Mix_FreeChunk(chunk); }
    };
    int start(const AudioSource::Voice& voice, bool loops) {
        auto& chunk = mChunks[voice.clip];
        if (!chunk) {
            const std::string& bytes = voice.clip->bytes;
            // The mixer reads straight from the clip's bytes; the final 1 makes it close the
            // stream, even on failure.
            chunk.reset(Mix_LoadWAV_RW(SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size())), 1));
            if (!chunk) logRepeating(voice.clip->name + " cannot be played: " + Mix_GetError());
        }
        // The first -1 asks for any free channel. As the loop count, -1 repeats without end and 0
        // plays once.
        return chunk ? Mix_PlayChannel(-1, chunk.get(), loops ? -1 : 0) : -1;
    }
    std::map<std::shared_ptr<AudioClip>, std::unique_ptr<Mix_Chunk, FreeChunk>> mChunks;
    std::map<uint64_t, int> mChannels;  // of the voices
};
}  // namespace

void openSpeakers() {
    if (!std::getenv("SDL_AUDIODRIVER") && !std::getenv("PULSE_SERVER") && !std::filesystem::exists("/dev/snd/controlC0"))
        return logInfo("there is no sound card");  // asking for one would fill the screen with its drivers' errors
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0 || Mix_OpenAudio(44100, MIX_DEFAULT_FORMAT, 2, 1024) != 0) {
        logInfo(std::string("no sound: ") + SDL_GetError());
        return;
    }
    Mix_AllocateChannels(32);
    // The callback owns the speakers, whose destructor closes the audio. They are therefore
    // created only once it is open.
    Loop::get().onPhase(Phase::Paint, [speakers = std::make_shared<Speakers>()] { speakers->follow(); });
}
