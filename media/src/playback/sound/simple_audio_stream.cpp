#include "media/src/playback/sound/simple_audio_stream.h"

#include "media/src/playback/sound/audio_devices.h"
#include "media/src/playback/sound/audio_files.h"
#include "media/src/base/layer_log.h"

extern "C" {
#include <libavutil/frame.h>
}

#include <QCoreApplication>
#include <algorithm>
#include <utility>

static constexpr int FILL_PERIOD = 50; // ms
static constexpr Pts_us FILE_BUFFER_LENGTH = 250'000;
static constexpr double FRAMES_PER_SECOND = 25;
static constexpr int MOST_REOPENED = 3;
static constexpr Pts_us SHORTEST_LOOP = 100'000; // a start behind the end would do nothing but seek
static constexpr int MOST_PASSED = 1000;         // blocks of sound before the start point

SimpleAudioStream::SimpleAudioStream(const LayerContext &layer)
    : layer(layer), decoder(new MediaDecoder(layer)), deviceIndex(uint(cachedDefaultAudioDeviceIndex()))
{
    decoder->setParent(this);
    connectRequests();
}

SimpleAudioStream::~SimpleAudioStream()
{
    stopPlayback();
    QCoreApplication::removePostedEvents(this); // the devices would let them through while they go
}

void SimpleAudioStream::threadStarted()
{
    qRegisterMetaType<QAudio::State>("QAudio::State");
    feeder.start(FILL_PERIOD, Qt::CoarseTimer, this);
}

// ---- Requests --------------------------------------------------------------------------------------------

void SimpleAudioStream::connectRequests()
{
    using Self = SimpleAudioStream;
    connect(this, &Self::mediaChanged, this, &Self::handleNewMedia);
    connect(this, &Self::deviceChanged, this, &Self::handleDeviceChange);
    connect(this, &Self::enabledChanged, this, &Self::handleEnabledChange);
    connect(this, &Self::loopChanged, this, [this](bool on) { loop = on; });
    connect(this, &Self::startFrameChanged, this,
            [this](uint frame) { setStartPoint(frame / FRAMES_PER_SECOND); });
    connect(this, &Self::endFrameChanged, this,
            [this](uint frame) { setEndPoint(frame / FRAMES_PER_SECOND); });
    connect(this, &Self::volumeChanged, this, [this](float v) {
        volume = std::clamp(v, 0.0F, 1.0F);
        updateMix();
    });
    connect(this, &Self::gainPanChanged, this, [this](float newGain, float newPan) {
        gain = std::max(newGain, 0.0F);
        pan = std::clamp(newPan, 0.0F, 1.0F);
        updateMix();
    });
    connect(this, &Self::masterVolumeChanged, this, [this](float v) {
        masterVolume = v;
        updateMix();
    });
}

void SimpleAudioStream::updateMix()
{
    mix.set(gain * volume * masterVolume, pan);
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "Volume g=%f v=%f mv=%f, ll=%f rl=%f lr=%f rr=%f", double(gain),
                double(volume), double(masterVolume), double(mix.ll), double(mix.rl), double(mix.lr),
                double(mix.rr));
}

void SimpleAudioStream::handleEnabledChange(bool on)
{
    if (enabled && !on) {
        if (device)
            device->fadeOut();
        emit audioLevel(-1, -1);
    }
    enabled = on;
}

void SimpleAudioStream::setStartPoint(double seconds)
{
    startTime = std::min(Pts_us(std::max(seconds, 0.0) * 1e6), endTime.load());
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "Start point = %f", double(startTime) / 1e6);
}

void SimpleAudioStream::setEndPoint(double seconds)
{
    const Pts_us length = decoder->info().duration * 1000LL;
    endTime = std::max(std::min(Pts_us(seconds * 1e6), length), startTime.load());
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "End point = %f", double(endTime) / 1e6);
}

void SimpleAudioStream::handleNewMedia(const QString &file, uint start, uint end)
{
    if (file.isEmpty()) {
        if (playing && (!enabled || device->isIdle()))
            stopPlayback();
        else if (playing)
            finish();
        return;
    }
    current = {};
    rangeEnds = ended = playing = false;
    reopened = 0;
    if (!decoder->open(file, false, true)) {
        log_printf(LEVEL_ERROR, "Couldn't play '%s'", qPrintable(file));
        stopPlayback();
        return;
    }
    const MediaInfo info = decoder->info();
    if (!isSupportedSampleFormat(info.sampleFormat)) {
        const char *name = av_get_sample_fmt_name(info.sampleFormat);
        logPrintf(LEVEL_ERROR, layer.id, "Audio sample format (%s) not supported yet", name ? name : "?");
        stopPlayback();
        return;
    }
    if (!openDevice(info.sampleRate)) {
        stopPlayback();
        return;
    }
    playing = true;
    startTime = 0; // that of the last file doesn't limit this one's end
    setEndPoint(end);
    setStartPoint(start);
    if (startTime > 0)
        decoder->audioSeek(startTime);
    if (!enabled)
        emit audioLevel(-1, -1);
    QMetaObject::invokeMethod(this, &SimpleAudioStream::serve,
                              Qt::QueuedConnection); // its volume comes first
}

