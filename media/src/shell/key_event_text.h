#pragma once

#include <QKeySequence>

class QKeyEvent;

// A pressed key with its modifiers, to compare with shortcuts and to log.
QKeySequence keyEventText(const QKeyEvent &event);
