/*
 * Lists the sound outputs and finds the default one among them. The list and the default are asked
 * for once and kept while the program runs, so a device that is plugged in later doesn't appear.
 */
#include "media/src/playback/audio_devices.h"

#include "engine/foundation/host/logger.h"

QList<QAudioDeviceInfo> audioOutputDevices()
{
    static const QList<QAudioDeviceInfo> devices =
        QAudioDeviceInfo::availableDevices(QAudio::AudioOutput);
    return devices;
}

QAudioDeviceInfo defaultAudioOutputDevice()
{
    static const QAudioDeviceInfo device = QAudioDeviceInfo::defaultOutputDevice();
    return device;
}

int defaultAudioDeviceIndex()
{
    const QList<QAudioDeviceInfo> devices = audioOutputDevices();
    const QAudioDeviceInfo preferred = defaultAudioOutputDevice();
    // Stays 0 when no device matches or the list is empty, so 0 doesn't prove that a device
    // exists.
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
