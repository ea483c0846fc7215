#include "media/src/render/layer/picture_turn.h"

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/mathematics.h>
}

#include <cmath>

static const int32_t *display_matrix(const AVFrame &picture)
{
    const AVFrameSideData *data = av_frame_get_side_data(&picture, AV_FRAME_DATA_DISPLAYMATRIX);
    return data && data->size >= 9 * sizeof(int32_t) ? reinterpret_cast<const int32_t *>(data->data)
                                                     : nullptr;
}

// Only quarter turns, with or without a flip. Others would need a larger picture.
QMatrix2x2 pictureTurn(const AVFrame &picture)
{
    QMatrix2x2 turn;
    const int32_t *matrix = display_matrix(picture);
    if (!matrix)
        return turn;
    constexpr float ONE = 1 << 16;
    const float values[] = {std::round(float(matrix[0]) / ONE), std::round(float(matrix[1]) / ONE),
                            std::round(float(matrix[3]) / ONE), std::round(float(matrix[4]) / ONE)};
    const QMatrix2x2 found(values);
    return found * found.transposed() == QMatrix2x2() ? found : turn;
}

// No camera makes pixels four times as wide as high. A damaged shape would leave a line of the picture.
static bool is_shape(const AVRational &pixel)
{
    const double shape = pixel.den > 0 ? av_q2d(pixel) : 0;
    return shape >= 0.25 && shape <= 4;
}

QSize uprightSize(const AVFrame &picture)
{
    QSize size(picture.width, picture.height);
    if (const AVRational pixel = picture.sample_aspect_ratio; is_shape(pixel))
        size.setWidth(int(av_rescale(size.width(), pixel.num, pixel.den)));
    return pictureTurn(picture)(0, 0) == 0 ? size.transposed() : size;
}
