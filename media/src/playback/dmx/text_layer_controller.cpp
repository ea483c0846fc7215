/*
 * Turns the text layer's DMX levels into calls on the layer, and holds a cue back while its text
 * is being read. Levels are decoded twice: first into `coming`, which tells the file to read, then
 * into `personality`, whose changes go to the layer. The function that brings the text applies the
 * newest levels itself, so both show up together.
 */
#include "media/src/playback/dmx/text_layer_controller.h"

#include "engine/foundation/host/logger.h"
#include "media/src/library/media_library.h"
#include "media/src/render/text/text_file.h"
#include "media/src/render/text/text_layer.h"

TextLayerController::TextLayerController(TextLayer *textLayer, const MediaLibrary *library)
    : textLayer(textLayer), library(library), text([this](const QString &path) -> CueFile::Use {
          return [this, words = readTextFile(path)] {
              apply(newest); // font, lines and direction come before the text, which is measured by them
              this->textLayer->setText(words);
          };
      })
{
    // Only `personality` is bound: decoding into `coming` must not move the text before its cue is
    // applied.
    personality.position.bindGeometry(textLayer->geometry);
}

// A cue's text and all else of it are seen together, unless the text's disk takes long.
void TextLayerController::dmxChanged(const QByteArray &levels)
{
    constexpr int longest = 100; // ms
    // Stored before the text is chosen, because the text's function applies what is newest when it
    // runs, not the levels that chose the file.
    newest = levels;
    coming.decode(levels);
    if (coming.folder.isChanged() || coming.file.isChanged()) {
        if (Logger::isEnabled(LEVEL_DEBUG))
            log_printf(LEVEL_DEBUG, "Text layer %d/%d", int(coming.folder.value), int(coming.file.value));
        text.choose(textPath());
    }
    if (!text.isAwaited(longest))
        apply(levels);
}

void TextLayerController::apply(const QByteArray &levels)
{
    personality.decode(levels);
    const TextLayerPersonality &p = personality;
    if (p.position.isChanged())
        textLayer->geometryChanged();
    if (p.lines.isChanged())
        textLayer->setVerticalLines(int(p.lines.value));
    if (p.border.isChanged())
        textLayer->setBorder(p.border.value);
    if (p.font.isChanged())
        textLayer->setFont(int(p.font.value));
    // The scroller takes both values in one call, so a change of either sends both.
    if (p.direction.isChanged() || p.speed.isChanged())
        textLayer->scroller.setSpeedAndDirection(p.direction.value, p.speed.value);
    if (p.loop.isChanged())
        textLayer->scroller.setLoopMode(p.loop.value);
    if (p.intensity.isChanged())
        textLayer->setIntensity(p.intensity.value);
    if (const auto &c = p.colour; c.isChanged())
        textLayer->setColours(c.red.value, c.green.value, c.blue.value, c.backgroundRed.value,
                              c.backgroundGreen.value, c.backgroundBlue.value,
                              c.backgroundTransparency.value);
    if (p.scrollChar.isChanged() || p.scrollLine.isChanged() || p.scrollTime.isChanged())
        textLayer->scroller.scrollTo(p.scrollChar.value, p.scrollLine.value, p.scrollTime.value);
    personality.values.clearChanged();
}

QString TextLayerController::textPath() const
{
    // Asks `coming`, since `personality` may still hold the previous cue's file while a text is
    // awaited.
    return library->filePath(coming.folder.value, coming.file.value);
}

void TextLayerController::libraryChanged()
{
    text.follow(textPath());
}
