#include "media/src/playback/dmx/media_layer_controller.h"

#include "media/src/library/media_library.h"
#include "media/src/base/layer_log.h"
#include "media/src/playback/layer/media_layer.h"

MediaLayerController::MediaLayerController(const LayerContext &context, MediaLayer *layer,
                                           MediaLibrary *library)
    : layer(layer), library(library), tag(context.id), personality(context)
{
    layer->setupGeometry(this);
    personality.bindGeometry(*layer->pictureGeometry());
    personality.bindMaskGeometry(*layer->maskGeometry());
}

void MediaLayerController::dmxChanged(const QByteArray &levels)
{
    personality.decode(levels);
    applyMedia();
    applyMask();
    applyIntensity();
    applyLook();
    applySound();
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

void MediaLayerController::applyMedia()
{
    const MediaLayerPersonality &p = personality;
    if (p.folder.isChanged() || p.file.isChanged()) {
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

void MediaLayerController::applyIntensity()
{
    const MediaLayerPersonality &p = personality;
    if (!p.intensity.isChanged())
        return;
    layer->setIntensity(p.intensity.value);
    if (p.playMode.value < PlayMode::ONCE_RESTART_UP)
        return;
    const bool comes_up = wasDark && p.intensity.value > 0;
    wasDark = p.intensity.value == 0;
    if (comes_up && !p.folder.isChanged() && !p.file.isChanged()) // those have just started it
        selectMedia();
}

// ---- How it looks and sounds -----------------------------------------------------------------------------

void MediaLayerController::applyMask()
{
    const MaskGroup &mask = personality.mask;
    if (!mask.folder.isChanged() && !mask.file.isChanged())
        return;
    TRACE_LAYER(LEVEL_DEBUG, tag, "mask %d/%d", int(mask.folder.value), int(mask.file.value));
    layer->setMask(library->filePath(mask.folder.value, mask.file.value));
}

void MediaLayerController::applyLook()
{
    const MediaLayerPersonality &p = personality;
    IPixelLayer *picture = layer->pixelLayer();
    if (p.maskIntensity.isChanged())
        picture->setMaskIntensity(p.maskIntensity.value);
    if (p.mask.inverted.isChanged())
        picture->setInvertMask(p.mask.inverted.value);
    if (p.colour.isChanged())
        picture->setColourEffect(int(p.colour.effect.value), int(p.colour.parameterRed.value),
                                 int(p.colour.parameterGreen.value), int(p.colour.parameterBlue.value),
                                 p.colour.red.value, p.colour.green.value, p.colour.blue.value);
    if (p.blend.isChanged())
        picture->setBlendMode(int(p.blend.value));
    if (p.physFx.isChanged())
        picture->setPhysicalEffect(int(p.physFx.effect.value), int(p.physFx.parameter1.value),
                                   int(p.physFx.parameter2.value), int(p.physFx.parameter3.value));
    if (p.position.mirror.isChanged())
        picture->setTile(int(p.position.mirror.value));
}

void MediaLayerController::applySound()
{
    const MediaLayerPersonality &p = personality;
    if (p.audioGain.isChanged() || p.audioPan.isChanged())
        layer->setAudioGainPan(p.audioGain.value, p.audioPan.value);
}
