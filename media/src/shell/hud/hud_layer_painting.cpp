// How the status display looks. The panel is filled from its top with the table, and from its bottom with the
// rest. Each step leaves the painter opaque.
#include "engine/foundation/text/text.h"
#include "media/src/playback/dmx/dmx_value.h"
#include "media/src/shell/hud/hud_layer.h"

#include <QPainter>

namespace
{
constexpr double PANEL_OPACITY = 0.666;
constexpr double DIMMED_OPACITY = 0.2; // the panel's opacity under the progress bars
constexpr QSize LOGO_SIZE(200, 58);
constexpr QSize TEST_CARD_SIZE(75, 50);
constexpr int BOX_SIZE = 50;
// A box and the gap of 5 pixels below it.
constexpr int BOX_ROW = 55;
constexpr int TOP_LEFT = Qt::AlignLeft | Qt::AlignTop;

// Paints a bar that is filled from the left or from the bottom. A value that isn't from 0 to 1 leaves it
// empty.
void paint_bar(QPainter &painter, const QRect &bar, const QColor &pen, const QColor &fill, float value,
               Qt::Orientation orientation)
{
    painter.setPen(pen);
    painter.drawRect(bar);
    // Written so that NaN, for which both comparisons are false, also gives an empty bar.
    // paintProgress passes -1 when there is no total.
    const float empty = value >= 0 && value <= 1 ? 1 - value : 1;
    // The outline covers one column and one row more than the size of the rectangle, so its inside
    // starts one pixel further in and is one pixel smaller each way.
    QRect filled = bar.adjusted(1, 1, 0, 0);
    // A level of 0.25 in a bar 50 high leaves out int(49 * 0.75) = 36 rows at the top and fills
    // the lower 13. At 0 the filled part has no height left and isn't painted.
    if (orientation == Qt::Horizontal)
        filled.adjust(0, 0, -int(float(bar.width() - 1) * empty), 0);
    else
        filled.adjust(0, int(float(bar.height() - 1) * empty), 0, 0);
    if (!filled.isEmpty())
        painter.fillRect(filled, fill);
}

void fill_translucent(QPainter &painter, const QRect &rect, const QColor &colour, double opacity)
{
    // Ends at full opacity whatever was set before, so a step that is dimmed can't go on dimmed
    // after this call.
    painter.setOpacity(opacity);
    painter.fillRect(rect, colour);
    painter.setOpacity(1);
}

// Paints the sound meters as two lines over the level bar.
void paint_meters(QPainter &painter, const QRect &box, const HUDLayerInfo &info, bool selected)
{
    constexpr float clipping = 0.95f;
    if (std::max(info.audioLeft, info.audioRight) > clipping)
        painter.setPen(selected ? Qt::yellow : Qt::white);
    else
        painter.setPen(selected ? Qt::darkYellow : Qt::black);
    // The level bar starts at box.right() + 3 with its outline, so the two meter lines take
    // exactly the two columns inside it.
    int x = box.right() + 4;
    for (const float level : {info.audioLeft, info.audioRight}) {
        // Level 1 reaches the row under the box's top edge, 0.5 starts 25 rows below the top, and
        // 0 leaves a single point at the bottom. Levels over 1 must have been capped before, as
        // setAudioLevel does.
        painter.drawLine(x, box.bottom(), x, box.top() + 1 + int((1 - level) * (BOX_SIZE - 2)));
        ++x;
    }
}
} // namespace

void HUDLayer::paint(QPainter &painter)
{
    // The panel is translucent: without this, each new picture would be laid over the last one.
    image.fill(Qt::transparent);
    if (showPixmapOutlines)
        paintPixmapOutlines(painter);
    if (hudMode == OFF)
        return;
    painter.setFont(font);
    const QRect inner = paintPanel(painter);
    paintDetail(painter, inner.topLeft());

    // From here the parts are stacked upwards: each step first moves the point up by the height of
    // what it paints next, so the order of the steps is the layout. Together they take 228 pixels
    // and one line height. A taller part takes room from the table, for which fitFont reckons with
    // a fixed 530 pixels.
    QPoint at(inner.left(), inner.bottom() - LOGO_SIZE.height());
    paintLogoAndInfo(painter, at);
    if (hasProgress())
        paintProgress(painter, at);
    at.ry() -= MARGIN + lineHeight;
    paintStatusLine(painter, at);
    at.ry() -= TEST_CARD_SIZE.height() + MARGIN;
    if (const HUDLayerInfo *info = selectedMedia())
        paintPosition(painter, at, textWidth - TEST_CARD_SIZE.width() - MARGIN, info->status);
    paintTestCard(painter, at + QPoint(textWidth - TEST_CARD_SIZE.width(), 0));
    at.ry() -= 2 * BOX_ROW;
    paintLayerBoxes(painter, at);

    painter.setPen(Qt::green);
    painter.drawRect(image.rect().adjusted(0, 0, -1, -1));
    // Sets a font of its own on the painter, so whatever is written in the table's font has to
    // come before it.
    if (!videoModeText.isEmpty())
        paintVideoMode(painter);
}

