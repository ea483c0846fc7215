#pragma once

#include <QImage>

// An icon as beams and pictures use it: sides that compressed textures take, the first row at the bottom, and
// its black parts transparent. Null when there is no picture.
QImage iconTextureImage(const QImage &icon);
