// An OpenGL 3.3 context without a window, current while it lives. It notes each error and warning.
#pragma once

#include <QGuiApplication>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QOpenGLDebugLogger>
#include <QOpenGLFunctions_3_3_Core>
#include <QStringList>

// The logger depends on a debug context, so the option belongs to the format from which the
// context is made.
inline QSurfaceFormat debugFormat()
{
    QSurfaceFormat format;
    format.setVersion(3, 3);
    format.setProfile(QSurfaceFormat::CoreProfile);
    format.setOption(QSurfaceFormat::DebugContext);
    return format;
}

// Notes the errors and warnings of the current context.
inline void noteMessages(QOpenGLDebugLogger &logger, QStringList &messages)
{
    logger.initialize();
    QObject::connect(&logger, &QOpenGLDebugLogger::messageLogged,
                     [&messages](const QOpenGLDebugMessage &message) {
                         // Notifications are left out, so a test can expect an empty list.
                         if (message.severity() != QOpenGLDebugMessage::NotificationSeverity) {
                             messages.append(message.message());
                         }
                     });
    // Synchronous logging delivers a message within the GL call that caused it, so the list is up
    // to date on the next line.
    logger.startLogging(QOpenGLDebugLogger::SynchronousLogging);
}

class GlContext
{
public:
    GlContext()
    {
        context.setFormat(debugFormat());
        context.create();
        // The surface takes the format that the context really got, since makeCurrent() needs the
        // two to be compatible.
        surface.setFormat(context.format());
        surface.create();
        context.makeCurrent(&surface);
        gl = context.versionFunctions<QOpenGLFunctions_3_3_Core>();
        gl->initializeOpenGLFunctions();
        // Has to follow makeCurrent(), because the logger attaches itself to the current context.
        noteMessages(logger, messages);
    }

    QOpenGLFunctions_3_3_Core *operator->() const { return gl; }
    operator QOpenGLFunctions_3_3_Core *() const { return gl; }

    // Declared before the logger and so destroyed after it: the logger's slot writes into this
    // list.
    QStringList messages;

private:
    QOffscreenSurface surface;
    QOpenGLContext context;
    QOpenGLDebugLogger logger;
    QOpenGLFunctions_3_3_Core *gl;
};
