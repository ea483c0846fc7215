// How a layer plays its clip, and how that looks and sounds.
#include "media/src/playback/layer/media_layer.h"
#include "media/src/playback/layer/null_pixel_layer.h"

#include <QDateTime>

// ---- The file that was chosen last -----------------------------------------------------------------------

void MediaLayer::sendSpeed(float newSpeed)
{
    if (!plays())
        return;
    if (playback)
        playback->setSpeed(newSpeed);
    if (audioPlayback)
        audioPlayback->setSpeed(newSpeed);
    if (change.shown().choice == change.next().choice)
        emit audioStream->speedChanged(newSpeed);
}

void MediaLayer::setSpeed(float newSpeed)
{
    change.setFile(&Clip::speed, snapSpeed(newSpeed));
    if (change.next().mode != PlayMode::PAUSE) // a pause by the mode ends only with another mode
        resume();
}

void MediaLayer::pause()
{
    sendSpeed(0);
}

void MediaLayer::resume()
{
    sendSpeed(change.next().speed);
}

void MediaLayer::setPlayMode(PlayMode mode)
{
    change.setFile(&Clip::mode, mode);
    if (mode == PlayMode::PAUSE) // the pause comes before the mode, or one more frame would be shown
        pause();
    if (mode == PlayMode::NEXT_FRAME) // the speed tells in which direction to step
        resume();
    if (playback && plays())
        playback->setMode(mode);
    if (mode != PlayMode::PAUSE)
        resume();
    if (audioPlayback && plays())
        audioPlayback->setLoop(change.next().loops());
}

void MediaLayer::setStartFrame(int frame)
{
    change.setFile(&Clip::start, frame);
    if (playback && plays())
        playback->setStartFrame(uint(frame));
    if (plays())
        sendAudioRange();
}

void MediaLayer::setEndFrame(int frame)
{
    change.setFile(&Clip::end, frame);
    if (playback && plays())
        playback->setEndFrame(uint(frame));
    if (plays())
        sendAudioRange();
}

// ---- How it looks and sounds -----------------------------------------------------------------------------

void MediaLayer::setIntensity(float level)
{
    change.setLevel(level, cueTime());
    follow();
    applySettings();
    if (!playback)
        reportStatus();
}

void MediaLayer::setAudioGainPan(float gain, float pan)
{
    change.set(&Clip::gain, gain, cueTime());
    set(&Clip::pan, pan);
}

void MediaLayer::leaveWith(const MediaLayer &next)
{
    change.leaveWith(next.change);
    transition.finish();
    follow();
}

// Tells the picture and the sound what has changed of the clip that is shown.
void MediaLayer::applySettings()
{
    const Clip clip = withMask(change.shown());
    const std::optional<Clip> before = std::exchange(applied, clip);
    const auto differs = [&](auto... settings) {
        return !before || ((clip.*settings != (*before).*settings) || ...);
    };
    playedLevel = change.playedLevel();
    if (differs(&Clip::gain, &Clip::pan))
        emit audioStream->gainPanChanged(clip.gain, clip.pan);
    if (differs(&Clip::volume))
        emit audioStream->volumeChanged(clip.volume);
    if (audioPlayback && clip.isSound() && differs(&Clip::level, &Clip::gain, &Clip::pan))
        audioPlayback->setGainPan(clip.level * clip.gain, clip.pan);

    if (differs(&Clip::level))
        renderer->setImageIntensity(clip.level);
    if (const QImage mask = clip.mask ? clip.mask->image : QImage(); !before || mask.cacheKey() != shownMask)
        showMask(mask);
    if (differs(&Clip::maskLevel))
        renderer->setMaskIntensity(clip.maskLevel);
    if (differs(&Clip::maskInverted))
        renderer->setInvertMask(clip.maskInverted);
    if (differs(&Clip::colour)) {
        const auto &[effect, red, green, blue] = clip.colour;
        const auto &[p1, p2, p3] = effect.parameters;
        renderer->setColourEffect(effect.effect, p1, p2, p3, red, green, blue);
    }
    if (differs(&Clip::blend))
        renderer->setBlendMode(clip.blend);
    if (differs(&Clip::movement)) {
        const auto &[p1, p2, p3] = clip.movement.parameters;
        renderer->setPhysicalEffect(clip.movement.effect, p1, p2, p3);
    }
    if (differs(&Clip::mirror))
        renderer->setTile(clip.mirror);
}

