/*
 * Puts the names of the held modifiers in a fixed order before the key's portable name, as in
 * "Ctrl+S", and lets Qt parse the result.
 */
#include "media/src/shell/key_event_text.h"

#include <QKeyEvent>

QKeySequence keyEventText(const QKeyEvent &event)
{
    QString text;
    if (event.modifiers() & Qt::ShiftModifier)
        text += "Shift+";
    if (event.modifiers() & Qt::ControlModifier)
        text += "Ctrl+";
    if (event.modifiers() & Qt::AltModifier)
        text += "Alt+";
    if (event.modifiers() & Qt::MetaModifier)
        text += "Meta+";
    text += QKeySequence(event.key()).toString(QKeySequence::PortableText);
    return QKeySequence(text, QKeySequence::NativeText);
}
