// Applies the channels of the output layer to the output window.
#pragma once

#include "media/src/playback/dmx/layer_controller.h"
#include "media/src/playback/dmx/output_layer_personality.h"
#include "media/src/playback/layer/cue_file.h"
#include "media/src/render/keystone/keystonable.h"

#include <QList>
#include <memory>

class MediaLibrary;
class VideoWindow;

class OutputLayerController : public LayerController
{
    Q_OBJECT

public:
    OutputLayerController(VideoWindow *window, const MediaLibrary *library);

    void dmxChanged(const QByteArray &levels) override;
    void libraryChanged() override;

    QList<std::shared_ptr<Keystonable>> keystoneTargets;

signals:
    void hud(uint control);        // the channel's value
    void tcOutputLayer(int layer); // the layer, from 1, whose time code the engine gets; 0: none

private:
    void sendKeystone();
    QString maskPath() const;
    void apply(const QByteArray &levels);

    VideoWindow *window;
    const MediaLibrary *const library;
    CueFile mask;
    // The newest levels: they tell which mask to read before the cue is applied.
    OutputLayerPersonality coming;
    OutputLayerPersonality personality;
    QByteArray newest;
    bool outOfDateWarned = false;
};