QRect HUDLayer::paintPanel(QPainter &painter) const
{
    // With an image 1280 wide and a panel of 405, room is 875: the panel starts at 875 on the
    // right, at 437 in the centre and at 0 on the left.
    const int room = image.width() - panelWidth;
    const QRect panel(hudMode == RIGHT    ? room
                      : hudMode == CENTRE ? room / 2
                                          : 0,
                      0, panelWidth, image.height());
    fill_translucent(painter, panel, Qt::black, PANEL_OPACITY);
    return panel.adjusted(MARGIN, MARGIN, -MARGIN, -MARGIN);
}

// Paints the table of the selected layer's values. A row lights up when its value changes, and fades.
void HUDLayer::paintDetail(QPainter &painter, QPoint at) const
{
    if (detailRows.isEmpty())
        return;
    // Draws a line and moves on by 3 pixels. Two of these and the 3 pixels under the title are the
    // 9 that fitFont counts as table_rules.
    const auto rule = [&] {
        painter.setPen(Qt::green);
        painter.drawLine(at + QPoint(0, 1), at + QPoint(textWidth - 1, 1));
        at.ry() += 3;
    };
    painter.setPen(Qt::green);
    painter.drawText(rowAt(at), TOP_LEFT, detailTitle);
    at.ry() += lineHeight + 3;
    painter.drawText(rowAt(at), TOP_LEFT, headerLine);
    at.ry() += lineHeight;
    rule();
    for (const HUDDetailRow &row : detailRows) {
        // Runs from 1 for a value that has just changed down to 0 at MAX_TICKS; older rows get no
        // background. The square makes the light fade quickly at first: halfway, the opacity is
        // 0.25.
        const double fresh = 1 - double(row.ticks) / IDMXValue::MAX_TICKS;
        if (fresh > 0)
            fill_translucent(painter, rowAt(at).adjusted(-2, 0, 2, 0),
                             row.valid ? Qt::darkGreen : Qt::darkRed, fresh * fresh);
        painter.setPen(row.valid ? Qt::green : Qt::red);
        painter.drawText(rowAt(at), TOP_LEFT, row.text);
        at.ry() += lineHeight;
    }
    rule();
}

void HUDLayer::paintLogoAndInfo(QPainter &painter, QPoint at) const
{
    painter.setOpacity(hasProgress() ? DIMMED_OPACITY : 1);
    painter.drawPixmap(QRect(at, LOGO_SIZE), logo);
    painter.setPen(Qt::green);
    QRect row = rowAt(at).adjusted(LOGO_SIZE.width() + 2 * MARGIN, 1, 0, 1);
    for (const QString &line : infoLines) {
        painter.drawText(row, TOP_LEFT, line);
        row.translate(0, lineHeight - 2);
    }
    painter.setOpacity(1);
}

void HUDLayer::paintProgress(QPainter &painter, QPoint at) const
{
    constexpr int indent = 25;
    const auto paint_one = [&](const QRect &row, const QString &text, const ProgressMessage &progress,
                               int gap) {
        painter.setPen(Qt::green);
        painter.drawText(row, Qt::AlignCenter, text);
        paint_bar(painter, QRect(row.left(), row.bottom() + gap, row.width(), 4), Qt::green, Qt::green,
                  progress.total ? float(progress.done) / float(progress.total) : -1, Qt::Horizontal);
    };
    const QRect row = rowAt(at).adjusted(indent, 0, -indent, 0);
    constexpr int gap = 3;
    paint_one(row, progressA.text, progressA, gap);
    // Once the whole job is done, its last part isn't shown any more.
    if (progressA.total != 0 && progressA.done == progressA.total)
        return;
    QString text = progressB.text;
    // Shortens in proportion to the measured width: 100 characters that take 690 pixels in a row
    // of 345 are cut to a length of 50.
    if (const int width = painter.fontMetrics().horizontalAdvance(text); width > row.width())
        text = text_elide(text, int(double(row.width()) * text.size() / width));
    paint_one(row.translated(0, lineHeight + 11), text, progressB, gap);
}

void HUDLayer::paintStatusLine(QPainter &painter, QPoint at) const
{
    const QString text = progressText.isEmpty()
                             ? statusLine(statusChars)
                             : timeText + ' ' + text_elide(progressText, statusChars - timeText.size() - 1);
    painter.fillRect(rowAt(at), progressAlert ? Qt::darkRed : Qt::green);
    painter.setPen(progressAlert ? Qt::red : Qt::black);
    painter.drawText(rowAt(at), TOP_LEFT, text);
}

