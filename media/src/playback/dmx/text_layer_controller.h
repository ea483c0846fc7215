// Applies the channels of the text layer to it.
#pragma once

#include "media/src/playback/dmx/cue_file.h"
#include "media/src/playback/dmx/layer_controller.h"
#include "media/src/playback/dmx/text_layer_personality.h"

class TextLayer;

class TextLayerController : public LayerController
{
    Q_OBJECT

public:
    TextLayerController(TextLayer *textLayer, const MediaLibrary *library); // neither goes before it

    void dmxChanged(const QByteArray &levels) override;
    void libraryChanged() override;

private:
    void loadText();

    TextLayer *const textLayer;
    CueFile text;
    TextLayerPersonality personality;
};