void SimpleAudioStream::handleDeviceChange(uint index)
{
    stopPlayback();
    device = nullptr;
    for (auto &[rate, old] : devices)
        old.close(); // deleting an open one would let the next request in
    devices.clear();
    deviceIndex = index;
}

// ---- Devices ---------------------------------------------------------------------------------------------

bool SimpleAudioStream::openDevice(int rate)
{
    device = &devices.try_emplace(rate, layer.id).first->second;
    if (device->isOpen()) {
        device->join();
        return true;
    }
    if (!device->open(deviceIndex, rate, FILE_BUFFER_LENGTH, true)) {
        TRACE_LAYER(LEVEL_DEBUG, layer.id, "No device for rate %d", rate);
        device = nullptr;
        return false;
    }
    connect(device->source(), &QAudioOutput::stateChanged, this,
            [this, source = device](QAudio::State now) { handleStateChange(source, now); });
    return true;
}

// After its sound server broke down. One that was unplugged isn't found again.
bool SimpleAudioStream::reopenDevice()
{
    return reopened++ < MOST_REOPENED && openDevice(decoder->info().sampleRate);
}

void SimpleAudioStream::handleStateChange(const SoundDevice *source, QAudio::State now)
{
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "%s", SoundDevice::stateName(now));
    if (!playing || source != device || now != QAudio::IdleState || !device->isIdle())
        return;
    if (ended) {
        stopPlayback();
    } else if (enabled) {
        logPrintf(LEVEL_WARNING, layer.id, "Audio buffer underrun");
        emit audioLevel(-1, -1);
    }
}

void SimpleAudioStream::stopPlayback()
{
    playing = false;
    current = {};
    decoder->close();
    emit audioLevel(-1, -1);
    emit stopped();
}

// ---- Playing ---------------------------------------------------------------------------------------------

void SimpleAudioStream::timerEvent(QTimerEvent *)
{
    serve();
}

void SimpleAudioStream::serve()
{
    if (playing && enabled && !ended)
        fillBuffer();
    else if (playing && device->room() == 0 && !device->isOpen())
        stopPlayback();
}

void SimpleAudioStream::fillBuffer()
{
    const int room = device->room();
    if (!device->isOpen()) { // lost
        if (!reopenDevice())
            stopPlayback();
        return;
    }
    buffer.resize(size_t(room) * 2);
    for (int left = room; left > 0;) {
        const int count = takeSound(left);
        if (count == 0) {
            finish();
            return;
        }
        device->write(buffer.data(), count);
        const StereoLevel level = gain > 0 ? peakLevel(buffer.data(), count) : StereoLevel();
        emit audioLevel(level.left, level.right);
        left -= count;
    }
}

// Ends where a loop begins again, since the device smoothes that.
int SimpleAudioStream::takeSound(int room)
{
    int count = 0;
    while (count < room && (current.frame || nextSound())) {
        if (beginsAgain && count > 0)
            break;
        if (std::exchange(beginsAgain, false))
            device->join();
        count += mix.convert(current, buffer.data() + 2 * count, room - count);
        if (current.sampleOffset < current.frame->nb_samples)
            continue;
        emit progress(float(current.start) / 1e6F);
        current.frame.reset();
    }
    return count;
}

// False when there is no more to play.
bool SimpleAudioStream::nextSound()
{
    const Pts_us latest = std::max<Pts_us>(endTime - SHORTEST_LOOP, 0);
    const Pts_us from = loop ? std::min(startTime.load(), latest) : startTime.load();
    bool rewound = false;
    for (int passed = 0; passed < MOST_PASSED; passed++) {
        if (!rangeEnds)
            current = decoder->getAudioFrame();
        if (rangeEnds || current.kind == FrameKind::END) {
            if (!loop || rewound || !decoder->audioSeek(from))
                return false;
            TRACE_LAYER(LEVEL_AUDIO, layer.id, "Looping...");
            rewound = true;
            rangeEnds = false;
            beginsAgain = true;
            continue;
        }
        rangeEnds = current.end >= endTime;
        if (current.frame && (current.end >= from || rangeEnds)) {
            current.jumpTo(from); // a file is read from a little before it
            return true;
        }
    }
    return false;
}

// The device plays out what it holds. It has to be full once to begin at all.
void SimpleAudioStream::finish()
{
    ended = true;
    device->fillUp();
}
