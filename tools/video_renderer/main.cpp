// Makes a film of a component of the interface: draws it while its motion "in" plays.
#include <epoxy/gl.h>
#include <fmt/format.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "video_renderer/video_writer.h"
#include "platform/files/storage.h"
#include "platform/media/decoder.h"
#include "platform/ui/package.h"
#include "platform/ui/ui.h"
#include "platform/loop.h"
#include "platform/system/device.h"
#include "platform/scripts/script.h"
#include "renderer/renderer.h"
#include "renderer/window.h"

static std::string readOrThrow(const std::string& file) {
    auto bytes = readFile(file);
    if (!bytes) throw IoError(file + " is missing");
    return std::move(*bytes);
}

static void addPackages(const std::string& folder) {
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        if (entry.path().extension() == ".json") ui::Package::add(ui::Package::parse(readOrThrow(entry.path()), entry.path()));
}

static std::vector<uint8_t> captureFrame(Renderer& view) {
    view.draw();
    const int width = device().screenWidth, height = device().screenHeight;
    std::vector<uint8_t> picture(static_cast<size_t>(width) * static_cast<size_t>(height) * 4);
    for (int y = 0; y < height; ++y)  // the last row comes first
        glReadPixels(0, height - 1 - y, width, 1, GL_RGBA, GL_UNSIGNED_BYTE, &picture[static_cast<size_t>(y) * static_cast<size_t>(width) * 4]);
    return picture;
}

static void renderVideo(const std::string& component, double seconds, const std::string& sound, const std::string& into) {
    constexpr int Width = 960, Height = 540, PicturesPerSecond = 25;
    Loop loop;
    ScriptEngine script;  // which knows the fields of all elements
    const auto window = Window::open(Width, Height, true);
    if (!window) throw IoError("there is nothing to draw with");
    addPackages("content/ui");
    auto made = ui::Package::build(component);
    auto& shown = dynamic_cast<ui::Group&>(*made);
    ui::Root::get().add(std::move(made));
    shown.play("in");
    Samples samples = sound.empty() ? Samples() : decodeSamples(readOrThrow(sound));
    samples.resize(std::min(samples.size(), static_cast<size_t>(seconds * SampleRate) * 2));
    Renderer view;
    VideoWriter writer(into, Width, Height, PicturesPerSecond, samples);
    for (int i = 0; i < seconds * PicturesPerSecond; ++i) {
        loop.runFrame(1.0f / PicturesPerSecond);
        writer.addFrame(captureFrame(view));
    }
    writer.finish();
}

int main(int count, char** arguments) {
    if (count != 4 && count != 5) return std::fputs("usage: film ui://PACKAGE/COMPONENT SECONDS FILM [SOUND]\n", stderr), 1;
    try {
        renderVideo(arguments[1], std::atof(arguments[2]), count > 4 ? arguments[4] : "", arguments[3]);
        return 0;
    } catch (const std::exception& error) {
        return std::fprintf(stderr, "%s\n", error.what()), 1;
    }
}
