// Applies the channels of the text layer to it.
#pragma once

#include "media/src/playback/dmx/layer_controller.h"
#include "media/src/playback/dmx/text_layer_personality.h"
#include "media/src/playback/layer/cue_file.h"

class MediaLibrary;
class TextLayer;

class TextLayerController : public LayerController
{
    Q_OBJECT

public:
    // The layer and the library must outlive the controller.
    TextLayerController(TextLayer *textLayer, const MediaLibrary *library);

    void dmxChanged(const QByteArray &levels) override;
    void libraryChanged() override;

private:
    QString textPath() const;
    void apply(const QByteArray &levels);

    TextLayer *const textLayer;
    const MediaLibrary *const library;
    CueFile text;
    TextLayerPersonality coming; // the newest levels: they tell which text to read before the cue is applied
    TextLayerPersonality personality;
    QByteArray newest;
};
