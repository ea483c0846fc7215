/*
 * Draws many output areas into one shared frame buffer and brings the pixels back without waiting
 * for the graphics card. The constructor gives each area a place on the sheet, and render draws
 * the children once per area with that place as the viewport. finish starts a copy into a pixel
 * buffer, guarded by a fence. A later finish or areaImage moves the copy into picture once the
 * fence has passed, so the images handed out can be older than the last drawing.
 */
#include "media/src/render/output/pixmap_sheet.h"

#include "media/src/render/gl/render_context.h"

#include <QOpenGLContext>
#include <QOpenGLExtraFunctions>
#include <QOpenGLFramebufferObject>
#include <algorithm>

static bool is_tall(const PixmapGeometry &area)
{
    return area.fixtureHeight > area.fixtureWidth;
}

// Wide and tall areas get separate sheets, because layOut packs a whole sheet either in rows or in
// columns. Square areas count as wide. An empty group gets no sheet, as layOut needs at least one
// part.
std::vector<std::unique_ptr<PixmapSheet>> PixmapSheet::sheetsFor(const LayerContext &layerContext,
                                                                 const std::vector<PixmapGeometry> &areas)
{
    std::vector<PixmapGeometry> wide, tall;
    std::partition_copy(areas.begin(), areas.end(), std::back_inserter(tall), std::back_inserter(wide),
                        is_tall);
    std::vector<std::unique_ptr<PixmapSheet>> sheets;
    for (const auto &group : {wide, tall}) {
        if (!group.empty())
            sheets.push_back(std::make_unique<PixmapSheet>(layerContext, group));
    }
    return sheets;
}

PixmapSheet::PixmapSheet(const LayerContext &layerContext, const std::vector<PixmapGeometry> &areas)
    : layer(LayerContext::copyNamed(layerContext, "pixel map"))
{
    for (const PixmapGeometry &area : areas)
        parts.push_back({area, area.matrix(), {}});
    // Has to come first: it finds the size that the picture, the frame buffer and the transfer
    // buffer share.
    layOut();
    picture = QImage(size, QImage::Format_RGB32);
    picture.fill(Qt::black);

    makeContextCurrent(layer);
    framebuffer = std::make_unique<QOpenGLFramebufferObject>(size, GL_TEXTURE_2D);
    transfer.create();
    transfer.setUsagePattern(QOpenGLBuffer::StreamRead);
    transfer.bind();
    transfer.allocate(int(picture.sizeInBytes()));
    transfer.release();
}

PixmapSheet::~PixmapSheet()
{
    makeContextCurrent(layer);
    if (QOpenGLContext *context = QOpenGLContext::currentContext(); context && transferred)
        context->extraFunctions()->glDeleteSync(transferred);
}

// Places the areas in rows, or tall areas in columns. The thickest come first, so that little room is lost
// beside them.
void PixmapSheet::layOut()
{
    const bool columns = is_tall(parts.front().area);
    const auto lying = [columns](const Part &part) {
        const QSize upright(part.area.fixtureWidth, part.area.fixtureHeight);
        // Tall areas are turned on their side, so the same packing serves both cases. place turns
        // them back.
        return columns ? upright.transposed() : upright;
    };
    std::ranges::stable_sort(parts, std::greater(), [&](const Part &part) { return lying(part).height(); });
    int row_length = 512;
    // A row is at least as long as the longest area, so an area at the start of a row fits.
    for (const Part &part : parts)
        row_length = std::max(row_length, lying(part).width());

    QPoint at;
    int next_row = 0;
    for (Part &part : parts) {
        const QSize area = lying(part);
        // Three areas of 200 by 10 show the break: the third would end at 600, beyond 512, so it
        // goes to x 0 and y 10. The sheet becomes 400 by 20.
        if (at.x() + area.width() > row_length)
            at = {0, next_row};
        next_row = std::max(next_row, at.y() + area.height());
        part.place = columns ? QRect({at.y(), at.x()}, area.transposed()) : QRect(at, area);
        at.rx() += area.width();
        size = size.expandedTo({part.place.right() + 1, part.place.bottom() + 1});
    }
}

// ---- Drawing ---------------------------------------------------------------------------------------------

