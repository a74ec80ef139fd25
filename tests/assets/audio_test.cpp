#include "assets/audio_manager.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include <csignal>

#include "assets_test.h"
#include "config/tables.h"
#include "foundation/notify_mgr.h"
#include "platform/media/audio_output.h"

using testing::ElementsAre;

/// Two music tracks of ten seconds and a sound of one second, played on simulated time.
class AudioTest : public AssetsTest {
   protected:
    AudioTest() {
        settings().open(path("settings.json"));
        manifest(R"({"music.ab": [], "sound.ab": []})");
        bundle("music.ab", "sound", {"one", "two"}, clip(10));
        bundle("sound.ab", "sound", {"hit"}, clip(1));
        ModelConfig::GetInstance().load("id\tbundle\tasset\n-\n-\n1\tmusic\tone\n2\tmusic\ttwo\n3\tsound\thit\n4\tsound\tnone\n");
        AudioConfig::GetInstance().load("id\tmodelId\n-\n-\n1\t1\n2\t2\n3\t3\n4\t4\n");
    }
    ~AudioTest() override { settings().open(""); }

    /// Returns the header of a FLAC file of this length.
    static std::string clip(uint64_t seconds) {
        std::string bytes = "fLaC" + std::string(14, '\0');
        const uint64_t bits = uint64_t{1000} << 44 | seconds * 1000;
        for (int shift = 56; shift >= 0; shift -= 8) bytes += static_cast<char>(bits >> shift);
        return bytes;
    }

    /// Creates the AudioManager with the two music sources that the first scene contains.
    AudioManager& make() {
        const auto music = [](const char* name) {
            SceneObject& object = SceneObject::create(name);
            AudioBack& back = object.add<AudioBack>();
            back.mSource = &object.add<AudioSource>();
            back.mLoop = true;
            back.mPlayCurve.keys = {{0, 0}, {1, 1}};
            back.mStopCurve.keys = {{0, 1}, {2, 0}};
            return &back;
        };
        AudioManager& audio = AudioManager::GetInstance();
        audio.mBackSource = music("first");
        audio.mBackSource1 = music("second");
        frames(1);
        return audio;
    }
    /// Returns the clip and the volume of each music source; empty if it does not play.
    std::vector<std::string> playing(AudioManager& audio) {
        std::vector<std::string> sources;
        for (const AudioBack* back : {audio.mBackSource.get(), audio.mBackSource1.get()}) {
            const AudioSource& source = *back->mSource;
            sources.push_back(source.isPlaying() ? fmt::format("{} {:.1f}", source.clip->name, source.volume) : "");
        }
        return sources;
    }
    void seconds(double count) { frames(static_cast<int>(count * 50 + 0.5)); }
};

TEST_F(AudioTest, MusicCrossfades) {
    AudioManager& audio = make();
    audio.PlayBGM(1);
    seconds(0.08);
    EXPECT_THAT(playing(audio), ElementsAre("", ""));
    seconds(3);
    EXPECT_THAT(playing(audio), ElementsAre("one 1.0", ""));
    audio.PlayBGM(2);
    seconds(0.6);
    EXPECT_THAT(playing(audio), ElementsAre("one 0.8", "two 0.5"));
    seconds(1.5);
    EXPECT_THAT(playing(audio), ElementsAre("", "two 1.0"));
    audio.PlayBGM(9);
    EXPECT_THAT(problems.back(), "PlayBgm   audioCfg is NULL audioId=9");
    audio.StopBGM();
    seconds(2.1);
    EXPECT_THAT(playing(audio), ElementsAre("", ""));
}

TEST_F(AudioTest, MusicRestartsAfterAnImmediateStop) {
    AudioBack& music = *make().mBackSource;
    for (int i = 0; i < 2; ++i) {
        music.Play(1);
        EXPECT_TRUE(music.mSource->isPlaying());
        music.StopImmediate();
        EXPECT_FALSE(music.mSource->isPlaying());
    }
}

