/*
 * Builds the renderer's OpenGL programs from shader texts and remembers where their uniforms are.
 * buildPrograms() compiles all shaders into slots, links pairs of slots as PROGRAM_PARTS tells,
 * deletes the shaders and then sets up each program's samplers, blocks and uniform locations. Each
 * shader's text first gets the replacements for its variant, which include the current
 * configuration values. Failures are logged and the build goes on. To build again, call
 * deletePrograms() first, because linking overwrites the stored names without deleting them.
 */
#include "sceniva/render/shaders/shader_programs.h"

#include "engine/foundation/host/host.h"
#include "sceniva/render/gl_turn.h"
#include "sceniva/render/render_config.h"
#include "sceniva/render/shaders/shader_tables.h"
#include "sceniva/render/without_gpu.h"

#include <QDebug>
#include <QOpenGLFunctions_3_3_Core>
#include <algorithm>

using Gl = QOpenGLFunctions_3_3_Core;

TextReplacements shaderReplacements(int variant)
{
    // The variants are ordered, so each one also has the switches of those below it. HARD_SHADOWS
    // (1) defines only HAS_SHADOWS, while SMOOTH_SHADOWS (2) and COARSE_SHADOWS (3) define both;
    // COARSE_SHADOWS differs from 2 by taking the figures of the coarse map. For NO_SHADOWS both
    // switches become empty text.
    const ShadowQuality &shadows = variant == COARSE_SHADOWS ? COARSE_SHADOW_MAPS : FINE_SHADOW_MAPS;
    TextReplacements replacements{
        {"@SHADOWDEF@", variant >= HARD_SHADOWS ? "#define HAS_SHADOWS" : ""},
        {"@SMOOTHSHADOWDEF@", variant >= SMOOTH_SHADOWS ? "#define SMOOTH_SHADOWS" : ""},
        {"@SHADOW_REACH@", QString::number(shadows.reach)},
        {"@SHADOW_DEPTH_STEP@", QString::number(shadows.depthStep(), 'e')},
    };
    // Six significant digits drop the noise of widening float to double: 0.0007f is written as
    // 0.0007 and 1500 as 1500.
    for (int c = 0; c < int(Vis::ConfigFloat::Count); c++) {
        const auto setting = Vis::ConfigFloat(c);
        if (const char *name = Vis::configRow(setting).defineName) {
            replacements.append({QStringLiteral("@%1@").arg(name),
                                 QString::number(double(Vis::RenderConfig::currentValue(setting)), 'g', 6)});
        }
    }
    for (const BlockBinding &block : BLOCK_BINDINGS) {
        const QString path = QStringLiteral(":/shaders/blocks/%1.glsl").arg(block.name);
        replacements.append(
            {QStringLiteral("@%1@").arg(block.name), QString::fromUtf8(read_text_file_utf8(path).trimmed())});
    }
    return replacements;
}

ShaderPrograms::ShaderPrograms()
{
    // 0 is a valid uniform location, so -1 marks an unset one; OpenGL silently ignores a glUniform
    // call on -1.
    std::fill(std::begin(uniforms), std::end(uniforms), -1);
}

bool ShaderPrograms::complete() const
{
    // Tests names, not link results: a program gets its name before it is linked and keeps it if
    // linking fails.
    return std::find(std::begin(programs), std::end(programs), 0u) == std::end(programs);
}

void ShaderPrograms::useProgram(Gl *gl, int index)
{
    currentProgram = programs[index];
    gl->glUseProgram(currentProgram);
}

void ShaderPrograms::buildPrograms(Gl *gl)
{
    compileShaders(gl);
    for (int index = 0; index < PROGRAM_COUNT; index++) {
        linkProgram(gl, index, PROGRAM_PARTS[index].vertex, PROGRAM_PARTS[index].fragment);
        Vis::GlTurn::letOthersIn();
    }
    // Linking is done, so the shader objects are no longer needed. Set-up comes after linking
    // because only a linked program has uniform locations.
    deleteShaders(gl);
    for (int index = 0; index < PROGRAM_COUNT; index++) {
        setUpProgram(gl, index);
    }
}

void ShaderPrograms::deletePrograms(Gl *gl)
{
    // Zeroed names make complete() false and a second call harmless. The stored uniform locations
    // and currentProgram keep their old values.
    for (uint32_t &name : programs) {
        if (name) {
            gl->glDeleteProgram(name);
            name = 0;
        }
    }
}

void ShaderPrograms::compileShaders(Gl *gl)
{
    for (int slot = 0; slot < VERTEX_SHADERS; slot++) {
        compileVertexShader(gl, slot, VERTEX_SOURCES[slot], NO_SHADOWS);
        // Zero means that no shader object could be created. A shader that fails to compile keeps
        // its name and is logged in compileShader().
        if (vertexShaders[slot] == 0) {
            host_log_file_error("Vertex shader undefined: %i", slot);
        }
    }
    for (int slot = 0; slot < FRAGMENT_SHADERS; slot++) {
        compileFragmentShader(gl, slot, FRAGMENT_SOURCES[slot].path, FRAGMENT_SOURCES[slot].variant);
        if (fragmentShaders[slot] == 0) {
            host_log_file_error("Fragment shader undefined: %i", slot);
        }
    }
}

void ShaderPrograms::deleteShaders(Gl *gl)
{
    // glDeleteShader ignores 0. A shader still attached to a program that failed to link is only
    // marked, and goes when that program is deleted.
    for (uint32_t &name : vertexShaders) {
        gl->glDeleteShader(name);
        name = 0;
    }
    for (uint32_t &name : fragmentShaders) {
        gl->glDeleteShader(name);
        name = 0;
    }
}

