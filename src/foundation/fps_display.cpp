#include <fmt/format.h>
#include <malloc.h>

#include "platform/class_binding.h"
#include "platform/loop.h"
#include "platform/system/device.h"
#include "platform/ui/ui.h"

/// A debugging component that shows frame rate and memory use in a corner of the screen. A button opens the panel.
class FPSDisplay : public Component {
   public:
    float deltaTime = 0;  ///< smoothed frame time, in seconds
    int totalFram = 60;   ///< frames per second, updated about once a second
    int frame = 0;        ///< frames since the last update of `totalFram`
    float time = 0;       ///< seconds since the last update of `totalFram`
    bool inShow = false;  ///< whether the panel is open

    void update() override;
    void onDisable() override;

   private:
    void draw();
    Ref<ui::Group> mPanel;
    std::vector<Ref<ui::Text>> mLines;
};

void FPSDisplay::update() {
    deltaTime += (loop().time().unscaledDt - deltaTime) * 0.1f;
    ++frame;
    time += deltaTime;
    if (time >= 1) {
        totalFram = std::exchange(frame, 0);
        time = 1 - time;  // 0 or less: the next interval is longer by the excess of this one
    }
    draw();
}

void FPSDisplay::onDisable() {
    if (mPanel) mPanel->dispose();
    mLines.clear();
}

namespace {
/// Adds a line of white text. `bounds` and `fontSize` are in pixels, unlike the units of the UI.
ui::Text& addText(ui::Group& panel, Rect bounds, float fontSize) {
    const float unit = ui::Root::get().unit();
    auto& text = ui::createElement<ui::Text>();
    text.setPlace(bounds.x / unit, bounds.y / unit);
    text.setSize(bounds.width / unit, bounds.height / unit);
    text.color = {1, 1, 1, 1};
    text.size = fontSize / unit;
    text.updateLayout();
    panel.add(&text);
    return text;
}
}  // namespace

void FPSDisplay::draw() {
    const int height = device().screenHeight, fontSize = height * 2 / 65, step = fontSize + 5;
    const auto lineHeight = static_cast<float>(height * 2 / 100);
    if (!mPanel) {
        auto& panel = ui::createElement<ui::Group>();
        mPanel = &panel;
        ui::Root::get().add(&panel);
        const auto width = static_cast<float>(device().screenWidth);
        mLines.clear();
        for (int i = 0; i < 5 && inShow; ++i) {
            const Rect line{0, static_cast<float>(i * step), width, lineHeight};
            mLines.emplace_back(&addText(panel, line, static_cast<float>(fontSize)));
        }
        const float top = inShow ? static_cast<float>(5 * step) : 0;
        auto& button = addText(panel, {0, top, 80, 20}, 16);
        button.setText(inShow ? "关闭" : "显示");
        button.on("onClick").add(this, [this](ui::Event&) {
            inShow = !inShow;
            mPanel->dispose();  // the next frame creates it again, open or closed
        });
    }
    if (!inShow || mLines.empty()) return;
    const auto memory = mallinfo2();
    const auto megabytes = [](const char* what, size_t bytes) { return fmt::format("{}{} Mb", what, bytes / 1048576); };
    const std::string texts[] = {fmt::format("{:.1f} ms ({} fps)", deltaTime * 1000, totalFram),
                                 megabytes("总内存:", memory.arena + memory.hblkhd), megabytes("堆内存:", memory.arena),
                                 megabytes("使用大小:", memory.uordblks),
                                 megabytes("程序分配:", memory.uordblks + memory.hblkhd)};
    for (size_t i = 0; i < mLines.size(); ++i)
        if (mLines[i]) mLines[i]->setText(texts[i]);
}

static ClassBinding<FPSDisplay, Component> fpsDisplay("FPSDisplay", {
    {"deltaTime", &FPSDisplay::deltaTime},
    {"totalFram", &FPSDisplay::totalFram},
    {"frame", &FPSDisplay::frame},
    {"time", &FPSDisplay::time},
    {"inShow", &FPSDisplay::inShow},
});