/// Requests within the short delay before a track starts replace each other.
TEST_F(AudioTest, OnlyTheLastRequestedMusicPlays) {
    AudioManager& audio = make();
    audio.PlayBGM(1);
    audio.PlayBGM(2);
    seconds(0.5);
    EXPECT_THAT(playing(audio), ElementsAre("", testing::StartsWith("two")));
    audio.StopBGM();
    seconds(3);
    audio.PlayBGM(1);
    audio.StopBGM();
    seconds(0.5);
    EXPECT_THAT(playing(audio), ElementsAre("", ""));
    audio.PlayBGM(1);
    audio.ChangeBgmVolume(0.05f);
    seconds(0.5);
    EXPECT_THAT(playing(audio), ElementsAre("", ""));
    EXPECT_EQ(settings().real("BgmVolume", 1), 0);
    audio.PlayBGM(2);
    seconds(0.5);
    audio.ChangeBgmVolume(0.5f);
    seconds(2);
    EXPECT_THAT(playing(audio), testing::Contains("two 0.5"));
}

TEST_F(AudioTest, AtMostThreeEqualSoundsPlay) {
    AudioManager& audio = make();
    Audio3D* const first = audio.Play3D(3, {1, 2, 3}, 0);
    ASSERT_TRUE(first);
    EXPECT_EQ(first->transform().position().x, 1);
    EXPECT_TRUE(audio.Play3D(3, {}, 0) && audio.Play3D(3, {}, 2.5f));
    EXPECT_FALSE(audio.Play3D(3, {}, 0));
    EXPECT_TRUE(audio.Play3D(4, {}, 0)) << "a missing sound counts as playing for a frame";
    seconds(1.1);
    EXPECT_FALSE(first->mSource->isPlaying() || first->object().activeInHierarchy());
    EXPECT_TRUE(audio.Play3D(3, {}, 0) && audio.Play3D(3, {}, 0));
    EXPECT_FALSE(audio.Play3D(3, {}, 0)) << "the sound with 2.5 s is still playing";

    std::vector<bool> changes;
    NotifyMgr::GetInstance().OnMsg(GameEvent::UpdateAudioShot, [&](const Args& args) { changes.push_back(arg<bool>(args, 0)); },
                                   Value("test"));
    audio.ChangeOneShotVolume(0.01f);
    seconds(3);
    EXPECT_FALSE(audio.Play3D(3, {}, 0));
    audio.ChangeOneShotVolume(0.5f);
    EXPECT_THAT(changes, ElementsAre(false, true));
    settings().open(path("settings.json"));
    EXPECT_EQ(settings().real("OneShotVolume", 1), 0.5) << "the volume is kept for the next start";
    audio.Clear();
    frames(1);
    EXPECT_EQ(audio.Play3D(3, {}, 0)->object().name, "0");
}

/// The volume of each ear follows the distance and direction to the listener.
TEST_F(AudioTest, WorldSoundsArePositional) {
    AudioManager& audio = make();
    SceneObject& ears = SceneObject::create();
    const auto at = [&](Vec3 place) {
        const AudioSource::StereoVolume heard = audio.Play3D(3, place, 0)->mSource->stereoVolume();
        audio.Clear();
        return fmt::format("{:.2f} {:.2f}", heard.left, heard.right);
    };
    EXPECT_EQ(at({90, 0, 0}), "0.50 0.50") << "without a listener, as in the lobby";
    ears.add<AudioListener>();
    ears.transform().setPosition({100, 0, 0});
    const std::pair<Vec3, const char*> cases[] = {
        {{100, 0, 0}, "0.50 0.50"}, {{101.5f, 0, 0}, "0.30 0.50"}, {{110, 0, 0}, "0.05 0.27"}, {{90, 0, 0}, "0.27 0.05"},
        {{100, 0, 20}, "0.07 0.07"}, {{100, 0, -2000}, "0.00 0.00"},
    };
    for (const auto& [place, loud] : cases) EXPECT_EQ(at(place), loud) << place.x << ", " << place.z;
    ears.transform().setRotation(Quat::fromEuler({0, 180, 0}));
    EXPECT_EQ(at({110, 0, 0}), "0.27 0.05");
    EXPECT_EQ(audio.mBackSource->mSource->stereoVolume().left, 1) << "music is everywhere";
}

