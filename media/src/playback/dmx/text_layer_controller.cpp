#include "media/src/playback/dmx/text_layer_controller.h"

#include "engine/foundation/host/logger.h"
#include "media/src/render/text/text_layer.h"

TextLayerController::TextLayerController(TextLayer *textLayer, const MediaLibrary *library)
    : textLayer(textLayer), text(library, [this](bool hasCome) {
          if (hasCome)
              loadText();
      })
{
    personality.position.bindGeometry(textLayer->geometry);
}

// A cue's new text comes after what shapes it: it is measured once, and starts to scroll its own way.
void TextLayerController::dmxChanged(const QByteArray &levels)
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
    if (p.direction.isChanged() || p.speed.isChanged())
        textLayer->scroller.setSpeedAndDirection(p.direction.value, p.speed.value);
    if (p.loop.isChanged())
        textLayer->scroller.setLoopMode(p.loop.value);
    if (p.folder.isChanged() || p.file.isChanged())
        loadText();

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

void TextLayerController::loadText()
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Text layer %d/%d", int(personality.folder.value),
                   int(personality.file.value));
    textLayer->setTextFile(text.choose(personality.folder.value, personality.file.value));
}

void TextLayerController::libraryChanged()
{
    text.look();
}
