/*
 * Formats the requested and actual surface formats, the context's strings and some of its limits
 * as blocks of text for a report. The functions keep no state and don't depend on each other.
 * Those that take `gl` query the driver, so its context has to be current and the functions
 * initialised.
 */
#include "sceniva/shell/view/opengl_report.h"

#include <QOpenGLFunctions_3_3_Core>
#include <QSurfaceFormat>

namespace Vis
{

namespace
{

QString text(QOpenGLFunctions_3_3_Core *gl, GLenum name)
{
    // glGetString returns null on an error, and fromLatin1 makes an empty string of that.
    return QString::fromLatin1(reinterpret_cast<const char *>(gl->glGetString(name)));
}

} // namespace

QString requestedFormatReport(const QSurfaceFormat &format)
{
    return QString("Requested:\n  OpenGL v%1.%2\n  Depth Buffer: %3bit\n  Samples:%4\n")
        .arg(format.majorVersion())
        .arg(format.minorVersion())
        .arg(format.depthBufferSize())
        .arg(format.samples());
}

QString surfaceReport(const QSurfaceFormat &format)
{
    // The numbers go by the order of the arg() calls, not by position: the profile is the fifth
    // argument although it is printed before the depth.
    return QString("\n Surface:\n  OpenGL v%1.%2\n  Profile: %5\n  Depth Buffer: %3bit\n  Samples: %4\n")
        .arg(format.majorVersion())
        .arg(format.minorVersion())
        .arg(format.depthBufferSize())
        .arg(format.samples())
        .arg(format.profile() == QSurfaceFormat::CoreProfile ? "Core" : "Compatibility");
}

QString contextReport(QOpenGLFunctions_3_3_Core *gl)
{
    // All four strings go in with a single arg() call, so a percent sign in a driver's text can't
    // be taken for a place marker.
    return QString("\n Context:\n  GL: %1\n  GLSL: %2\n  Vendor: %3\n  Renderer: %4")
        .arg(text(gl, GL_VERSION), text(gl, GL_SHADING_LANGUAGE_VERSION), text(gl, GL_VENDOR),
             text(gl, GL_RENDERER));
}

QString limitsReport(QOpenGLFunctions_3_3_Core *gl)
{
    static constexpr struct {
        const char *name;
        GLenum limit;
    } rows[] = {
        {"GL_UNIFORM_BUFFER_OFFSET_ALIGNMENT", GL_UNIFORM_BUFFER_OFFSET_ALIGNMENT},
        {"GL_MAX_CLIP_PLANES", GL_MAX_CLIP_DISTANCES}, // its older name
        {"GL_MAX_CLIP_DISTANCES", GL_MAX_CLIP_DISTANCES},
        {"GL_MAX_COLOR_ATTACHMENTS", GL_MAX_COLOR_ATTACHMENTS},
        {"GL_MAX_FRAGMENT_UNIFORM_BLOCKS", GL_MAX_FRAGMENT_UNIFORM_BLOCKS},
        {"GL_MAX_UNIFORM_BLOCK_SIZE", GL_MAX_UNIFORM_BLOCK_SIZE},
        {"GL_MAX_UNIFORM_BUFFER_BINDINGS", GL_MAX_UNIFORM_BUFFER_BINDINGS},
        {"GL_MAX_VERTEX_UNIFORM_BLOCKS", GL_MAX_VERTEX_UNIFORM_BLOCKS},
        {"GL_MAX_VERTEX_UNIFORM_COMPONENTS", GL_MAX_VERTEX_UNIFORM_COMPONENTS},
    };
    QString report = " \n";
    for (const auto &row : rows) {
        // A failed query leaves the variable untouched, and the report then shows 0.
        GLint value = 0;
        gl->glGetIntegerv(row.limit, &value);
        report += QString("%1=%2  \n").arg(row.name).arg(value);
    }
    return report;
}

QString waitTimeoutReport(QOpenGLFunctions_3_3_Core *gl)
{
    // This limit is in nanoseconds and may not fit into 32 bits, so it can't be a row of
    // limitsReport.
    GLint64 value = 0;
    gl->glGetInteger64v(GL_MAX_SERVER_WAIT_TIMEOUT, &value);
    return QString("GL_MAX_SERVER_WAIT_TIMEOUT=%1  \n").arg(value);
}

} // namespace Vis
