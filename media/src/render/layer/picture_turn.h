// Phones store a photo as they were held, and say how it has to be turned. Films for television have pixels
// that aren't square.
#pragma once

#include <QGenericMatrix>
#include <QSize>

struct AVFrame;

QMatrix2x2 pictureTurn(const AVFrame &picture); // from the upright picture to the stored one, y downwards
QSize uprightSize(const AVFrame &picture);      // in square pixels
