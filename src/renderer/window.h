#pragma once
#include <memory>
#include <set>
#include <string>

#include "platform/ui/ui.h"

struct SDL_Window;
union SDL_Event;
class Renderer;

/// Shows an error in a window and waits until it is closed, unless the user reads the standard error output in a terminal.
void showErrorWindow(const std::string& text);

/// The game's window. Passes mouse, touch and keyboard input to `ui::Root`, and draws frames with a `Renderer`.
class Window {
   public:
    /// Opens a window; the size is in points. Returns null if there is no display, and throws if there is no OpenGL. `hidden`
    /// draws without a display, for screenshots.
    static std::unique_ptr<Window> open(int width, int height, bool hidden);
    ~Window();
    /// Passes the input since the last frame to the user interface. Call it in the input phase of a frame.
    void readInput();
    void draw();
    /// Draws a frame and writes it to a PNG file. Throws an IoError if that fails.
    void saveScreenshot(const std::string& file);

   private:
    Window(SDL_Window* window, void* context);
    void resized();
    void handle(const SDL_Event& event);
    void updateTextInput();

    SDL_Window* mWindow;
    void* mContext;
    float mPixelsPerPoint = 1;  // above 1 on high-density screens; SDL reports the mouse in points
    std::unique_ptr<Renderer> mRenderer;
    std::string mTitle;
    std::set<int> mFingers;        // touch ids of the fingers on the screen
    bool mIgnoresRelease = false;  // the mouse button is still held from a touch that the loss of the focus has ended
    Ref<ui::Input> mField;  // the text field for which text input is active
};
