#pragma once
#include <epoxy/gl.h>

/// A picture that is drawn into as if it were the screen. The window's context frees it when it goes.
struct Layer {
    void resize(int newWidth, int newHeight);
    /// Everything that is drawn from now on goes into it.
    void use() const;
    static void useScreen();

    /// Keeps what is on the screen, for `showAgain`. They must be of one size.
    void keepScreen() const { copy(0, frame); }
    void showAgain() const { copy(frame, 0); }

    GLuint texture = 0, frame = 0;
    int width = 0, height = 0;

   private:
    void copy(GLuint from, GLuint to) const;
};
