// Tests of video files: picture, sound, and errors of invalid files.
#include <cmath>
#include <fstream>
#include <thread>

#include "video_renderer/video_writer.h"
#include "game_test.h"
#include "platform/media/video_player.h"
#include "platform/media/video_playback.h"
#include "platform/files/storage.h"

using testing::ElementsAre;
using testing::HasSubstr;

// Tests share one path: makeVideo() encodes a clip and returns its bytes, play() puts them on a
// new object with its own AudioSource, and seconds() advances the game. colorOf(), loudestSample()
// and threads() then show the picture, the sound and whether the decoder thread still exists.
class VideoTest : public GameTest {
   protected:
    /// Creates a video of two seconds, first red and then blue, with a tone.
    std::string makeVideo(const std::string& name) {
        constexpr int Width = 64, Height = 48, FrameCount = 50;
        // Two interleaved channels for two seconds. i / 2 is therefore the time step, and both
        // channels get the same value.
        Samples tone(2 * 2 * SampleRate);
        for (size_t i = 0; i < tone.size(); ++i)
            tone[i] = static_cast<int16_t>(8000 * std::sin(static_cast<double>(i / 2) * 0.05));
        VideoWriter writer(path(name), Width, Height, 25, tone);
        std::vector<uint8_t> pixels(static_cast<size_t>(Width * Height * 4));
        for (int i = 0; i < FrameCount; ++i) {
            // Frames 0 to 24 fill byte 0 of each pixel (red) and frames 25 to 49 fill byte 2
            // (blue). At 25 frames per second the colour changes after exactly one second.
            for (size_t at = 0; at < pixels.size(); ++at) pixels[at] = at % 4 == (i < 25 ? 0 : 2) ? 255 : 0;
            writer.addFrame(pixels);
        }
        writer.finish();
        return *readFile(path(name));
    }
    VideoPlayer& play(const std::string& bytes) {
        SceneObject& object = SceneObject::create();
        VideoPlayer& player = object.add<VideoPlayer>();
        player.clip = std::dynamic_pointer_cast<VideoClip>(makeAsset("video", bytes, "a"));
        player.audio = &object.add<AudioSource>();
        // Set before Play(), so that even an end raised during that call is counted.
        player.onEnd = [this] { ++endCount; };
        player.Play();
        return player;
    }
    /// Plays this much of the video. Waits for the decoder thread in each frame, which could otherwise fall behind on a
    /// busy machine.
    void seconds(double count) {
        // One second is 50 game frames, so seconds(0.5) runs 25. Adding 0.5 rounds to the nearest
        // count, so a product just below a whole number loses no frame.
        for (int i = 0; i < static_cast<int>(count * 50 + 0.5); ++i) {
            frames(1);
            while (otherThreadsRun()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
    // Reads the state of each thread from /proc, where R means running or ready to run. The main
    // thread has the id of the process and is skipped, because it is the one that asks. A thread
    // that ends before its file is opened leaves the texts empty and counts as idle.
    static bool otherThreadsRun() {
        for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
            std::ifstream file(thread.path() / "stat");
            std::string id, name, state;
            file >> id >> name >> state;
            if (id != std::to_string(getpid()) && state == "R") return true;
        }
        return false;
    }
    // Judges by the first pixel only. The limit of 200 instead of 255 leaves room for the losses
    // of video compression.
    static const char* colorOf(const VideoPlayer& player) {
        const auto screen = player.texture();
        if (!screen || screen->pixels.empty()) return "none";
        return screen->pixels[0] > 200 ? "red" : screen->pixels[2] > 200 ? "blue" : "other";
    }
    // Each call takes 2000 values out of the stream, so it also moves the sound forward. That is
    // 1000 steps per channel, about eight periods of the tone, so a full peak is included.
    static int loudestSample(SoundStream& stream) {
        Samples out(2000, 0);
        stream.read(out);
        return *std::ranges::max_element(out);
    }
    static int threads() {
        const std::filesystem::directory_iterator all("/proc/self/task");
        return static_cast<int>(std::distance(begin(all), end(all)));
    }
    int endCount = 0;
};

TEST_F(VideoTest, PlaysOnceAndFreesItsResources) {
    for (const char* name : {"video.webm", "video.mp4"}) {
        const std::string bytes = makeVideo(name);
        // Counted after the writer has finished, so the difference is due to playback alone. Each
        // way of stopping below must return to this number.
        const int before = threads();
        endCount = 0;
        VideoPlayer& player = play(bytes);
        EXPECT_EQ(threads(), before + 1);
        seconds(0.5);
        EXPECT_STREQ(colorOf(player), "red");
        EXPECT_NEAR(loudestSample(*player.audio->videoSound), 8000, 800);
        // Now at 1.5 seconds, in the middle of the blue half. The 0.6 seconds further down lead to
        // 2.1, just past the end.
        seconds(1);
        EXPECT_STREQ(colorOf(player), "blue");
        EXPECT_NEAR(loudestSample(*player.audio->videoSound), 8000, 800) << "the sound is in sync with the picture";
        EXPECT_EQ(endCount, 0);
        seconds(0.6);
        EXPECT_EQ(endCount, 1);
        EXPECT_FALSE(player.isPlaying() || player.texture() || player.audio->videoSound);
        EXPECT_EQ(threads(), before);

        player.Play();
        frames(3);
        loop().setTimeScale(0);
        // These reads remove up to 20000 values that may have been queued before the pause; only
        // the read after them must be silent.
        for (int i = 0; i < 10; ++i) loudestSample(*player.audio->videoSound);
        EXPECT_EQ(loudestSample(*player.audio->videoSound), 0) << "a paused game pauses the video";
        loop().setTimeScale(1);
        player.object().setActive(false);  // as when the page with the video closes
        EXPECT_FALSE(player.audio->videoSound);
        EXPECT_EQ(threads(), before);
        player.object().setActive(true);
        player.Play();
        player.object().destroy();
        // Destroying the object is given one frame to end the thread, whereas setActive(false)
        // above must have ended it on return.
        frames(1);
        EXPECT_EQ(threads(), before);
    }
    EXPECT_THAT(problems, ElementsAre());
}

TEST_F(VideoTest, TheNextSlideShowEndsTheSoundOfTheLast) {
    VideoPlayer& player = play(R"({"length": 5})");
    // The sound is added after play() has already started the clip, so a second Play() is needed
    // to start it.
    player.clip->sound = std::make_shared<AudioClip>();
    player.clip->sound->length = 5;
    player.Play();
    EXPECT_TRUE(player.audio->isPlaying());
    player.clip = nullptr;
    player.Play();
    EXPECT_FALSE(player.audio->isPlaying());
}

/// An invalid file logs one error and still raises the end of the video.
TEST_F(VideoTest, InvalidFileEndsPlayback) {
    const std::string webm = makeVideo("a.webm"), mp4 = makeVideo("a.mp4");
    std::string damaged = mp4;
    // Overwrites 2000 bytes well inside the media data and leaves the start of the file intact, so
    // the file still opens. The pattern depends only on i, so each run damages it in the same way.
    for (size_t i = mp4.find("mdat") + 2000; i < mp4.find("mdat") + 4000; ++i) damaged[i] = static_cast<char>(i * 37);
    // A valid video that the two playlists below point to. If a playlist were followed, this file
    // would play and the expected error would be absent.
    writeFile(path("secret"), webm);
    // The last value is the number of seconds after which playback must have ended: 0 if nothing
    // can be played, 2.1 if the damaged file runs to its full length.
    const std::tuple<std::string, const char*, double> cases[] = {
        {"", "not a WebM, MP4 or FLAC file", 0},
        {"{\"length\": ", "parse error", 0},
        {webm.substr(0, 200), "not a WebM, MP4 or FLAC file", 0},
        {webm.substr(0, webm.size() / 2), "of its 2.0 seconds are there", 1.3},
        {damaged, "parts of the file are damaged", 2.1},
        {"ffconcat version 1.0\nfile " + path("secret") + "\n", "not a WebM, MP4 or FLAC file", 0},
        {"#EXTM3U\n#EXTINF:1,\nfile://" + path("secret") + "\n#EXT-X-ENDLIST\n", "not a WebM, MP4 or FLAC file", 0},
    };
    for (const auto& [bytes, line, longest] : cases) {
        // Both are shared by all cases. ElementsAre with one matcher also fails on a second
        // message, so leftovers would break the next case.
        problems.clear();
        endCount = 0;
        play(bytes);
        seconds(longest);
        frames(2);
        EXPECT_EQ(endCount, 1) << line;
        EXPECT_THAT(problems, ElementsAre(HasSubstr(line)));
    }
}
