/*
 * Decodes the levels of a media layer and calls the layer for what has changed. dmxChanged
 * decodes, applies clip, intensity, sound and look, and clears the flags last, because the steps
 * before read them. Position and the mask's mirror and stretch take another way: they are bound to
 * the layer's geometries, so the decode itself reports them there. libraryChanged looks up the
 * same folder and file numbers again, without new levels.
 */
#include "media/src/playback/dmx/media_layer_controller.h"

#include "media/src/library/media_library.h"
#include "media/src/base/layer_log.h"
#include "media/src/playback/layer/media_layer.h"

#include <utility>

MediaLayerController::MediaLayerController(const LayerContext &context, MediaLayer *layer,
                                           MediaLibrary *library)
    : layer(layer), library(library), tag(context.id), personality(context)
{
    // This makes the geometries anew, so the cells may only be fetched after it.
    layer->setupGeometry(this);
    personality.bindGeometry(*layer->pictureGeometry());
    personality.bindMaskGeometry(*layer->maskGeometry());
}

// The clip comes first: what is set after it is for its pictures and its sound.
void MediaLayerController::dmxChanged(const QByteArray &levels)
{
    // On the first levels each parameter counts as changed, so values that equal their defaults
    // are passed on, too.
    personality.decode(levels);
    applyMedia();
    if (personality.intensity.isChanged())
        layer->setIntensity(personality.intensity.value);
    applySound();
    applyLook();
    personality.values.clearChanged();
}

// ---- What plays ------------------------------------------------------------------------------------------

void MediaLayerController::selectMedia()
{
    const MediaLayerPersonality &p = personality;
    path = library->filePath(p.folder.value, p.file.value);
    layer->setMedia(path, int(p.startFrame.value), int(p.endFrame.value), p.playMode.value, false,
                    p.speed.value, int(p.file.value));
    TRACE_LAYER(LEVEL_DEBUG, tag, "media %d/%d, %u-%u %s x%f", int(p.folder.value), int(p.file.value),
                p.startFrame.value, p.endFrame.value, playModeName(p.playMode.value), double(p.speed.value));
}

void MediaLayerController::libraryChanged()
{
    layer->followMask(maskPath()); // the mask comes first, since the film waits for it
    const QString found = library->filePath(personality.folder.value, personality.file.value);
    // If the file is lacking and the library now gives another path than at the last selectMedia,
    // the clip is selected at once. Otherwise the layer gets selectMedia as a callback.
    if (layer->lacksFile() && path != found)
        selectMedia();
    else
        layer->ifReplaced(found, this, [this] { selectMedia(); });
}

void MediaLayerController::applyMedia()
{
    const MediaLayerPersonality &p = personality;
    // comesUpAgain must stand first: it also updates `wasDark`, and behind a changed folder the
    // short circuit would skip it.
    if (comesUpAgain() || p.folder.isChanged() || p.file.isChanged()) {
        selectMedia();
        // selectMedia has already passed on the frames, the speed and the play mode.
        return;
    }
    if (p.startFrame.isChanged())
        layer->setStartFrame(int(p.startFrame.value));
    if (p.endFrame.isChanged())
        layer->setEndFrame(int(p.endFrame.value));
    if (p.speed.isChanged())
        layer->setSpeed(p.speed.value);
    if (p.playMode.isChanged())
        layer->setPlayMode(p.playMode.value);
}

// True when the intensity comes up from 0, in a play mode that then starts the clip again.
bool MediaLayerController::comesUpAgain()
{
    const MediaLayerPersonality &p = personality;
    // Modes are compared by their order, so one that restarts the clip has to stand at
    // ONCE_RESTART_UP or behind it.
    if (!p.intensity.isChanged() || p.playMode.value < PlayMode::ONCE_RESTART_UP)
        return false;
    // Say a lit layer goes to 0, then up, then higher: the exchange gives false, true, false. Only
    // the second step restarts the clip, and it clears the mark, so the third is a mere change of
    // brightness.
    return std::exchange(wasDark, p.intensity.value == 0) && p.intensity.value > 0;
}

// ---- How it sounds and looks -----------------------------------------------------------------------------

void MediaLayerController::applySound()
{
    const MediaLayerPersonality &p = personality;
    if (p.audioGain.isChanged() || p.audioPan.isChanged())
        layer->setAudioGainPan(p.audioGain.value, p.audioPan.value);
}

QString MediaLayerController::maskPath() const
{
    return library->filePath(personality.mask.folder.value, personality.mask.file.value);
}

void MediaLayerController::applyLook()
{
    const MediaLayerPersonality &p = personality;
    const auto parameter = [](const auto &value) { return int(value.value); };
    if (p.mask.folder.isChanged() || p.mask.file.isChanged()) {
        TRACE_LAYER(LEVEL_DEBUG, tag, "mask %d/%d", int(p.mask.folder.value), int(p.mask.file.value));
        layer->setMask(maskPath());
    }
    if (p.maskIntensity.isChanged())
        layer->set(&Clip::maskLevel, p.maskIntensity.value);
    if (p.mask.inverted.isChanged())
        layer->set(&Clip::maskInverted, p.mask.inverted.value);
    if (const auto &c = p.colour; c.isChanged())
        layer->set(&Clip::colour, ClipColour{{parameter(c.effect),
                                              {parameter(c.parameterRed), parameter(c.parameterGreen),
                                               parameter(c.parameterBlue)}},
                                             c.red.value,
                                             c.green.value,
                                             c.blue.value});
    if (p.blend.isChanged())
        layer->set(&Clip::blend, parameter(p.blend));
    if (const auto &fx = p.physFx; fx.isChanged())
        layer->set(&Clip::movement, ClipEffect{parameter(fx.effect),
                                               {parameter(fx.parameter1), parameter(fx.parameter2),
                                                parameter(fx.parameter3)}});
    if (p.position.mirror.isChanged())
        layer->set(&Clip::mirror, parameter(p.position.mirror));
    // The flag of the position group won't do here, since its values that always report raise it
    // on each decode. A tick count of 0 means that the last decode brought some child a new level.
    if (p.position.ticksSinceChange() == 0 || p.mask.ticksSinceChange() == 0)
        layer->geometryChanged();
}
