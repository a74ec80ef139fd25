#pragma once
#include <memory>
#include <string>

#include "platform/ui/ui.h"

struct SDL_Window;
union SDL_Event;
class Renderer;

/// The window in which the game is seen and played. Mouse and keyboard reach the game through the UI tree.
class Window {
   public:
    /// Null, with one line that says why, where there is no screen; `hidden` draws without one, for pictures.
    static std::unique_ptr<Window> open(int width, int height, bool hidden);
    ~Window();
    /// Hands on what the player did since the last frame. Call it inside a frame, in its input phase.
    void readInput();
    void draw();
    /// Writes what is drawn now as a PNG file. Throws an IoError when that fails.
    void saveScreenshot(const std::string& file);

   private:
    Window(SDL_Window* window, void* context);
    void resized();
    void handle(const SDL_Event& event);
    void updateTextInput();

    SDL_Window* mWindow;
    void* mContext;
    float mPixelsPerPoint = 1;  // the mouse counts in points, which some screens divide
    std::unique_ptr<Renderer> mView;
    std::string mTitle;
    Ref<ui::Input> mField;  // the one that gets what is written
};
