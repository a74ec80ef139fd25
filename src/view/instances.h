#pragma once
#include <epoxy/gl.h>

#include <initializer_list>
#include <string>
#include <vector>

/// What one instance hands to the vertex shader, in the order of the shader's locations.
struct Attribute {
    int count;
    GLenum type;  ///< GL_FLOAT, or GL_UNSIGNED_BYTE for parts of 255
    size_t offset;
};

/// A shader and the buffer from which it draws many copies of one small shape in one call. The window's context frees
/// all of it when it goes.
class Instances {
   public:
    Instances(const std::string& vertexShader, const std::string& fragmentShader, size_t size,
              std::initializer_list<Attribute>);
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

   private:
    void draw(GLenum shape, int vertices, const void* all, size_t count, size_t size) const;
    GLuint mProgram, mAttributes = 0, mBuffer = 0;
};
