// Tells users and the log what OpenGL offers. Each text is some lines of the About box.
#pragma once

#include <QString>

class QOpenGLFunctions_3_3_Core;
class QSurfaceFormat;

namespace Vis
{

QString requestedFormatReport(const QSurfaceFormat &format);
QString surfaceReport(const QSurfaceFormat &format);
QString contextReport(QOpenGLFunctions_3_3_Core *gl);
QString limitsReport(QOpenGLFunctions_3_3_Core *gl);
QString waitTimeoutReport(QOpenGLFunctions_3_3_Core *gl);

} // namespace Vis
