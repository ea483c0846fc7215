#pragma once

#include <QPalette>

// Colours for windows that stay open in a dark auditorium: light text on dark grey.
QPalette darkPalette();
