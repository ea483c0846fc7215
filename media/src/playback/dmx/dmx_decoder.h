// The road from the DMX input to the layers: every 30 ms it shares out the levels of one universe.
//
//   channel 1 on: output layer, text layer, media layers 1 to 8, with 50 channels each
//   quick mode:   7 channels from the configured one on
#pragma once

#include "media/src/playback/dmx/layer_personality.h"
#include "media/src/base/time_source.h"

#include <QObject>
#include <atomic>
#include <memory>
#include <vector>

class Configuration;
class DmxRawBlock;
class LayerController;

class DMXDecoder : public QObject
{
    Q_OBJECT

public:
    static constexpr int TEXT_SLOT = 8; // 0 to 7 are the media layers. The quick mode uses the first
    static constexpr int OUTPUT_SLOT = 9;
    static constexpr int SLOT_COUNT = 10;

    // The clock tells the controllers when their levels came.
    DMXDecoder(const Configuration *configuration, TimeSource *clock);
    ~DMXDecoder() override;

    // Takes over the personality and the controller, and deletes those before. Only after `unbuild` and
    // before `build`.
    void setLayer(int index, LayerPersonality *personality, LayerController *controller);
    void setControllerEnabled(int index, bool on);
    LayerPersonality *personality(int index) const;

    // The layers that are decoded. Each of them needs a personality; its controller may join later.
    void build();
    void unbuild(); // only call this while nothing is decoded

    void decode();

    std::atomic<bool> enabled{false};
    uint32_t lastReceiveMark = 0;

public slots:
    void onReadDmx(); // a pass of the engine, then one of the decoder

signals:
    void gotData(bool differs); // packets came, with other levels than before

private:
    struct LayerSlot {
        LayerPersonality *personality = nullptr;
        LayerController *controller = nullptr;
    };
    struct Link {
        LayerPersonality *personality;
        std::unique_ptr<DmxRawBlock> levels;
        LayerController *controller;
    };

    bool pollReceiveMark();
    void noteSilence(bool received, TimeSource::TimeMs now);
    bool readWindow(); // whether the levels have changed

    static constexpr int WINDOW_SIZE = 512;

    const Configuration *configuration;
    TimeSource *clock;
    IDMXValue::channel dmxWindow[WINDOW_SIZE];
    TimeSource::TimeMs lastReceived = 0; // 0: nothing yet
    bool isSilent = false;               // no levels have come for long
    LayerSlot layerSlots[SLOT_COUNT];
    bool quickMode = false;  // `links` are those of the quick mode. The setting may be ahead of them
    std::vector<Link> links; // in the order of their channels
};
