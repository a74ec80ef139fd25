// Renders a UI component to a video file while its transition "in" plays.
#include <epoxy/gl.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "platform/files/storage.h"
#include "platform/loop.h"
#include "platform/media/decoder.h"
#include "platform/scripts/script.h"
#include "platform/system/device.h"
#include "platform/ui/package.h"
#include "platform/ui/ui.h"
#include "renderer/renderer.h"
#include "renderer/window.h"
#include "video_renderer/video_writer.h"

// Steps the UI at a fixed 25 frames per second of video time, so the result does not depend on how
// long drawing or encoding takes. renderVideo sets up the loop, scripts, window and packages, then
// for each frame advances the loop, draws, reads the pixels back and passes them to the
// VideoWriter. Standard exceptions thrown on the way end in main, which prints them and returns 1.
static void addPackages(const std::string& folder) {
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        if (const std::string file = entry.path(); file.ends_with(".json"))
            ui::Package::add(ui::Package::parse(readRequiredFile(file), file));
}

static std::vector<uint8_t> captureFrame(Renderer& renderer) {
    renderer.draw();
    const int width = device().screenWidth, height = device().screenHeight;
    std::vector<uint8_t> pixels(static_cast<size_t>(width) * static_cast<size_t>(height) * 4);
    // Reading single rows flips the picture: at height 540, y = 0 reads OpenGL row 539 and y = 539
    // reads row 0.
    for (int y = 0; y < height; ++y)  // OpenGL counts rows from the bottom
        glReadPixels(0, height - 1 - y, width, 1, GL_RGBA, GL_UNSIGNED_BYTE,
                     &pixels[static_cast<size_t>(y) * static_cast<size_t>(width) * 4]);
    return pixels;
}

static void renderVideo(const std::string& component, double seconds, const std::string& sound, const std::string& file) {
    constexpr int Width = 960, Height = 540, FramesPerSecond = 25;
    Loop loop;
    ScriptEngine script;  // UI packages need it to set the fields of elements
    const auto window = Window::open(Width, Height, true);
    addPackages("content/ui");
    auto element = ui::Package::build(component);
    // Throws std::bad_cast if the component is not a group. The reference is taken before the
    // element is moved into the root.
    auto& group = dynamic_cast<ui::Group&>(*element);
    ui::Root::get().add(std::move(element));
    group.play("in");
    Samples samples = sound.empty() ? Samples() : decodeSamples(readRequiredFile(sound));
    // Two values make one stereo sample. The cast comes before the doubling, so the cut never
    // splits a pair; a shorter sound stays as it is.
    samples.resize(std::min(samples.size(), static_cast<size_t>(seconds * SampleRate) * 2));
    Renderer renderer;
    VideoWriter writer(file, Width, Height, FramesPerSecond, samples);
    // A fraction adds a frame: 2.5 seconds give 62.5, so i runs from 0 to 62.
    for (int i = 0; i < seconds * FramesPerSecond; ++i) {
        loop.runFrame(1.0f / FramesPerSecond);
        writer.addFrame(captureFrame(renderer));
    }
    writer.finish();
}

int main(int count, char** arguments) {
    if (count != 4 && count != 5)
        return std::fputs("usage: video_renderer ui://PACKAGE/COMPONENT SECONDS VIDEO [SOUND]\n", stderr), 1;
    try {
        renderVideo(arguments[1], std::atof(arguments[2]), count > 4 ? arguments[4] : "", arguments[3]);
        return 0;
    } catch (const std::exception& error) {
        return std::fprintf(stderr, "%s\n", error.what()), 1;
    }
}
