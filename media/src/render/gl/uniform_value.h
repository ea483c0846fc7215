#pragma once

#include <QOpenGLShaderProgram>

// A value that a program reads. It can be set at any time, and reaches the program when that is about to
// draw.
template <typename T> class UniformValue
{
public:
    // A program without a uniform of this name ignores the value.
    UniformValue(QOpenGLShaderProgram *program, const char *name, T initial = T())
        : value(initial), program(program), location(program->uniformLocation(name))
    {
    }
    UniformValue &operator=(const T &newValue)
    {
        value = newValue;
        return *this;
    }
    void push() const { program->setUniformValue(location, value); } // while the program is bound

    T value;

private:
    QOpenGLShaderProgram *program;
    int location;
};

template <typename... Ts> void pushUniforms(const UniformValue<Ts> &...uniforms)
{
    (uniforms.push(), ...);
}
