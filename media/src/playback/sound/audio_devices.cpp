#include "media/src/playback/sound/audio_devices.h"

#include "engine/foundation/host/logger.h"
#include "media/src/playback/sound/pulse_recovery.h"

#include <algorithm>
#include <optional>

std::mutex soundPluginMutex;

// Guards `listed` and `systems`. The mutex is recursive: listing the devices also asks for the system's
// default.
static std::recursive_mutex list_mutex;
static std::optional<QList<QAudioDeviceInfo>> listed;
static std::optional<QAudioDeviceInfo> systems;

// ALSA lists its plug-ins before the sound server's devices, and the settings only have room for eight.
static QList<QAudioDeviceInfo> usual_ones_first()
{
    QList<QAudioDeviceInfo> devices = QAudioDeviceInfo::availableDevices(QAudio::AudioOutput);
    // A device without a name stands for a sound server that doesn't answer.
    const auto nameless = [](const QAudioDeviceInfo &device) { return device.deviceName().isEmpty(); };
    devices.erase(std::remove_if(devices.begin(), devices.end(), nameless), devices.end());
    const QAudioDeviceInfo preferred = defaultAudioOutputDevice();
    const auto rank = [&](const QAudioDeviceInfo &device) {
        return device == preferred ? 0 : device.realm() == preferred.realm() ? 1 : 2;
    };
    std::stable_sort(devices.begin(), devices.end(),
                     [&](const auto &a, const auto &b) { return rank(a) < rank(b); });
    return devices;
}

QList<QAudioDeviceInfo> audioOutputDevices()
{
    const std::lock_guard lock(list_mutex);
    if (!listed) {
        listed = usual_ones_first();
        followLateSoundServer();
    }
    return *listed;
}

void forgetAudioDevices()
{
    const std::lock_guard lock(list_mutex);
    listed.reset();
    systems.reset();
}

QAudioDeviceInfo defaultAudioOutputDevice()
{
    const std::lock_guard lock(list_mutex);
    if (!systems)
        systems = QAudioDeviceInfo::defaultOutputDevice();
    return *systems;
}

int defaultAudioDeviceIndex()
{
    const QList<QAudioDeviceInfo> devices = audioOutputDevices();
    const QAudioDeviceInfo preferred = defaultAudioOutputDevice();
    int index = 0;
    for (int i = 0; i < devices.size(); i++) {
        const bool is_default = devices[i] == preferred;
        if (is_default)
            index = i;
        if (Logger::isEnabled(LEVEL_AUDIO))
            log_printf(LEVEL_AUDIO, "Audio device %d '%s' %c", i, qPrintable(devices[i].deviceName()),
                       is_default ? '*' : ' ');
    }
    return index;
}

int cachedDefaultAudioDeviceIndex()
{
    static int index = -1;
    if (index < 0)
        index = defaultAudioDeviceIndex();
    return index;
}
