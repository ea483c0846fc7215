#include "media/src/playback/dmx/output_layer_controller.h"

#include "engine/foundation/host/logger.h"
#include "media/src/library/media_library.h"
#include "media/src/render/layer/mask.h"
#include "media/src/render/layer/mask_image.h"
#include "media/src/render/output/video_window.h"

OutputLayerController::OutputLayerController(VideoWindow *window, const MediaLibrary *library)
    : window(window), library(library), mask([this](const QString &path) -> CueFile::Use {
          return [this, image = readMaskImage(path, LayerContext::none())] {
              apply(newest);
              // Without an image the mask is off: a blank mask would bring the black round its edges into the
              // picture.
              this->window->cutoutMask->texture.setMask(image);
              this->window->cutoutMask->setEnabled(!image.isNull());
          };
      })
{
    personality.position.bindGeometry(window->outputGeometry);
    personality.mask.mirror.observer = window->cutoutMask->geometry.mirrorModeCell();
}

// A cue's mask and all else of it are seen together, unless the mask's disk takes long.
void OutputLayerController::dmxChanged(const QByteArray &levels)
{
    constexpr int longest = 100; // ms
    newest = levels;
    coming.decode(levels);
    if (coming.mask.folder.isChanged() || coming.mask.file.isChanged())
        mask.choose(maskPath());
    if (!mask.isAwaited(longest))
        apply(levels);
    else // unmasked clips mustn't flash up: until the mask is read, the lower intensity counts
        window->setOutputIntensity(std::min(personality.intensity.value, coming.intensity.value));
}

void OutputLayerController::apply(const QByteArray &levels)
{
    personality.decode(levels);
    if (personality.keystone.isChanged())
        sendKeystone();
    if (personality.position.isChanged())
        window->outputMatrix = window->outputGeometry.matrix();
    // While a mask was awaited, the window may have been dimmed below the intensity in `personality`. When
    // only `coming` has changed, the window still has to be set back.
    if (personality.intensity.isChanged() || coming.intensity.isChanged())
        window->setOutputIntensity(personality.intensity.value);
    if (const auto &c = personality.colour; c.isChanged())
        window->setOutputColour(int(c.effect.value), c.parameterRed.value, c.parameterGreen.value,
                                c.parameterBlue.value, c.red.value, c.green.value, c.blue.value);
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

QString OutputLayerController::maskPath() const
{
    return library->filePath(coming.mask.folder.value, coming.mask.file.value);
}

void OutputLayerController::libraryChanged()
{
    mask.follow(maskPath());
}
