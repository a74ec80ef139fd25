#include "renderer/window.h"

#include <SDL.h>
#include <SDL_image.h>
#include <unistd.h>

#include <cmath>
#include <optional>
#include <string_view>

#include "platform/error.h"
#include "platform/ui/ui.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/system/device.h"
#include "renderer/renderer.h"

static constexpr int MouseTouchId = 0;  // fingers have ids from 1

static std::optional<ui::Key> keyOf(SDL_Keycode code) {
    switch (code) {
        case SDLK_BACKSPACE: return ui::Key::Backspace;
        case SDLK_DELETE: return ui::Key::Delete;
        case SDLK_LEFT: return ui::Key::Left;
        case SDLK_RIGHT: return ui::Key::Right;
        case SDLK_HOME: return ui::Key::Home;
        case SDLK_END: return ui::Key::End;
        case SDLK_RETURN: case SDLK_KP_ENTER: return ui::Key::Enter;
        case SDLK_SPACE: return ui::Key::Space;
        case SDLK_ESCAPE: return ui::Key::Escape;
        case SDLK_TAB: return ui::Key::Tab;
        default: return std::nullopt;
    }
}

/// Returns the digit of a key in the digit row or on the keypad. Uses the key's place: some layouts need Shift for digits.
static std::optional<int> digitOf(SDL_Scancode code) {
    if (code == SDL_SCANCODE_0 || code == SDL_SCANCODE_KP_0) return 0;
    if (code >= SDL_SCANCODE_1 && code <= SDL_SCANCODE_9) return code - SDL_SCANCODE_1 + 1;
    if (code >= SDL_SCANCODE_KP_1 && code <= SDL_SCANCODE_KP_9) return code - SDL_SCANCODE_KP_1 + 1;
    return std::nullopt;
}

/// A program that a desktop starts can have a terminal, too: the one from which the desktop itself was started. But then it does
/// not run in the terminal's foreground.
void showErrorWindow(const std::string& text) {
    const bool isReadInTerminal = ::tcgetpgrp(STDERR_FILENO) == ::getpgrp();
    if (isReadInTerminal) return;
    SDL_setenv("LC_ALL", "C.UTF-8", 1);  // with others X11 uses fonts that may be missing, and shows wrong characters
    SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, "", text.c_str(), nullptr);
}

/// Some desktops show the icon of the window itself, others that of the menu entry with the window's class.
static void setIcon(SDL_Window* window) {
    constexpr int Size = 128;  // pixels
    SDL_RWops* const file = SDL_RWFromFile((device().packagedFolder + "Resources/desktop/icon.svg").c_str(), "rb");
    SDL_Surface* const icon = file ? IMG_LoadSizedSVG_RW(file, Size, Size) : nullptr;
    if (icon) SDL_SetWindowIcon(window, icon);
    SDL_FreeSurface(icon);
    if (file) SDL_RWclose(file);
}

std::unique_ptr<Window> Window::open(int width, int height, bool hidden) {
    if (hidden) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    const auto isSet = [](const char* name) { return std::getenv(name) != nullptr; };
    if (!hidden && !isSet("DISPLAY") && !isSet("WAYLAND_DISPLAY") && !isSet("SDL_VIDEODRIVER")) return nullptr;
    SDL_setenv("SDL_VIDEO_X11_WMCLASS", device().packageId.c_str(), 0);
    const bool started = SDL_Init(SDL_INIT_VIDEO) == 0;
    // Without a display SDL reports no error, but selects a driver that shows nothing.
    const std::string_view driver = started ? SDL_GetCurrentVideoDriver() : "none";
    if (!hidden && (driver == "none" || driver == "offscreen" || driver == "dummy")) return nullptr;
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 24);
    // A software renderer uses all cores by default, which then wait for each other's memory. Two threads suffice for
    // 60 frames per second and leave the other cores free.
    SDL_setenv("LP_NUM_THREADS", "2", 0);
    SDL_Window* window = SDL_CreateWindow("", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height,
                                          SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
    void* context = window ? SDL_GL_CreateContext(window) : nullptr;
    if (!context) {
        const std::string reason = SDL_GetError();
        if (window) SDL_DestroyWindow(window);
        throw InvalidOperation("the graphics driver cannot open a window with OpenGL 3.3: " + reason);
    }
    setIcon(window);
    const auto property = [](GLenum name) { return std::string(reinterpret_cast<const char*>(glGetString(name))); };
    logInfo("graphics: " + property(GL_RENDERER) + ", OpenGL " + property(GL_VERSION) + ", " + std::string(driver));
    return std::unique_ptr<Window>(new Window(window, context));
}

