#include "media/src/playback/dmx/output_layer_controller.h"

#include "engine/foundation/host/logger.h"
#include "media/src/render/layer/mask.h"
#include "media/src/render/layer/mask_image.h"
#include "media/src/render/output/video_window.h"

OutputLayerController::OutputLayerController(VideoWindow *window, const MediaLibrary *library)
    : window(window), mask(library, [this](bool hasCome) {
          if (hasCome)
              loadMask();
      })
{
    personality.position.bindGeometry(window->outputGeometry);
    personality.mask.mirror.observer = window->cutoutMask->geometry.mirrorModeCell();
}

void OutputLayerController::dmxChanged(const QByteArray &levels)
{
    personality.decode(levels);
    if (personality.keystone.isChanged())
        sendKeystone();
    if (personality.position.isChanged())
        window->outputMatrix = window->outputGeometry.matrix();
    if (personality.intensity.isChanged())
        window->setOutputIntensity(personality.intensity.value);
    if (const auto &c = personality.colour; c.isChanged())
        window->setOutputColour(int(c.effect.value), c.parameterRed.value, c.parameterGreen.value,
                                c.parameterBlue.value, c.red.value, c.green.value, c.blue.value);
    if (personality.mask.folder.isChanged() || personality.mask.file.isChanged())
        loadMask();
    if (personality.mask.inverted.isChanged())
        window->cutoutMask->invertMask = personality.mask.inverted.value;
    if (personality.audioVolume.isChanged())
        window->setVolumeFactor(personality.audioVolume.value);
    if (const auto &fx = personality.physFx; fx.isChanged())
        window->setPhysicalEffect(int(fx.effect.value), fx.parameter1.value, fx.parameter2.value,
                                  fx.parameter3.value);
    if (personality.hudControl.isChanged())
        emit hud(personality.hudControl.value);
    if (personality.timecodeOutput.isChanged())
        emit tcOutputLayer(std::max(int(personality.timecodeOutput.value) - 128, 0));
    personality.values.clearChanged();
}

// A show from before there was a keystone has no corners to send. The picture then stays as it is.
void OutputLayerController::sendKeystone()
{
    const KeystoneGroup &k = personality.keystone;
    const bool known = !k.isOutOfDate();
    if (!known && !outOfDateWarned) {
        if (Logger::isEnabled(LEVEL_ERROR))
            log_printf(LEVEL_ERROR,
                       "Show contains out-of-date output layer personality: ignoring keystoning.");
        outOfDateWarned = true;
    }
    const auto targets = keystoneTargets;
    for (const auto &target : targets) {
        if (!target)
            continue;
        if (!known) {
            target->setKeystone(0, 1, 0, 0, 1, 1, 1, 0);
            continue;
        }
        target->setKeystone(k.a.value, k.b.value, k.c.value, k.d.value, k.e.value, k.f.value, k.x.value,
                            k.y.value);
        outOfDateWarned = false;
    }
}

void OutputLayerController::loadMask()
{
    const QString path = mask.choose(personality.mask.folder.value, personality.mask.file.value);
    Texture &texture = window->cutoutMask->texture;
    texture.loadFromFile(path);
    // A blank one would let the black round it into the picture.
    window->cutoutMask->setEnabled(isMaskSize(texture.size()));
}

void OutputLayerController::libraryChanged()
{
    mask.look();
}
