// The data of the status display, and its texts.
#include "media/src/shell/hud/hud_layer.h"

#include "engine/foundation/host/logger.h"
#include "media/src/playback/dmx/layer_personality.h"

#include <QFontMetrics>
#include <QTime>

// showLayerDetail stops at this many rows and fitFont sizes the font for a table that has them, so
// a full table still fits the panel.
static constexpr int HUD_DETAIL_ROWS = 29;

HUDLayer::HUDLayer(const LayerContext &context) : Overlay(context, false)
{
    // The widths match those in detail_row_text, where the range is put together from 1 + 1 + 8
    // characters. Both lines come to 47 characters, so the headings stand over their columns;
    // fitFont also takes the panel's width from this text.
    headerLine = QString("%1 %2 %3 %4 %5")
                     .arg("Param", 10)
                     .arg("Raw", 8)
                     .arg("Range   ", 10)
                     .arg("Deflt", -5)
                     .arg("Value", -10);
    font.setStyleHint(QFont::TypeWriter, QFont::NoSubpixelAntialias);
    font.setBold(true); // thin strokes get lost over a picture
    fitFont();
}

// The largest font in which the longest table fits the panel.
void HUDLayer::fitFont()
{
    constexpr int widest_panel = 405;
    constexpr int table_room = 530;
    constexpr int table_rules = 9; // pixels for the table's lines and gaps
    bool fits = false;
    // Goes down from 19 pixels until width and height both fit; if no size does, the values for 1
    // pixel stay. For the height, 31 rows, 9 pixels and one spare line have to fit into 530, so a
    // line may be 16 pixels high: 32 * 16 + 9 = 521, while 17 would give 553.
    for (int pixels = 19; pixels >= 1 && !fits; --pixels) {
        font.setPixelSize(pixels);
        const QFontMetrics metrics(font);
        lineHeight = metrics.height();
        // A width that fits is kept while the loop goes on for the height, so the panel can end up
        // wider than the header needs in the final font.
        if (panelWidth == 0 || panelWidth > widest_panel) {
            textWidth = metrics.horizontalAdvance(headerLine);
            panelWidth = textWidth + 2 * MARGIN;
        }
        // Counted anew for each size, as a smaller font gets more characters into the kept width.
        // The lower limit of 1.0 prevents a division by zero.
        statusChars = int(textWidth / std::max(QFontMetricsF(font).horizontalAdvance('0'), 1.0));
        // The height of the table with its title and header.
        const int table = (HUD_DETAIL_ROWS + 2) * lineHeight + table_rules;
        if (Logger::isEnabled(LEVEL_WINDOWS))
            log_printf(LEVEL_WINDOWS, "Font %d, tw=%d, bw=%d bgChars=%d, dmxH=%d, dmxLimit=%d", pixels,
                       textWidth, panelWidth, statusChars, table, table_room - lineHeight);
        fits = panelWidth <= widest_panel && table <= table_room - lineHeight;
    }
}

void HUDLayer::updateEnabled()
{
    const bool was_enabled = isEnabled();
    setEnabled(hudMode != OFF || showPixmapOutlines);
    if (isEnabled() && !was_enabled)
        timeText = QTime::currentTime().toString(Qt::TextDate);
}

// ---- What the display is told ----------------------------------------------------------------------------

HUDLayerInfo *HUDLayer::layerInfo(int index)
{
    return index >= 0 && index < LAYER_COUNT ? &layers[size_t(index)] : nullptr;
}

void HUDLayer::setPlaybackStatus(LayerIndex index, const PlaybackStatus &status, float level)
{
    if (HUDLayerInfo *info = layerInfo(index)) {
        info->status = status;
        info->level = level;
    }
}

void HUDLayer::setAudioLevel(LayerIndex index, bool hasAudio, float left, float right)
{
    if (HUDLayerInfo *info = layerInfo(index)) {
        info->hasAudio = hasAudio;
        // Capped at the top alone, so that -1 still gets through as the sign for no level. A level
        // over 1 would draw the meter beyond the top of its box.
        info->audioLeft = std::min(left, 1.0f);
        info->audioRight = std::min(right, 1.0f);
    }
}

void HUDLayer::setMediaMode(LayerIndex index, MediaMode mode)
{
    if (HUDLayerInfo *info = layerInfo(index))
        info->mediaMode = mode;
}

void HUDLayer::setThumbnail(const QImage &thumbnail, LayerIndex index)
{
    if (HUDLayerInfo *info = layerInfo(index))
        info->thumbnail = thumbnail;
}

