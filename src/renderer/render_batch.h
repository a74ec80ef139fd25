#pragma once
#include <epoxy/gl.h>

#include <initializer_list>
#include <string>
#include <vector>

/// An input of the vertex shader. Its index in the list of attributes is its location in the shader.
struct Attribute {
    int count;      ///< of its components, 1 to 4
    GLenum type;    ///< GL_FLOAT, or GL_UNSIGNED_BYTE, which the shader reads as 0 to 1
    size_t offset;  ///< in the instance or vertex, in bytes
};

/// A shader program with a vertex buffer, to draw many small shapes in one call. Its OpenGL objects are freed with the window's
/// context.
class RenderBatch {
   public:
    enum Kind { PerInstance, PerVertex };  ///< the buffer has one element per shape, or per vertex
    /// `size` is that of one element in bytes. Throws if the driver rejects a shader.
    RenderBatch(const std::string& vertexShader, const std::string& fragmentShader, size_t size,
                std::initializer_list<Attribute>, Kind kind = PerInstance);
    /// Selects the shader. Call it before `set` and before drawing.
    void use() const { glUseProgram(mProgram); }
    void set(const char* uniform, std::initializer_list<float> values) const;

    /// Draws each instance as one `primitive`, such as GL_TRIANGLE_STRIP, with the given number of vertices.
    template <class T>
    void draw(GLenum primitive, int vertices, const std::vector<T>& instances) const {
        draw(primitive, vertices, instances, 0, instances.size());
    }
    /// Draws the instances from `first` up to, but not including, `last`.
    template <class T>
    void draw(GLenum primitive, int vertices, const std::vector<T>& instances, size_t first, size_t last) const {
        draw(primitive, vertices, instances.data() + first, last - first, sizeof(T));
    }

    /// Uploads faces of four vertices each, for `drawFaces`.
    template <class T>
    void uploadFaces(const std::vector<T>& vertices) {
        uploadFaces(vertices.data(), vertices.size() / 4, sizeof(T) * 4);
    }
    /// Draws the uploaded faces from `first` up to, but not including, `last`.
    void drawFaces(size_t first, size_t last) const;

   private:
    void fill(const void* data, size_t size) const;
    void uploadFaces(const void* data, size_t count, size_t size);
    void draw(GLenum primitive, int vertices, const void* data, size_t count, size_t size) const;
    GLuint mProgram, mAttributes = 0, mBuffer = 0, mIndexBuffer = 0;
    size_t mIndexedFaces = 0;  // number of faces for which the index buffer is filled
};
