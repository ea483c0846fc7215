/*
 * Draws cached icons into a given area, and prepares framed variants of their pictures. Both
 * public paint functions go through paint(), which checks the entry, locks the cache, loads a
 * picture that is still missing and draws the background. It then calls back for the part in which
 * they differ: one lets QIcon fit the picture, the other scales it to the height itself.
 */
#include "engine/personality/icons/icons.h"

#include "engine/show/settings/options.h"

#include <QPainter>

void icon_make_framed(QIcon *icon)
{
    // Pictures for the disabled mode mean that the frames were added before, so a second call
    // changes nothing.
    if (!icon->availableSizes(QIcon::Disabled).isEmpty())
        return;
    for (const QSize &size : icon->availableSizes(QIcon::Normal)) {
        QPixmap pixmap = icon->pixmap(size, QIcon::Normal);
        QPainter painter(&pixmap);
        // A one-pixel outline reaches one pixel past the given size. With 63 for a width of 64 it
        // covers columns 0 to 63 and stays inside.
        painter.drawRect(0, 0, size.width() - 1, size.height() - 1);
        // The painter must let go of the pixmap before the icon takes it.
        painter.end();
        icon->addPixmap(pixmap, QIcon::Disabled);
    }
}

void icon_entry_make_framed(IconCacheEntry *entry)
{
    icon_make_framed(&entry->image);
    icon_make_framed(&entry->second_image);
}

// The width follows the picture's proportions: 128 x 64 at height 32 becomes 64 x 32. An icon that
// names no sizes is asked for a square of the wanted height.
static QPixmap scaled_to_height(const QIcon &icon, int height, QIcon::Mode mode)
{
    const QSize size = icon.availableSizes().value(0, QSize(height, height));
    return icon.pixmap(size, mode).scaledToHeight(height, Qt::SmoothTransformation);
}

static void draw_disc(QPainter *painter, const QRect &area, bool highlight)
{
    // With highlight the outline is as black as the disc and can't be told from it.
    painter->setPen(QPen(highlight ? Qt::black : Qt::white, 1));
    painter->setBrush(Qt::black);
    painter->drawEllipse(area.adjusted(1, 1, -1, -1));
}

static void draw_centred_pixmap(QPainter *painter, const QRect &area, const QPixmap &pixmap)
{
    QRect place = pixmap.rect();
    place.moveCenter(area.center());
    painter->drawPixmap(place.topLeft(), pixmap);
}

// What both ways of painting share. `draw` gets the area and draws on it.
template <typename Draw>
static int paint(QPainter *painter, const QRect &area, IconCacheEntry *entry, bool highlight, bool styled,
                 Draw draw)
{
    // An id of 0 counts as no icon. From here on the result is 1, even when the picture can't be
    // loaded.
    if (!option_icon_size || !entry || !entry->id)
        return 0;
    // Held until the drawing is done, because `draw` still reads the entry's images.
    const IconLock lock = icon_cache_lock();
    if (entry->image.isNull())
        icon_load_file(entry, true);
    if (entry->image.isNull())
        return 1;
    // The pen, brush and render hint set below must not leak into the caller's painting.
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    if (!styled)
        painter->fillRect(area, Qt::black);
    else if (entry->circular)
        draw_disc(painter, area, highlight);
    draw(area);
    painter->restore();
    return 1;
}

int icon_paint(QPainter *painter, const QPoint &position, int width, int height, IconCacheEntry *entry,
               bool highlight, bool styled, QIcon::Mode mode)
{
    return paint(painter, {position, QSize(width, height)}, entry, highlight, styled, [&](const QRect &area) {
        // `mode` reaches only styled circular icons, which is where the framed variant can appear.
        if (styled && entry->circular)
            entry->image.paint(painter, area, Qt::AlignCenter, mode);
        else if (styled && highlight && !entry->second_image.isNull())
            entry->second_image.paint(painter, area);
        else
            entry->image.paint(painter, area);
    });
}

int icon_paint_scaled(QPainter *painter, const QPoint &position, int width, int height, IconCacheEntry *entry,
                      bool highlight, bool styled, QIcon::Mode mode)
{
    return paint(painter, {position, QSize(width, height)}, entry, highlight, styled, [&](const QRect &area) {
        const QPixmap scaled =
            scaled_to_height(entry->image, height, styled && entry->circular ? mode : QIcon::Normal);
        if (!styled || entry->circular) {
            draw_centred_pixmap(painter, area, scaled);
            return;
        }
        painter->setPen(Qt::NoPen);
        // A styled icon that isn't circular is shown as an ellipse in the colour of its middle
        // pixel, not as a picture.
        painter->setBrush(scaled.toImage().pixelColor(scaled.rect().center()));
        painter->drawEllipse(area);
    });
}
