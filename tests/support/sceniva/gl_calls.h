// Counts what is asked of OpenGL while it lives, by standing between a context's function table and the
// driver. One at a time.
#pragma once

#include <QOpenGLFunctions_3_3_Core>
#include <functional>
#include <map>
#include <tuple>
#include <utility>
#include <vector>

namespace gl_tables
{

// Qt keeps the tables private, and only an explicit instantiation may name such members.
template <auto... members> struct Opened {
    friend auto tablesOf(QOpenGLFunctions_3_3_Core &gl) { return std::tie((gl.*members)->f...); }
};
auto tablesOf(QOpenGLFunctions_3_3_Core &gl);

using Gl = QOpenGLFunctions_3_3_Core;
template struct Opened<&Gl::d_1_0_Core, &Gl::d_1_1_Core, &Gl::d_1_2_Core, &Gl::d_1_5_Core, &Gl::d_2_0_Core,
                       &Gl::d_3_0_Core>;

} // namespace gl_tables

class GlCalls
{
public:
    std::map<GLuint, int> draws; // by program
    size_t bufferBytes = 0;      // uploaded
    int setUps = 0;              // of textures, vertex layouts and shaders

    std::function<void(GLuint program)> drawing; // before each draw
    // After draws with this program, before the target or the program changes.
    std::function<void(GLuint program)> passEnded;

    explicit GlCalls(QOpenGLFunctions_3_3_Core &gl)
    {
        current = this;
        auto [v10, v11, v12, v15, v20, v30] = gl_tables::tablesOf(gl);
        watch(v11.DrawElements, [](auto...) { current->draw(); });
        watch(v30.BindFramebuffer, [](auto...) { current->endPass(); });
        watch(v20.UseProgram, [](GLuint name) {
            current->endPass();
            current->program = name;
        });
        watch(v15.BufferData, [](GLenum, GLsizeiptr size, auto...) { current->bufferBytes += size_t(size); });
        watch(v15.BufferSubData,
              [](GLenum, GLintptr, GLsizeiptr size, auto) { current->bufferBytes += size_t(size); });
        watchSetUps(v10.TexImage2D, v11.TexSubImage2D, v12.TexImage3D, v12.TexSubImage3D,
                    v20.VertexAttribPointer, v20.CompileShader);
    }
    ~GlCalls()
    {
        for (const auto &restore : restorers)
            restore();
    }
    GlCalls(const GlCalls &) = delete;
    GlCalls &operator=(const GlCalls &) = delete;

    int allDraws() const
    {
        int sum = 0;
        for (const auto &[name, count] : draws)
            sum += count;
        return sum;
    }

private:
    // Each pair of a lambda and a signature has its own `real`.
    template <typename Before, typename... Arguments> void watch(void (*&function)(Arguments...), Before)
    {
        static void (*real)(Arguments...);
        real = function;
        restorers.push_back([&function] { function = real; });
        function = [](Arguments... arguments) {
            Before()(arguments...);
            real(arguments...);
        };
    }
    void watchSetUps(auto &...functions)
    {
        (watch(functions, [](auto...) { current->setUps++; }), ...); // a lambda each: signatures may be equal
    }

    void draw()
    {
        draws[program]++;
        drawn = true;
        if (drawing)
            drawing(program);
    }
    void endPass()
    {
        if (std::exchange(drawn, false) && passEnded)
            passEnded(program);
    }

    static inline GlCalls *current;
    std::vector<std::function<void()>> restorers;
    GLuint program = 0;
    bool drawn = false;
};