// Paints the whole clip as a line, with markers for its start, its end and the frame that is shown.
void HUDLayer::paintPosition(QPainter &painter, QPoint at, int width, const PlaybackStatus &status) const
{
    // Also keeps count - 1 below from wrapping around, as the count is unsigned.
    if (status.count == 0)
        return;
    const QSize marker = startMarker.size();
    // Leaves out one marker's width, so that a marker at the last frame still ends within the
    // given width. The line itself starts half a marker further right, under the middle of the
    // markers.
    const int length = width - marker.width();
    // In a clip of 101 frames on a line of 300 pixels, frame 50 lies at 150. Frames past the end
    // count as the last one, and a clip with one frame divides by 1, not by 0.
    const auto offset = [&](uint32_t frame) {
        return int(double(std::min(frame, status.count - 1)) * length / std::max(status.count - 1, 1U));
    };
    painter.setPen(Qt::green);
    painter.drawRect(QRect(at + QPoint(marker.width() / 2, marker.height() + 1), QSize(length, 3)));
    const int start = offset(status.start), end = offset(status.end);
    constexpr int closest = 3; // markers that are nearer would hide one another
    // Lifts the start marker when the end is close: by 3 pixels if both are at the same place, by
    // 2 at a distance of 1, and not at all from 3 on.
    painter.drawPixmap(at + QPoint(start, std::clamp(end - start, 0, closest) - closest), startMarker);
    painter.drawPixmap(at + QPoint(end, 0), endMarker);
    painter.drawPixmap(at + QPoint(offset(status.current), marker.height() + 6), positionMarker);
    painter.drawText(QRect(at + QPoint(0, 2 * marker.height() + 7), QSize(width, lineHeight)),
                     Qt::AlignHCenter | Qt::AlignTop, QString::fromUtf8(status.name));
}

void HUDLayer::paintTestCard(QPainter &painter, QPoint at) const
{
    const QRect card(at, TEST_CARD_SIZE);
    painter.drawPixmap(card, testCard);
    painter.setPen(Qt::green);
    painter.drawRect(card.adjusted(0, 0, -1, 0));
}

// Paints a box for each layer: four media layers a row, and behind them the text in the first row and the
// output in the second.
void HUDLayer::paintLayerBoxes(QPainter &painter, QPoint at) const
{
    constexpr int per_row = 4;
    constexpr int box_width = BOX_SIZE + 6; // the width of a box with its bar
    // Spreads the width as if for six boxes with five gaps of at least 2 pixels: a width of 395
    // gives 56 + 11 = 67. Five columns are in use.
    const int pitch = box_width + std::max((textWidth - 6 * box_width) / 5, 2);
    for (int i = 0; i < LAYER_COUNT; ++i) {
        const bool media = i < MEDIA_LAYER_COUNT;
        // Media layer 5 comes to column 1 of the second row. paint leaves height for two rows, so
        // more than eight media layers would run into the status parts below.
        const int column = media ? i % per_row : per_row;
        const int row = media ? i / per_row : i - MEDIA_LAYER_COUNT;
        const QRect box(at + QPoint(column * pitch, row * BOX_ROW), QSize(BOX_SIZE, BOX_SIZE));
        paintLayerBox(painter, box, layers[size_t(i)], i == selectedLayer);
    }
}

void HUDLayer::paintLayerBox(QPainter &painter, const QRect &box, const HUDLayerInfo &info,
                             bool selected) const
{
    if (info.thumbnail.isNull())
        painter.fillRect(box, Qt::black);
    else
        painter.drawImage(box, info.thumbnail);
    const QColor pen = selected ? Qt::red : Qt::green;
    painter.setPen(pen);
    painter.drawRect(box);
    paint_bar(painter, QRect(box.right() + 3, box.top(), 3, BOX_SIZE), pen,
              selected ? Qt::darkRed : Qt::darkGreen, info.level, Qt::Vertical);
    // Has to be tested before the meters are painted: a level of -1 would put the line's end 97
    // pixels below the top of a box that is 50 high.
    if (info.hasAudio && (info.audioLeft == -1 || info.audioRight == -1))
        painter.drawPixmap(box, noAudio);
    else if (info.hasAudio)
        paint_meters(painter, box, info, selected);
}

void HUDLayer::paintVideoMode(QPainter &painter) const
{
    // Half of the free width, which is what a centred panel leaves on each side. The banner goes
    // to the right edge, or to the left one when the panel is on the right.
    const int room = (image.width() - panelWidth) / 2;
    const QRect banner((hudMode == RIGHT ? 0 : image.width() - room) + MARGIN, MARGIN, room - 2 * MARGIN, 60);
    fill_translucent(painter, banner, Qt::black, PANEL_OPACITY);
    QFont large("SansSerif");
    large.setPixelSize(45);
    large.setStretch(QFont::Condensed);
    painter.setFont(large);
    painter.setPen(Qt::green);
    painter.drawText(banner, Qt::AlignCenter, videoModeText);
}

void HUDLayer::paintPixmapOutlines(QPainter &painter) const
{
    painter.setPen(Qt::yellow);
    for (const PixmapArea &area : pixmapAreas)
        painter.drawRect(area.rectIn(image.size()).adjusted(0, 0, -1, -1));
}
