#include "media/src/playback/dmx/media_layer_controller.h"

#include "media/src/library/media_library.h"
#include "media/src/base/layer_log.h"
#include "media/src/playback/layer/media_layer.h"

#include <utility>

MediaLayerController::MediaLayerController(const LayerContext &context, MediaLayer *layer,
                                           MediaLibrary *library)
    : layer(layer), library(library), tag(context.id), personality(context)
{
    layer->setupGeometry(this);
    personality.bindGeometry(*layer->pictureGeometry());
    personality.bindMaskGeometry(*layer->maskGeometry());
    connect(layer, &MediaLayer::pictureReleased, this, [this] { applyLook(true); });
}

// Levels come first: a file's first sample and first picture need them.
void MediaLayerController::dmxChanged(const QByteArray &levels)
{
    personality.decode(levels);
    if (personality.folder.isChanged() || personality.file.isChanged())
        layer->announceMedia();
    applySound();
    const bool comes_up = applyIntensity();
    applyMedia(comes_up);
    maskWaits |= personality.mask.folder.isChanged() || personality.mask.file.isChanged();
    if (!layer->holdsPicture())
        applyLook(false);
    personality.values.clearChanged();
}

// ---- What plays ------------------------------------------------------------------------------------------

void MediaLayerController::selectMedia()
{
    const MediaLayerPersonality &p = personality;
    layer->setMedia(library->filePath(p.folder.value, p.file.value), int(p.startFrame.value),
                    int(p.endFrame.value), p.playMode.value, false, p.speed.value);
    layer->fileNumber = int(p.file.value);
    TRACE_LAYER(LEVEL_DEBUG, tag, "media %d/%d, %u-%u %s x%f", int(p.folder.value), int(p.file.value),
                p.startFrame.value, p.endFrame.value, playModeName(p.playMode.value), double(p.speed.value));
}

void MediaLayerController::applyMedia(bool comesUp)
{
    const MediaLayerPersonality &p = personality;
    if (comesUp || p.folder.isChanged() || p.file.isChanged()) {
        selectMedia();
    } else {
        if (p.startFrame.isChanged())
            layer->setStartFrame(int(p.startFrame.value));
        if (p.endFrame.isChanged())
            layer->setEndFrame(int(p.endFrame.value));
        if (p.speed.isChanged())
            layer->setSpeed(p.speed.value);
    }
    if (p.playMode.isChanged())
        layer->setPlayMode(p.playMode.value);
}

// True when the layer comes up in a mode that starts the clip again then.
bool MediaLayerController::applyIntensity()
{
    const MediaLayerPersonality &p = personality;
    if (!p.intensity.isChanged())
        return false;
    layer->setIntensity(p.intensity.value);
    if (p.playMode.value < PlayMode::ONCE_RESTART_UP)
        return false;
    return std::exchange(wasDark, p.intensity.value == 0) && p.intensity.value > 0;
}

// ---- How it looks and sounds -----------------------------------------------------------------------------

void MediaLayerController::applyMask()
{
    const MaskGroup &mask = personality.mask;
    if (!std::exchange(maskWaits, false))
        return;
    TRACE_LAYER(LEVEL_DEBUG, tag, "mask %d/%d", int(mask.folder.value), int(mask.file.value));
    layer->setMask(library->filePath(mask.folder.value, mask.file.value));
}

// What has changed, or all.
void MediaLayerController::applyLook(bool all)
{
    const MediaLayerPersonality &p = personality;
    IPixelLayer *picture = layer->pixelLayer();
    applyMask();
    if (all || p.maskIntensity.isChanged())
        picture->setMaskIntensity(p.maskIntensity.value);
    if (all || p.mask.inverted.isChanged())
        picture->setInvertMask(p.mask.inverted.value);
    if (all || p.colour.isChanged())
        picture->setColourEffect(int(p.colour.effect.value), int(p.colour.parameterRed.value),
                                 int(p.colour.parameterGreen.value), int(p.colour.parameterBlue.value),
                                 p.colour.red.value, p.colour.green.value, p.colour.blue.value);
    if (all || p.blend.isChanged())
        picture->setBlendMode(int(p.blend.value));
    if (all || p.physFx.isChanged())
        picture->setPhysicalEffect(int(p.physFx.effect.value), int(p.physFx.parameter1.value),
                                   int(p.physFx.parameter2.value), int(p.physFx.parameter3.value));
    if (all || p.position.mirror.isChanged())
        picture->setTile(int(p.position.mirror.value));
}

void MediaLayerController::applySound()
{
    const MediaLayerPersonality &p = personality;
    if (p.audioGain.isChanged() || p.audioPan.isChanged())
        layer->setAudioGainPan(p.audioGain.value, p.audioPan.value);
}
