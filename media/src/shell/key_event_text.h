#pragma once

#include <QKeySequence>

class QKeyEvent;

// The text of a pressed key with its modifiers, to compare with shortcuts and to log.
QKeySequence keyEventText(const QKeyEvent &event);
