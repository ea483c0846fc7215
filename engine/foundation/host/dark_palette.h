#pragma once

#include <QPalette>

// Colours for windows that stay open in a dark auditorium: light text on dark grey.
QPalette darkPalette();

// Sets the program's colours for good: KDE gives every program its own when the user changes its scheme.
void keep_palette(const QPalette &palette);