void ShaderPrograms::compileVertexShader(Gl *gl, int slot, const QString &path, int variant)
{
    compileShader(gl, vertexShaders[slot], GL_VERTEX_SHADER, path, variant);
}

void ShaderPrograms::compileFragmentShader(Gl *gl, int slot, const QString &path, int variant)
{
    compileShader(gl, fragmentShaders[slot], GL_FRAGMENT_SHADER, path, variant);
}

void ShaderPrograms::compileShader(Gl *gl, uint32_t &slot, uint32_t type, const QString &path, int variant)
{
    slot = gl->glCreateShader(type);
    const QByteArray source = read_text_file_utf8(path, shaderReplacements(variant));
    // text points into source, which must live until glShaderSource has copied it. The null length
    // makes OpenGL read up to the terminating zero.
    const char *text = source.constData();
    gl->glShaderSource(slot, 1, &text, nullptr);
    gl->glCompileShader(slot);

    GLint compiled = GL_FALSE;
    gl->glGetShaderiv(slot, GL_COMPILE_STATUS, &compiled);
    if (!compiled) {
        GLint length = 0;
        gl->glGetShaderiv(slot, GL_INFO_LOG_LENGTH, &length);
        // The extra byte keeps the log a terminated string even when the reported length is 0.
        QByteArray log(length + 1, '\0');
        gl->glGetShaderInfoLog(slot, length, nullptr, log.data());
        host_log_file_error("Compile Shader: %s - %s", path.toLocal8Bit().constData(), log.constData());
        qDebug() << "Compile Shader:" << path;
        qDebug() << log.constData();
    }
}

void ShaderPrograms::linkProgram(Gl *gl, int index, int vertexSlot, int fragmentSlot)
{
    const uint32_t vertex = vertexShaders[vertexSlot];
    // NO_FRAGMENT_SHADER equals the size of fragmentShaders, one past its end, so it is tested
    // before indexing. The depth program uses it and is linked from its vertex shader alone.
    const uint32_t fragment = fragmentSlot == NO_FRAGMENT_SHADER ? 0 : fragmentShaders[fragmentSlot];
    const uint32_t name = programs[index] = gl->glCreateProgram();
    gl->glAttachShader(name, vertex);
    if (fragment) {
        gl->glAttachShader(name, fragment);
    }
    // Attribute locations take effect only at the next link, so they are bound before it. Fixed
    // numbers let one vertex layout serve all programs.
    gl->glBindAttribLocation(name, 0, "positions");
    gl->glBindAttribLocation(name, 1, "texCoords");
    gl->glBindAttribLocation(name, 2, "normals");
    gl->glLinkProgram(name);

    GLint linked = GL_FALSE;
    gl->glGetProgramiv(name, GL_LINK_STATUS, &linked);
    if (linked) {
        gl->glDetachShader(name, vertex);
        if (fragment) {
            gl->glDetachShader(name, fragment);
        }
        return;
    }
    GLint length = 0;
    gl->glGetProgramiv(name, GL_INFO_LOG_LENGTH, &length);
    QByteArray log(length + 1, '\0');
    gl->glGetProgramInfoLog(name, length, nullptr, log.data());
    host_log_file_error("Link Program: %i - %s", index, log.constData());
    qDebug() << "Link Program:" << index;
    qDebug() << log.constData();
}

// Texture units, binding points and the places of the uniforms that the frame sets.
void ShaderPrograms::setUpProgram(Gl *gl, int index)
{
    // glUniform1i writes to the program in use, so this one must be current before its samplers
    // are set.
    useProgram(gl, index);
    const uint32_t name = programs[index];
    for (const SamplerUnit &sampler : SAMPLER_UNITS) {
        if (sampler.program == index) {
            gl->glUniform1i(gl->glGetUniformLocation(name, sampler.name), sampler.unit);
        }
    }
    for (const BlockBinding &block : BLOCK_BINDINGS) {
        const GLuint place = gl->glGetUniformBlockIndex(name, block.name);
        // Each program is asked for all the blocks, and those it does not use answer
        // GL_INVALID_INDEX.
        if (place != GL_INVALID_INDEX) {
            gl->glUniformBlockBinding(name, place, block.point);
        }
    }
    for (int slot = 0; slot < UNIFORM_SLOT_COUNT; slot++) {
        if (UNIFORM_SLOTS[slot].program == index) {
            uniforms[slot] = gl->glGetUniformLocation(name, UNIFORM_SLOTS[slot].name);
            if (uniforms[slot] == -1) {
                host_log_file_error("Uniform location not found %i-%s", slot, UNIFORM_SLOTS[slot].name);
            }
        }
    }
    // These locations are outside UNIFORM_SLOTS, so a missing one stays -1 without a log entry.
    if (index == PROGRAM_BLUR) {
        blurTex = gl->glGetUniformLocation(name, "tex");
        blurTexOffset = gl->glGetUniformLocation(name, "texOffset");
        blurHorizontal = gl->glGetUniformLocation(name, "horizontal");
    } else if (index == PROGRAM_LINE) {
        lineTextured = gl->glGetUniformLocation(name, "textured");
    } else if (index == PROGRAM_WIRE_LINE) {
        wireLineTextured = gl->glGetUniformLocation(name, "textured");
    }
}
