#pragma once

#include <QImage>

// The picture of an engine icon, at most 512 × 512; null when there is none. Any thread.
QImage vis_icon_image(int iconId);
