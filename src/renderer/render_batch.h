#pragma once
#include <epoxy/gl.h>

#include <initializer_list>
#include <string>
#include <vector>

/// What one instance or one corner hands to the vertex shader, in the order of the shader's locations.
struct Attribute {
    int count;
    GLenum type;  ///< GL_FLOAT, or GL_UNSIGNED_BYTE for parts of 255
    size_t offset;
};

/// A shader and the buffer from which it draws many small shapes in one call. The window's context frees all of it when it goes.
class RenderBatch {
   public:
    enum Kind { PerInstance, PerVertex };  ///< what the list holds: one of each shape, or four corners of each face
    RenderBatch(const std::string& vertexShader, const std::string& fragmentShader, size_t size,
              std::initializer_list<Attribute>, Kind kind = PerInstance);
    /// Makes the shader current, so that its uniforms can be set.
    void use() const { glUseProgram(mProgram); }
    void set(const char* uniform, std::initializer_list<float> values) const;

    template <class T>
    void draw(GLenum shape, int vertices, const std::vector<T>& all) const {
        draw(shape, vertices, all, 0, all.size());
    }
    /// Those from `first` to before `last`.
    template <class T>
    void draw(GLenum shape, int vertices, const std::vector<T>& all, size_t first, size_t last) const {
        draw(shape, vertices, all.data() + first, last - first, sizeof(T));
    }

    /// Four corners after each other are a face. Takes them all, for `drawFaces`.
    template <class T>
    void uploadFaces(const std::vector<T>& corners) {
        uploadFaces(corners.data(), corners.size() / 4, sizeof(T) * 4);
    }
    /// Those from `first` to before `last`, of the faces that were taken.
    void drawFaces(size_t first, size_t last) const;

   private:
    void fill(const void* all, size_t size) const;
    void uploadFaces(const void* all, size_t count, size_t size);
    void draw(GLenum shape, int vertices, const void* all, size_t count, size_t size) const;
    GLuint mProgram, mAttributes = 0, mBuffer = 0, mIndexBuffer = 0;
    size_t mIndexedFaces = 0;  // how many faces have the order of their corners written down
};
