// "pixmaps.csv": an area of the output a line, or a comment behind "#".
//
//   universe, channel offset, pixels across, pixels down, left, top, width, height
//   2,0,200,1,0,0,1,0.05
//
// The last four are parts of the output, from its top left corner.
#pragma once

#include "media/src/render/output/pixmap_user.h"

// Each area is drawn for every frame, and each universe sent every 30 ms.
constexpr int MAX_PIXMAP_AREAS = 1024;
constexpr unsigned MAX_PIXMAP_PIXELS = 512 * 170; // of all areas together
constexpr unsigned MAX_PIXMAP_SIDE = 8192;        // what graphics cards can draw into

// A line with a value out of its range is logged and left out. A missing file has no areas; one that asks for
// more than the limits is logged and has none either.
QList<PixmapArea> readPixmapFile(const QString &path);