void PixmapSheet::render(const QMatrix4x4 &matrix, SequenceNumber sequence)
{
    prepare();
    QOpenGLFunctions *gl = QOpenGLContext::currentContext()->functions();
    for (const Part &part : parts) {
        gl->glViewport(part.place.x(), part.place.y(), part.place.width(), part.place.height());
        renderChildren(part.matrix * matrix, sequence);
    }
    finish();
}

void PixmapSheet::prepare()
{
    framebuffer->bind();
    QOpenGLContext::currentContext()->functions()->glClear(GL_COLOR_BUFFER_BIT);
}

void PixmapSheet::finish()
{
    fetchPicture(); // fetches the last picture, if nobody has asked for it yet
    // A busy graphics card may still be copying the last picture. If that were dropped each time, no picture
    // would ever arrive.
    if (!transferred)
        startTransfer();
    // Released last, since startTransfer reads from the bound frame buffer.
    framebuffer->release();
}

void PixmapSheet::startTransfer()
{
    QOpenGLExtraFunctions *gl = QOpenGLContext::currentContext()->extraFunctions();
    transfer.bind();
    // With the transfer buffer bound, the null pointer means offset 0 in that buffer, and the call
    // needn't wait for the pixels. The fence tells when they have arrived.
    gl->glReadPixels(0, 0, size.width(), size.height(), GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, nullptr);
    transfer.release();
    transferred = gl->glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
}

void PixmapSheet::blitTo(QOpenGLFramebufferObject *target) const
{
    for (const Part &part : parts) {
        const QRect rect = PixmapGeometry::flipVertically(part.area.rectIn(target->size()), target->height());
        // place already counts rows as the frame buffer does, so only the target rectangle is
        // flipped.
        QOpenGLFramebufferObject::blitFramebuffer(target, rect, framebuffer.get(), part.place);
    }
}

// ---- Fetching --------------------------------------------------------------------------------------------

void PixmapSheet::fetchPicture()
{
    QOpenGLContext *context = QOpenGLContext::currentContext(); // none while the window has no surface
    if (!transferred || !context)
        return;
    QOpenGLExtraFunctions *gl = context->extraFunctions();
    // A timeout of 0 only asks for the state. If the copy is still running, picture keeps its old
    // contents and a later call tries again.
    if (gl->glClientWaitSync(transferred, GL_SYNC_FLUSH_COMMANDS_BIT, 0) == GL_TIMEOUT_EXPIRED)
        return;
    // Clearing transferred lets the next finish start another transfer, even if mapping the buffer
    // fails below.
    gl->glDeleteSync(std::exchange(transferred, nullptr));
    transfer.bind();
    if (const auto *row = static_cast<const uchar *>(transfer.map(QOpenGLBuffer::ReadOnly))) {
        // OpenGL delivers the bottom row first, and QImage keeps the top row first, so the rows
        // are filled in from the end.
        for (int y = size.height() - 1; y >= 0; --y, row += picture.bytesPerLine())
            std::copy_n(row, picture.bytesPerLine(), picture.scanLine(y));
        transfer.unmap();
    }
    transfer.release();
}

static bool is_same_area(const PixmapGeometry &a, const PixmapGeometry &b)
{
    return a.fixtureWidth == b.fixtureWidth && a.fixtureHeight == b.fixtureHeight &&
           qFuzzyCompare(a.left, b.left) && qFuzzyCompare(a.top, b.top) && qFuzzyCompare(a.width, b.width) &&
           qFuzzyCompare(a.height, b.height);
}

QImage PixmapSheet::areaImage(const PixmapGeometry &area)
{
    const auto part =
        std::ranges::find_if(parts, [&](const Part &known) { return is_same_area(known.area, area); });
    // An area that isn't on this sheet gives a null image.
    if (part == parts.end())
        return {};
    if (transferred) {
        makeContextCurrent(layer);
        fetchPicture();
    }
    // picture was turned over when it was fetched, so the place has to be flipped too: rows 0 to 9
    // of a sheet 100 high are rows 90 to 99 here.
    return picture.copy(PixmapGeometry::flipVertically(part->place, size.height()));
}
