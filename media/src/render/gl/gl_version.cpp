/*
 * Compares the number at the start of a driver's version text with 3.2 and, if it is lower,
 * explains that to the caller and the log.
 */
#include "media/src/render/gl/gl_version.h"

#include "engine/foundation/host/logger.h"

#include <QRegularExpression>

bool isOpenGlVersionSufficient(const QString &version, QString &error)
{
    const QString required = QString("%1.%2").arg(3).arg(2);
    const QRegularExpressionMatch match = QRegularExpression("^(\\d+\\.\\d+)").match(version);
    // Text that doesn't begin with such a number leaves the capture empty; toFloat makes 0 of it,
    // and it is refused.
    if (match.captured(1).toFloat() >= required.toFloat())
        return true;
    const QString need = QString("Vendrel needs OpenGL %1").arg(required);
    const bool known = !version.isEmpty();
    error = need + " or above.\n" +
            (known ? "The version detected is " + version + "." : QString("No version detected."));
    const QString line = need + (known ? ". Detected " + version : QString(". No version detected."));
    log_printf(LEVEL_FATAL, "%s", line.toUtf8().constData());
    return false;
}
