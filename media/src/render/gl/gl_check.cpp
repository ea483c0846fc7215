/*
 * Drains OpenGL's queue of errors into the log and puts names to the codes. Both public checks go
 * through check() and differ only in the log level. glContextBroken() drains the queue as well but
 * logs nothing, so errors that wait when it is called don't show up in a later check.
 */
#include "media/src/render/gl/gl_check.h"

#include "engine/foundation/host/logger.h"

#include <QtGui/qopenglversionfunctions.h>
#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <cstdlib>

// A context that is lost reports errors forever.
static constexpr int MOST_ERRORS = 50;

static GLenum next_error()
{
    // Without a current context there is nothing to ask, and the answer of no error ends the
    // loops.
    QOpenGLContext *context = QOpenGLContext::currentContext();
    return context ? context->functions()->glGetError() : GLenum(GL_NO_ERROR);
}

static GLenum check(LogLevel level, unsigned check_id)
{
    GLenum error = next_error();
    for (int count = 0; error != GL_NO_ERROR && count < MOST_ERRORS; ++count) {
        if (Logger::isEnabled(level))
            log_printf(level, "%s [%u]", glErrorName(error), check_id);
        error = next_error();
    }
    return error;
}

GLenum glCheckError(const char *, int, unsigned checkId)
{
    return check(LEVEL_FATAL, checkId);
}

GLenum glCheckErrorWarn(const char *, int, unsigned checkId)
{
    return check(LEVEL_WARNING, checkId);
}

const char *glErrorName(GLenum code)
{
    constexpr const char *names[] = {
        "GL_INVALID_ENUM",
        "GL_INVALID_VALUE",
        "GL_INVALID_OPERATION",
        "GL_STACK_OVERFLOW",
        "GL_STACK_UNDERFLOW",
        "GL_OUT_OF_MEMORY",
        "GL_INVALID_FRAMEBUFFER_OPERATION",
    };
    // Codes below GL_INVALID_ENUM wrap round to a huge index, so one comparison covers both ends.
    // GL_INVALID_OPERATION gives 2.
    const unsigned index = code - GL_INVALID_ENUM;
    return index < std::size(names) ? names[index] : "<unknown>";
}

bool glContextBroken()
{
    for (int count = 0; count < MOST_ERRORS; ++count) {
        if (next_error() == GL_NO_ERROR)
            return false;
    }
    return true;
}

void initialiseOpenGL(QAbstractOpenGLFunctions &functions, int number)
{
    if (functions.initializeOpenGLFunctions())
        return;
    log_printf(LEVEL_FATAL, "OpenGL initialisation failed [%d]", number);
    std::exit(EXIT_FAILURE);
}
