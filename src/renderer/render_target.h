#pragma once
#include <epoxy/gl.h>

/// A picture that is drawn into as if it were the screen. The window's context frees it when it goes.
struct RenderTarget {
    void resize(int newWidth, int newHeight);
    /// Everything that is drawn from now on goes into it.
    void bind() const;
    static void bindScreen();

    /// Puts it on the screen, which must be as large. It was drawn upside down for that: the first row that a screen
    /// has in memory is its top, so a processor that draws just copies the bytes.
    void copyToScreen() const;

    GLuint texture = 0, framebuffer = 0;
    int width = 0, height = 0;
};