Window::Window(SDL_Window* window, void* context)
    : mWindow(window), mContext(context), mRenderer(std::make_unique<Renderer>()) {
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");  // no additional mouse events for touches
    SDL_StopTextInput();
    resized();
}

Window::~Window() {
    mRenderer.reset();
    SDL_GL_DeleteContext(mContext);
    SDL_DestroyWindow(mWindow);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);  // the audio output closes its own subsystem
}

void Window::resized() {
    int points = 0, width = 0, height = 0;
    SDL_GetWindowSize(mWindow, &points, nullptr);
    SDL_GL_GetDrawableSize(mWindow, &width, &height);
    if (points <= 0 || width <= 0 || height <= 0) return;  // minimised
    device().screenWidth = width;
    device().screenHeight = height;
    mPixelsPerPoint = static_cast<float>(device().screenWidth) / static_cast<float>(points);
    ui::Root::get().resizeToScreen();
}

/// Returns the direction of the held arrow or WASD keys, with length
/// 1 or 0. Text fields use these keys while one has the focus.
static Vec2 keyboardDirection() {
    if (ui::Root::get().focus()) return {};
    const uint8_t* const held = SDL_GetKeyboardState(nullptr);
    const auto axis = [held](int negative, int negative2, int positive, int positive2) {
        return static_cast<float>((held[positive] || held[positive2]) - (held[negative] || held[negative2]));
    };
    const Vec2 direction{axis(SDL_SCANCODE_LEFT, SDL_SCANCODE_A, SDL_SCANCODE_RIGHT, SDL_SCANCODE_D),
                         axis(SDL_SCANCODE_DOWN, SDL_SCANCODE_S, SDL_SCANCODE_UP, SDL_SCANCODE_W)};
    const float length = std::hypot(direction.x, direction.y);
    return length > 0 ? direction * (1 / length) : direction;
}

void Window::readInput() {
    // The button's state is read before the events, which then include the release.
    const bool isReleased = mIgnoresRelease && !(SDL_GetGlobalMouseState(nullptr, nullptr) & SDL_BUTTON_LMASK);
    for (SDL_Event event; SDL_PollEvent(&event);) handle(event);
    if (isReleased) mIgnoresRelease = false;  // another window has received the release
    updateTextInput();
    ui::Root::get().steered = keyboardDirection();
}

/// Starts or stops text input when the focus changes. The field's position tells the system where to display an input
/// method's window, such as the one for Chinese characters.
void Window::updateTextInput() {
    ui::Input* const field = ui::Root::get().focus();
    if (field == mField.get()) return;
    mField = field;
    if (!field) return SDL_StopTextInput();
    const float points = ui::Root::get().unit() / mPixelsPerPoint;
    const Vec2 at = field->toRoot({}) * points;
    const SDL_Rect area{toInt(at.x), toInt(at.y), toInt(field->width() * points), toInt(field->height() * points)};
    SDL_SetTextInputRect(&area);
    SDL_StartTextInput();
}

/// Ends a touch without a click, because another window may receive its end.
static void cancelTouch(int id) {
    ui::Root& root = ui::Root::get();
    ui::Touch* const held = root.touch(id);
    if (!held) return;
    held->isClick = false;
    root.touchEnd(id, held->at.x * root.unit(), held->at.y * root.unit());
}

static void paste() {
    char* const text = SDL_GetClipboardText();
    if (text) ui::Root::get().typeText(text);
    SDL_free(text);
}

