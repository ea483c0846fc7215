/*
 * Builds frames from plain pixel bytes for the drawing tests, and compares colours. pictureFrame
 * copies the bytes into an FFmpeg buffer with the wanted row alignment, and colourFrame uses it
 * for a single pixel. turnUpsideDown changes how a finished frame lies in memory, but not the
 * picture it describes.
 */
#include "tests/support/media/drawing.h"

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/imgutils.h>
#include <libavutil/pixdesc.h>
}

#include <algorithm>
#include <cstring>

int colourDistance(QRgb a, QRgb b)
{
    return std::max(
        {std::abs(qRed(a) - qRed(b)), std::abs(qGreen(a) - qGreen(b)), std::abs(qBlue(a) - qBlue(b))});
}

Frame pictureFrame(const QByteArray &pixels, int pixelFormat, QSize size, int alignment)
{
    const auto format = AVPixelFormat(pixelFormat);
    AVFrame *picture = allocFrame();
    picture->format = format;
    picture->width = size.width();
    picture->height = size.height();
    av_frame_get_buffer(picture, alignment);
    // The padding keeps this value after the copy, so a renderer that reads beyond the end of a
    // row shows a wrong colour.
    for (const AVBufferRef *buffer : picture->buf) {
        if (buffer)
            memset(buffer->data, 0xcc, buffer->size);
    }
    uint8_t *planes[4];
    int rows[4];
    // Alignment 1 describes the source rows as unpadded. The copy then goes row by row, since the
    // line sizes of the two sides may differ.
    av_image_fill_arrays(planes, rows, reinterpret_cast<const uint8_t *>(pixels.constData()), format,
                         size.width(), size.height(), 1);
    av_image_copy(picture->data, picture->linesize, const_cast<const uint8_t **>(planes), rows, format,
                  size.width(), size.height());
    Frame frame(0, 0, FrameAction::CONTINUE, 1);
    frame.setFrame(picture);
    return frame;
}

Frame colourFrame(QColor colour)
{
    const char rgba[] = {char(colour.red()), char(colour.green()), char(colour.blue()), char(colour.alpha())};
    return pictureFrame(QByteArray(rgba, 4), AV_PIX_FMT_RGBA, {1, 1});
}

void turnUpsideDown(Frame &frame)
{
    AVFrame *picture = frame.frame.get();
    const AVPixFmtDescriptor *format = av_pix_fmt_desc_get(AVPixelFormat(picture->format));
    for (int plane = 0; plane < av_pix_fmt_count_planes(AVPixelFormat(picture->format)); ++plane) {
        // Rounds up for subsampled planes: 5 rows with a shift of 1 give -(-5 >> 1) = 3, where 5
        // >> 1 would lose the last one.
        const int rows = plane == 0 ? picture->height : -(-picture->height >> format->log2_chroma_h);
        const int lineSize = picture->linesize[plane];
        // The two indexes meet in the middle, so with an odd number of rows the middle one stays
        // in place.
        for (int top = 0, bottom = rows - 1; top < bottom; ++top, --bottom)
            std::swap_ranges(picture->data[plane] + top * lineSize,
                             picture->data[plane] + (top + 1) * lineSize,
                             picture->data[plane] + bottom * lineSize);
        // The top row now lies last in memory, so the plane starts there and steps backwards. With
        // 4 rows of 16 bytes the pointer moves by 48 and the line size becomes -16.
        picture->data[plane] += (rows - 1) * lineSize;
        picture->linesize[plane] = -lineSize;
    }
}