// ---- Its mask --------------------------------------------------------------------------------------------

void MediaLayer::setMask(const QString &path)
{
    set(&Clip::mask, std::make_shared<ClipMask>());
    maskFile.choose(path);
}

void MediaLayer::useMask(const QImage &image)
{
    if (const auto &mask = change.next().mask) {
        *mask = {image, true};
        applySettings();
    }
}

// A large mask takes longer than the first picture of a film, which mustn't be seen without it.
bool MediaLayer::awaitsMask() const
{
    constexpr int longest = 1000; // ms
    return maskFile.isAwaited(longest);
}

// The clip with the mask to show: until its own mask is read, the mask before it stays as it was.
Clip MediaLayer::withMask(Clip clip) const
{
    if (applied && clip.mask && !clip.mask->isRead) {
        clip.mask = applied->mask;
        if (awaitsMask()) {
            clip.maskLevel = applied->maskLevel;
            clip.maskInverted = applied->maskInverted;
        }
    }
    return clip;
}

void MediaLayer::showMask(const QImage &mask)
{
    shownMask = mask.cacheKey();
    renderer->loadMask(mask);
    maskPlace->setMediaSize(renderer->maskSize());
}

void MediaLayer::placeMask(const QMatrix4x4 &matrix)
{
    if (!awaitsMask())
        renderer->setMaskMatrix(matrix);
}

// ---- Its picture -----------------------------------------------------------------------------------------

void MediaLayer::setRenderer(IPixelLayer *newRenderer)
{
    if (newRenderer == renderer.get())
        return;
    renderer.reset(newRenderer ? newRenderer : new NullPixelLayer);
    change.isDrawn = false;
    applied.reset();
}

// ---- Where the picture and its mask lie ------------------------------------------------------------------

void MediaLayer::setupGeometry(TimeSource *timeSource)
{
    layerGeometry = std::make_unique<LayerGeometry>(SCREEN_SPACE, timeSource, layer.index);
    maskPlace = std::make_unique<LayerGeometry>(TEXTURE_SPACE, timeSource, LAYER_NONE);
    layerGeometry->setScreenSize(screenSize);
    setPictureSize(pictureSize);
    maskPlace->setMediaSize(renderer->maskSize());
}

void MediaLayer::setScreenSize(QSize size)
{
    screenSize = size;
    layerGeometry->setScreenSize(size);
}

// The mask lies on the picture as that lies on the screen.
void MediaLayer::setPictureSize(QSize size)
{
    pictureSize = size;
    layerGeometry->setMediaSize(size);
    maskPlace->setScreenSize(size);
    updatePlacement();
}

// A picture that another clip is about to follow stays where it was, if the next clip has another place.
bool MediaLayer::isInPlace() const
{
    return change.shown().place == change.next().place;
}

void MediaLayer::updatePlacement()
{
    if (!isInPlace())
        return;
    placementMatrix = layerGeometry->matrix();
    placeMask(maskPlace->matrix());
}

void MediaLayer::onBuffersSwapped(TimeSource::TimeMs time)
{
    renderer->tickPhysicalEffect();
    if (steps.isActive()) // a song may begin with this frame
        follow();
    if (!isInPlace())
        return;
    placeMask(maskPlace->matrixAt(time));
    placementMatrix = layerGeometry->matrixAt(time);
}

// ---- Transitions -----------------------------------------------------------------------------------------

int MediaLayer::tickTransition()
{
    const LayerTransition::Effect effect = transition.tick(QDateTime::currentMSecsSinceEpoch());
    if (effect.intensity)
        change.setLevel(*effect.intensity, cueTime());
    if (effect.offsetX)
        layerGeometry->setOffsetX(*effect.offsetX);
    if (effect.offsetY)
        layerGeometry->setOffsetY(*effect.offsetY);
    geometryChanged();
    set(&Clip::volume, effect.volume);
    follow();
    return int(transition.progress());
}

void MediaLayer::finishTransition()
{
    if (transition.progress() == 100)
        return;
    resetOffset(true);
    resetOffset(false);
    transition.finish();
}

void MediaLayer::resetOffset(bool horizontal)
{
    if (horizontal)
        layerGeometry->setOffsetX(0);
    else
        layerGeometry->setOffsetY(0);
    geometryChanged();
}
