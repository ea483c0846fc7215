/*
 * Builds a dark palette and sets it again whenever something else changes the application's.
 * keep_palette needs the application object, which sends the signal and also owns the connection.
 */
#include "engine/foundation/host/dark_palette.h"

#include <QApplication>
#include <utility>

QPalette darkPalette()
{
    const QColor text(0xd8, 0xd8, 0xd8), faint(0x80, 0x80, 0x80);
    QPalette palette(QColor(0x30, 0x30, 0x30), QColor(0x22, 0x22, 0x22)); // with the shades for frames
    palette.setColor(QPalette::Base, QColor(0x0c, 0x0c, 0x0c));
    palette.setColor(QPalette::AlternateBase, QColor(0x25, 0x25, 0x25));
    palette.setColor(QPalette::Highlight, QColor(0x2f, 0x65, 0x9a));
    palette.setColor(QPalette::HighlightedText, Qt::white);
    palette.setColor(QPalette::ToolTipBase, QColor(0x3c, 0x3c, 0x3c));
    palette.setColor(QPalette::Link, QColor(0x7a, 0xb4, 0xf0));
    for (const auto role :
         {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::ToolTipText})
        palette.setColor(role, text);
    // setColor without a group has set all groups, so the disabled colours must come after it.
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, faint);
    return palette;
}

void keep_palette(const QPalette &palette)
{
    QApplication::setPalette(palette);
    QObject::connect(qApp, &QGuiApplication::paletteChanged, qApp, [palette, isOurs = false]() mutable {
        // Setting the palette can emit the signal again from within this handler. The inner call
        // finds the flag set and does nothing, which ends the recursion.
        if (!std::exchange(isOurs, true)) {
            QApplication::setPalette(palette);
            isOurs = false;
        }
    });
}