void Window::handle(const SDL_Event& event) {
    ui::Root& root = ui::Root::get();
    const auto setPointer = [&](int x, int y) {
        device().pointerX = static_cast<float>(x) * mPixelsPerPoint;
        device().pointerY = static_cast<float>(y) * mPixelsPerPoint;
    };
    const auto touch = [&](void (ui::Root::*handler)(int, float, float)) {
        const int finger = 1 + static_cast<int>(event.tfinger.fingerId & 0xFFFFFF);
        device().pointerX = event.tfinger.x * static_cast<float>(device().screenWidth);
        device().pointerY = event.tfinger.y * static_cast<float>(device().screenHeight);
        if (event.type == SDL_FINGERDOWN) mFingers.insert(finger);
        if (event.type == SDL_FINGERUP) mFingers.erase(finger);
        (root.*handler)(finger, device().pointerX, device().pointerY);
    };
    switch (event.type) {
        case SDL_QUIT: Loop::get().quit(); break;
        case SDL_WINDOWEVENT:
            if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) resized();
            if (event.window.event == SDL_WINDOWEVENT_MINIMIZED) Loop::get().notifyAppPause(true);
            if (event.window.event == SDL_WINDOWEVENT_RESTORED) Loop::get().notifyAppPause(false);
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) {
                root.isWindowActive = false;
                mIgnoresRelease = mIgnoresRelease || root.touch(MouseTouchId);
                cancelTouch(MouseTouchId);
                for (const int finger : std::exchange(mFingers, {})) cancelTouch(finger);
            }
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) root.isWindowActive = true;
            break;
        case SDL_MOUSEMOTION:
            setPointer(event.motion.x, event.motion.y);
            root.touchMove(MouseTouchId, device().pointerX, device().pointerY);
            break;
        case SDL_MOUSEBUTTONDOWN:
            if (event.button.button != SDL_BUTTON_LEFT) break;
            setPointer(event.button.x, event.button.y);
            root.touchBegin(MouseTouchId, device().pointerX, device().pointerY);
            break;
        case SDL_MOUSEBUTTONUP:
            if (event.button.button != SDL_BUTTON_LEFT || std::exchange(mIgnoresRelease, false)) break;
            setPointer(event.button.x, event.button.y);
            // SDL drops a press if it has missed the release before.
            if (root.isWindowActive && !root.touch(MouseTouchId))
                root.touchBegin(MouseTouchId, device().pointerX, device().pointerY);
            root.touchEnd(MouseTouchId, device().pointerX, device().pointerY);
            break;
        case SDL_FINGERDOWN: touch(&ui::Root::touchBegin); break;
        case SDL_FINGERMOTION: touch(&ui::Root::touchMove); break;
        case SDL_FINGERUP: touch(&ui::Root::touchEnd); break;
        case SDL_MOUSEWHEEL: root.wheel(device().pointerX, device().pointerY, event.wheel.preciseY); break;
        case SDL_TEXTINPUT: root.typeText(event.text.text); break;
        case SDL_KEYDOWN: {
            const auto key = keyOf(event.key.keysym.sym);
            // A held key repeats only to edit a text. Elsewhere it would also press what its first press has opened.
            if (event.key.repeat && (!root.focus() || key == ui::Key::Enter || key == ui::Key::Escape)) break;
            if (key) root.pressKey(*key);
            if (const auto digit = digitOf(event.key.keysym.scancode); digit && !root.focus())
                root.dispatch("onKey", std::to_string(*digit));
            if (event.key.keysym.sym == SDLK_a && (event.key.keysym.mod & KMOD_CTRL)) root.pressKey(ui::Key::All);
            if (event.key.keysym.sym == SDLK_v && (event.key.keysym.mod & KMOD_CTRL)) paste();
            break;
        }
    }
}

void Window::draw() {
    if (SDL_GetWindowFlags(mWindow) & (SDL_WINDOW_MINIMIZED | SDL_WINDOW_HIDDEN)) return;  // swapping buffers could block
    if (const std::string& title = ui::Root::get().title; title != mTitle)
        SDL_SetWindowTitle(mWindow, (mTitle = title).c_str());
    mRenderer->draw();
    SDL_GL_SwapWindow(mWindow);
}

void Window::saveScreenshot(const std::string& file) {
    mRenderer->draw();  // the back buffer is undefined after the last swap
    const int width = device().screenWidth, height = device().screenHeight;
    SDL_Surface* image = SDL_CreateRGBSurfaceWithFormat(0, width, height, 24, SDL_PIXELFORMAT_RGB24);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    for (int y = 0; y < height; ++y)  // OpenGL's first row is the bottom one
        glReadPixels(0, height - 1 - y, width, 1, GL_RGB, GL_UNSIGNED_BYTE,
                     static_cast<char*>(image->pixels) + static_cast<ptrdiff_t>(y) * image->pitch);
    const bool isSaved = IMG_SavePNG(image, file.c_str()) == 0;
    SDL_FreeSurface(image);
    if (!isSaved) throw IoError("cannot write the screenshot " + file + ": " + SDL_GetError());
}