void HUDLayer::setInfoLine(unsigned index, const QString &text)
{
    if (index < infoLines.size())
        infoLines[index] = text;
}

void HUDLayer::setProgress(const QString &text, bool alert, const ProgressMessage &whole,
                           const ProgressMessage &part)
{
    progressText = text;
    progressAlert = alert;
    progressA = whole;
    progressB = part;
}

void HUDLayer::setVideoMode(TimingMode mode)
{
    videoModeText = QString("%1x%2@%3Hz").arg(mode.width).arg(mode.height).arg(mode.rate);
}

// ---- The selected layer ----------------------------------------------------------------------------------

bool HUDLayer::selectLayer(int index)
{
    selectedLayer = layerInfo(index) ? index : int(LAYER_NONE);
    return selectedLayer != LAYER_NONE;
}

const HUDLayerInfo *HUDLayer::selectedMedia() const
{
    // Tests the upper bound alone: selectedLayer must not be negative here, and LAYER_NONE must
    // not lie below MEDIA_LAYER_COUNT.
    if (selectedLayer >= MEDIA_LAYER_COUNT)
        return nullptr;
    const HUDLayerInfo &info = layers[size_t(selectedLayer)];
    return *info.status.name ? &info : nullptr;
}

// Positive widths align to the right, negative ones to the left. A range of 0 to 255 becomes
// "0-255" and five blanks; without a minimum, a blank replaces the dash and the columns stay in
// place.
static QString detail_row_text(const IDMXValue &value)
{
    return QString("%1 %2 %3%4%5 %6 %7")
        .arg(value.name(), 10)
        .arg(value.rawText(), 8)
        .arg(value.minText(), 1)
        .arg(value.minText().isEmpty() ? ' ' : '-')
        .arg(value.maxText(), -8)
        .arg(value.defaultText(), -5)
        .arg(value.valueText(), -10);
}

// Copies texts and states while it holds the mutex, so that painting can use the rows later
// without touching the personality. Values that are skipped don't count towards the row limit.
void HUDLayer::showLayerDetail(LayerPersonality &personality)
{
    clearLayerDetail();
    const QMutexLocker lock(&personality.mutex); // the DMX thread writes to the personality
    detailTitle = QString::fromUtf8(personality.values.name());
    QList<IDMXValue *> values;
    personality.values.collectLeaves(values);
    for (const IDMXValue *value : qAsConst(values)) {
        const std::string_view name = value->name();
        if (detailRows.size() < HUD_DETAIL_ROWS && !value->isReserved() && name != "Blend" &&
            name != "Transition")
            detailRows.append({detail_row_text(*value), value->ticksSinceChange(), value->isValid()});
    }
}

void HUDLayer::clearLayerDetail()
{
    detailTitle.clear();
    detailRows.clear();
}

static QString play_range_text(const HUDLayerInfo &info)
{
    // Frame 50 of a sound file is shown as 2.00 seconds, frame 50 of other media as 50.
    const auto place = [&info](uint32_t frame) {
        constexpr double sound_frames = 25; // sound is counted in 25 frames a second
        return info.mediaMode == MediaMode::AUDIO ? QString::number(frame / sound_frames, 'f', 2)
                                                  : QString::number(frame);
    };
    return QString("[%1-%2-%3]")
        .arg(place(info.status.start), place(info.status.current), place(info.status.end));
}

QString HUDLayer::statusLine(int length) const
{
    const QString rate = QString("FPS:%1").arg(frameRate, 2);
    const auto blanks = [](int count) { return QString(std::max(count, 0), ' '); };
    const HUDLayerInfo *info = selectedMedia();
    if (!info)
        return timeText + blanks(length / 2 - rate.size() / 2 - timeText.size()) + rate;

    const QString range = play_range_text(*info);
    // With a length of 47, a time of 8 characters, a rate of 6 and a range of 10, room is 23: 11
    // blanks go before the rate and 12 after it. If room is negative there are no blanks, and the
    // line is returned uncut.
    const int room = length - timeText.size() - rate.size() - range.size();
    const QString line = timeText + blanks(room / 2) + rate + blanks(room - room / 2) + range;
    if (line.size() > length && Logger::isEnabled(LEVEL_ERROR))
        log_printf(LEVEL_ERROR, "Too long : %d>%d rem was %d", line.size(), length, room);
    return line;
}
