#include "renderer/render_batch.h"

#include "platform/error.h"

/// Throws an error with the driver's explanation.
[[noreturn]] static void reject(GLuint object, decltype(glGetShaderInfoLog) readLog) {
    char reason[1000] = "";
    readLog(object, sizeof reason, nullptr, reason);
    throw InvalidOperation(std::string("the graphics driver rejects a shader: ") + reason);
}

static void compile(GLuint program, GLenum kind, const std::string& text) {
    const char* const source = text.c_str();
    const GLuint shader = glCreateShader(kind);
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    GLint isCompiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &isCompiled);
    if (!isCompiled) reject(shader, glGetShaderInfoLog);
    glAttachShader(program, shader);
    glDeleteShader(shader);
}

RenderBatch::RenderBatch(const std::string& vertexShader, const std::string& fragmentShader, size_t size,
                         std::initializer_list<Attribute> attributes, Kind kind)
    : mProgram(glCreateProgram()) {
    compile(mProgram, GL_VERTEX_SHADER, vertexShader);
    compile(mProgram, GL_FRAGMENT_SHADER, fragmentShader);
    glLinkProgram(mProgram);
    GLint isLinked = 0;
    glGetProgramiv(mProgram, GL_LINK_STATUS, &isLinked);
    if (!isLinked) reject(mProgram, glGetProgramInfoLog);

    glGenVertexArrays(1, &mAttributes);
    glGenBuffers(1, &mBuffer);
    glBindVertexArray(mAttributes);
    glBindBuffer(GL_ARRAY_BUFFER, mBuffer);
    GLuint location = 0;
    for (const Attribute& attribute : attributes) {
        glEnableVertexAttribArray(location);
        glVertexAttribPointer(location, attribute.count, attribute.type, attribute.type == GL_UNSIGNED_BYTE,
                              static_cast<GLsizei>(size), reinterpret_cast<const void*>(attribute.offset));
        glVertexAttribDivisor(location++, kind == PerInstance ? 1 : 0);
    }
}

void RenderBatch::set(const char* uniform, std::initializer_list<float> values) const {
    const GLint location = glGetUniformLocation(mProgram, uniform);
    using Set = void (*)(GLint, GLsizei, const GLfloat*);
    const Set setters[] = {glUniform1fv, glUniform2fv, glUniform3fv, glUniform4fv};
    setters[values.size() - 1](location, 1, values.begin());
}

void RenderBatch::fill(const void* data, size_t size) const {
    glBindVertexArray(mAttributes);
    glBindBuffer(GL_ARRAY_BUFFER, mBuffer);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(size), data, GL_STREAM_DRAW);
}

void RenderBatch::uploadFaces(const void* data, size_t count, size_t size) {
    fill(data, count * size);
    if (!mIndexBuffer) glGenBuffers(1, &mIndexBuffer);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, mIndexBuffer);
    if (count > mIndexedFaces) {
        mIndexedFaces = count * 2;
        std::vector<GLuint> indices;
        for (GLuint face = 0; face < mIndexedFaces; ++face)
            for (const GLuint vertex : {0u, 1u, 2u, 2u, 1u, 3u}) indices.push_back(face * 4 + vertex);
        const auto bytes = static_cast<GLsizeiptr>(indices.size() * sizeof(GLuint));
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, bytes, indices.data(), GL_STATIC_DRAW);
    }
}

void RenderBatch::drawFaces(size_t first, size_t last) const {
    if (first == last) return;
    glBindVertexArray(mAttributes);
    glDrawElements(GL_TRIANGLES, static_cast<GLsizei>((last - first) * 6), GL_UNSIGNED_INT,
                   reinterpret_cast<const void*>(first * 6 * sizeof(GLuint)));
}

void RenderBatch::draw(GLenum primitive, int vertices, const void* data, size_t count, size_t size) const {
    if (count == 0) return;
    fill(data, count * size);
    glDrawArraysInstanced(primitive, 0, vertices, static_cast<GLsizei>(count));
}
