/*
 * Keeps the programs in a list with a count of users, and finds them by comparing both paths as
 * text. Acquiring a known pair only raises the count; releasing lowers it, and at 0 the entry goes
 * and the program with it. Nothing locks the list, so calls must not overlap.
 */
#include "media/src/render/gl/shader_program_cache.h"

#include "engine/foundation/host/logger.h"

#include <QOpenGLShaderProgram>
#include <algorithm>
#include <memory>
#include <string>
#include <vector>

namespace
{
struct CachedProgram {
    std::string vertexPath;
    std::string fragmentPath;
    // Held by pointer, so that the address given out stays valid when the list grows or loses
    // another entry.
    std::unique_ptr<QOpenGLShaderProgram> program;
    int users;
};
} // namespace

static std::vector<CachedProgram> programs;

static void add_stage(QOpenGLShaderProgram &program, QOpenGLShader::ShaderType type, const char *path)
{
    if (!program.addShaderFromSourceFile(type, path))
        log_printf(LEVEL_FATAL, "Shader error: %s", program.log().toUtf8().constData());
}

QOpenGLShaderProgram *acquireShaderProgram(const char *vertexPath, const char *fragmentPath)
{
    for (CachedProgram &cached : programs) {
        if (cached.vertexPath == vertexPath && cached.fragmentPath == fragmentPath) {
            ++cached.users;
            return cached.program.get();
        }
    }
    auto program = std::make_unique<QOpenGLShaderProgram>();
    add_stage(*program, QOpenGLShader::Vertex, vertexPath);
    add_stage(*program, QOpenGLShader::Fragment, fragmentPath);
    // A second fragment source in each program, whose functions the first can call. Qt links them
    // all at the first bind().
    add_stage(*program, QOpenGLShader::Fragment, ":/glsl/effects.frag");
    programs.push_back({vertexPath, fragmentPath, std::move(program), 1});
    return programs.back().program.get();
}

void releaseShaderProgram(QOpenGLShaderProgram *program)
{
    const auto cached = std::find_if(programs.begin(), programs.end(), [&](const CachedProgram &entry) {
        return entry.program.get() == program;
    });
    // A pointer that isn't in the list is ignored.
    if (cached != programs.end() && --cached->users <= 0)
        programs.erase(cached);
}
