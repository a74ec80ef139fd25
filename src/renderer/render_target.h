#pragma once
#include <epoxy/gl.h>

/// A framebuffer with a texture. Freed with the window's context.
struct RenderTarget {
    void resize(int newWidth, int newHeight);  ///< in pixels; the content is undefined afterwards
    /// Redirects all drawing into the texture.
    void bind() const;
    /// Redirects all drawing to the screen.
    static void bindScreen();

    /// Copies the texture to the screen, which must have the same size. The content must have been drawn upside down:
    /// the screen's memory begins with the top row, so that a software renderer can copy the bytes unchanged.
    void copyToScreen() const;

    GLuint texture = 0, framebuffer = 0;
    int width = 0, height = 0;
};