/// Writes the audio output to a small pipe. The audio device waits while the pipe is full, so it plays only while a test
/// listens.
class AudioOutputTest : public AudioTest {
   protected:
    AudioOutputTest() {
        openPipe();
        setenv("SDL_AUDIODRIVER", "disk", 1);
        setenv("SDL_DISKAUDIOFILE", path("heard").c_str(), 1);
        setenv("SDL_DISKAUDIODELAY", "0", 1);
        openAudioOutput();
    }
    ~AudioOutputTest() override {
        std::signal(SIGPIPE, SIG_IGN);
        close(pipe);  // ends the waiting of the audio device with an error, so that it can be closed
        setenv("SDL_AUDIODRIVER", "dummy", 1);
    }
    void openPipe() {
        mkfifo(path("heard").c_str(), 0600);
        pipe = open(path("heard").c_str(), O_RDWR | O_CLOEXEC);
        fcntl(pipe, F_SETPIPE_SZ, BlockSize);
    }
    static std::shared_ptr<AudioClip> sample(const std::string& name) {
        const std::string file = "/usr/share/sonic-pi/samples/" + name + ".flac";
        return std::dynamic_pointer_cast<AudioClip>(makeAsset("sound", readFile(file).value(), name));
    }
    /// Runs a frame and returns the peak of the left and right channel over the next tenth of a second.
    std::pair<int, int> heard() {
        frames(1, 0.001f);
        // The device can have mixed three blocks before the frame: one is in the pipe, one waits for it, one is in work.
        constexpr size_t Skipped = 3 * BlockSize / sizeof(int16_t);
        Samples samples(Skipped + 2 * SampleRate / 10);
        for (size_t done = 0, size = samples.size() * sizeof(int16_t); done < size;)
            done += static_cast<size_t>(read(pipe, reinterpret_cast<char*>(samples.data()) + done, size - done));
        std::pair<int, int> peak;
        for (size_t i = Skipped; i < samples.size(); i += 2)
            peak = {std::max<int>(peak.first, samples[i]), std::max<int>(peak.second, samples[i + 1])};
        return peak;
    }
    int pipe = -1;

   private:
    static constexpr int BlockSize = 4096;  // bytes that the device mixes at once
};

TEST_F(AudioOutputTest, PlaysTheAudioSources) {
    AudioSource& source = SceneObject::create().add<AudioSource>();
    SceneObject::create().add<AudioListener>();
    source.clip = sample("ambi_drone");
    source.loops = source.placed = true;
    EXPECT_EQ(heard(), std::pair(0, 0));
    source.Play();
    const auto near = heard();
    EXPECT_GT(near.first, 500);
    source.transform().setPosition({-10, 0, 0});
    const auto left = heard();
    EXPECT_LT(left.first, near.first);
    EXPECT_GT(left.first, 2 * left.second);
    EXPECT_GT(left.second, 0);
    source.Pause();
    EXPECT_EQ(heard(), std::pair(0, 0));
    source.UnPause();
    EXPECT_GT(heard().first, 0);
    source.Stop();
    EXPECT_EQ(heard(), std::pair(0, 0));
}

/// Loops are scaled to the loudness of music, also if the clip was played once before.
TEST_F(AudioOutputTest, AClipIsPlayedAsMusicWhenItLoops) {
    AudioSource& source = SceneObject::create().add<AudioSource>();
    source.clip = sample("loop_drone_g_97");
    source.PlayOneShot(source.clip);
    EXPECT_GT(heard().first, 9000);
    source.Stop();
    source.loops = true;
    source.Play();
    EXPECT_LT(heard().first, 7000);
}

/// On a slow machine the game's time falls behind the audio device's, so the old sound may still count as playing.
TEST_F(AudioOutputTest, AnOldSoundNeverEndsANewOne) {
    AudioSource& source = SceneObject::create().add<AudioSource>();
    source.PlayOneShot(sample("elec_tick"));
    while (heard().first > 0) {}
    source.PlayOneShot(sample("ambi_glass_hum"));
    EXPECT_GT(heard().first, 0);
    seconds(1);
    EXPECT_GT(heard().first, 0);
}

/// As when the system's sound service restarts.
TEST_F(AudioOutputTest, PlaysAgainAfterTheDeviceWasLost) {
    AudioSource& source = SceneObject::create().add<AudioSource>();
    source.clip = sample("ambi_drone");
    source.loops = true;
    source.Play();
    EXPECT_GT(heard().first, 0);
    std::signal(SIGPIPE, SIG_IGN);
    std::filesystem::remove(path("heard"));
    close(pipe);
    openPipe();
    pollfd output{pipe, POLLIN, 0};
    for (int i = 0; i < 500 && poll(&output, 1, 10) == 0; ++i) frames(1);
    ASSERT_TRUE(output.revents) << "the device was not opened again";
    EXPECT_GT(heard().first, 0);
}
