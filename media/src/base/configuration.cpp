/*
 * Keeps the media server's DMX, audio, screen and window settings in the engine's identity record,
 * where small settings share one word of option bits. A DMX setter checks the range, swaps the
 * value in through change(), signals if it is new and then calls save(), which turns the settings
 * into text and hands that to the saver. Option bits go through set_bits(), which leaves their
 * neighbours alone. Listeners hear of the changed value first and of networkSettingsChanged after
 * it. The window functions store numbers as they come and check them when they are read back.
 */
#include "media/src/base/configuration.h"

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/program_status.h"
#include "engine/showfile/show_file.h"
#include "media/src/base/engine_setup.h"

#include <QRect>
#include <atomic>

namespace
{
constexpr unsigned LAST_UNIVERSE = 255;
constexpr unsigned LAST_CHANNEL = 512;
// The limits for the audio device and the screen fill their bit fields exactly: 0x70 >> 4 is 7 and
// 0xC >> 2 is 3. A larger limit needs a wider mask in VendrelOption, as set_bits() drops whatever
// lies outside the mask.
constexpr unsigned LAST_AUDIO_DEVICE = 7;
constexpr unsigned LAST_SCREEN = 3;
constexpr int AUDIO_DEVICE_SHIFT = 4;
constexpr int SCREEN_SHIFT = 2;
constexpr int LARGEST_DESKTOP = 16384; // pixels each way
constexpr QRect FIRST_WINDOW(20, 30, 600, 440);

// The GUI thread changes the settings while the threads of the DMX input and of the media server read them.
std::atomic_ref<uint32_t> setting(IdentityWord word)
{
    return std::atomic_ref(identity_words[word]);
}

// Replaces just the bits under `mask` and drops bits of `value` outside it. With mask 0x70 and
// value 0x50, options of 0x123 become 0x153.
void set_bits(uint32_t mask, uint32_t value)
{
    const std::atomic_ref options = setting(IDENTITY_OPTIONS);
    options = (options & ~mask) | (value & mask);
}

// The exchange stores the value and returns the old one in a single step, so the result tells
// whether this very call changed the word. Storing the same value again gives false, and no signal
// for that value follows.
bool change(IdentityWord word, uint32_t value)
{
    return setting(word).exchange(value) != value;
}

// The DmxProtocol for a console's code, which is the protocol's flag among the console's outputs.
uint32_t protocol_of_code(int code, uint32_t otherwise)
{
    switch (code) {
    case UF_SACN_OUT:
        return DMX_SACN;
    case UF_RKUSB_OUT:
        return DMX_DRAVIK;
    case UF_ARTNET_OUT:
        return DMX_ARTNET;
    case UF_PATHPORT_OUT:
        return DMX_PATHPORT;
    default:
        // An unknown code gives back the protocol in use, so change() then finds nothing new.
        return otherwise;
    }
}

void log_window(const char *format, const QRect &rect)
{
    if (Logger::isEnabled(LEVEL_WINDOWS))
        Logger::instance()->printf(LEVEL_WINDOWS, format, rect.x(), rect.y(), rect.width(), rect.height());
}
} // namespace

Configuration::Configuration(QObject *parent) : QObject(parent)
{
    // In the first versions the output window always had its own menu, so their settings keep that menu.
    constexpr int last_with_own_menu = 64;
    // Version 0 and versions from 65 on leave the option as it is. show_file_version must already
    // be set here, which is one reason to initialise the engine first.
    if (show_file_version >= 1 && show_file_version <= last_with_own_menu)
        setOption(VO_OWN_MENU, true);

    saver.onFailure = [this](const QString &) { emit saveFailed(); };
    saver.onSuccess = [this] { emit saved(); };
    connect(this, &Configuration::dmxUniverseChanged, applyDravikPortConfig);
    connect(this, &Configuration::dmxProtocolChanged, applyDravikPortConfig);
    connect(this, &Configuration::networkSettingsChanged, reopenDmxInputSockets);
}

void Configuration::save()
{
    // The text is made here, before the saver takes over, so the file gets the settings as they
    // were at this call, whatever changes while it is being written.
    saver.save(datadir_file_path(VENDREL_STATUS_FILE), written_text(status_print_server_settings));
}

// ---- DMX input -------------------------------------------------------------------------------------------

void Configuration::setDmxUniverse(unsigned universe)
{
    // The word holds the universe's offset in slots, not its number: with 512 slots, universe 3 is
    // stored as 1536, and dmxUniverse() divides it back to 3.
    if (universe > LAST_UNIVERSE) {
        log_printf(LEVEL_ERROR, "DMX universe too high %d > %d", universe, LAST_UNIVERSE);
    } else if (change(IDENTITY_DMX_UNIVERSE, universe * UNIVERSE_SLOTS)) {
        host_log_debug("Configuration::setDmxUniverse() %u", identity_words[IDENTITY_DMX_UNIVERSE]);
        emit dmxUniverseChanged(int(universe));
        emit networkSettingsChanged();
    }
    save();
}

void Configuration::setDmxChannelOffset(unsigned channel)
{
    if (channel > LAST_CHANNEL) {
        log_printf(LEVEL_ERROR, "DMX Channel too high %d > %d", channel, LAST_CHANNEL);
    } else if (change(IDENTITY_DMX_OFFSET, channel)) {
        host_log_debug("Configuration::setDmxChannelOffset() %u", channel);
        emit dmxChannelChanged(int(channel));
        emit networkSettingsChanged();
    }
    save();
}

void Configuration::setDmxProtocol(unsigned protocol)
{
    // DMX_PROTOCOL_COUNT stands last in the enum, so a protocol added before it passes this check
    // without a change here.
    if (protocol >= DMX_PROTOCOL_COUNT) {
        log_printf(LEVEL_ERROR, "Unknown DMX protocol %d", protocol);
    } else if (change(IDENTITY_DMX_PROTOCOL, protocol)) {
        host_log_debug("Configuration::setDmxProtocol() %u", protocol);
        emit dmxProtocolChanged(int(protocol));
        emit networkSettingsChanged();
    }
    save();
}

// Stores all the values before it sends the first signal, so a listener that reads another setting
// already sees the new one. A universe or channel out of range is passed over without a log entry,
// and the rest still applies.
void Configuration::setDMXConfig(int protocolCode, int universe, int channel, bool quickMode)
{
    // The range check must come before change(): && stops there, so a negative universe never ends
    // up in the word as a huge unsigned number.
    const bool universe_changed = universe >= 0 && universe <= int(LAST_UNIVERSE) &&
                                  change(IDENTITY_DMX_UNIVERSE, uint32_t(universe * UNIVERSE_SLOTS));
    const bool channel_changed =
        channel >= 0 && channel < int(LAST_CHANNEL) && change(IDENTITY_DMX_OFFSET, uint32_t(channel));
    const bool protocol_changed =
        change(IDENTITY_DMX_PROTOCOL, protocol_of_code(protocolCode, dmxProtocol()));
    // Compare before set_bits() overwrites the old mode.
    const bool mode_changed = hasOption(VO_QUICK_MODE) != quickMode;
    set_bits(VO_QUICK_MODE, quickMode ? ~0u : 0);
    // One save covers all the changes, and a repeat of the same settings writes nothing.
    if (universe_changed || channel_changed || protocol_changed || mode_changed)
        save();

    if (protocol_changed)
        emit dmxProtocolChanged(int(dmxProtocol()));
    if (universe_changed)
        emit dmxUniverseChanged(int(dmxUniverse()));
    if (channel_changed)
        emit dmxChannelChanged(int(dmxChannel()));
    // Sent even if no value has changed.
    emit networkSettingsChanged();
}

unsigned Configuration::dmxUniverse() const
{
    return setting(IDENTITY_DMX_UNIVERSE) / UNIVERSE_SLOTS;
}

unsigned Configuration::dmxChannel() const
{
    return setting(IDENTITY_DMX_OFFSET);
}

unsigned Configuration::dmxProtocol() const
{
    return setting(IDENTITY_DMX_PROTOCOL);
}

// ---- Options ---------------------------------------------------------------------------------------------

void Configuration::setAudioDevice(unsigned device)
{
    if (device > LAST_AUDIO_DEVICE) {
        log_printf(LEVEL_ERROR, "Audio device setting too high (%d > %d", device, LAST_AUDIO_DEVICE);
        return;
    }
    // An unchanged device raises no signal but is still saved, as chooseAudioDevice() may have
    // just stored another name.
    if (device != audioDevice()) {
        set_bits(VO_AUDIO_DEVICE, device << AUDIO_DEVICE_SHIFT);
        emit audioDeviceChanged(int(device));
    }
    save();
}

void Configuration::chooseAudioDevice(unsigned device, const QString &name)
{
    // The name goes in first, so that the save in setAudioDevice() finds it in place. qstrncpy
    // cuts the UTF-8 text to the array's size and ends it with a zero.
    qstrncpy(sound_device_name, name.toUtf8().constData(), sizeof sound_device_name);
    setAudioDevice(device);
}

QString Configuration::audioDeviceName() const
{
    return QString::fromUtf8(sound_device_name);
}

unsigned Configuration::audioDevice() const
{
    // For options of 0x153 the mask leaves 0x50, and the shift by 4 makes that device 5.
    return (setting(IDENTITY_OPTIONS) & VO_AUDIO_DEVICE) >> AUDIO_DEVICE_SHIFT;
}

void Configuration::setScreenSetting(unsigned screen)
{
    if (screen > LAST_SCREEN) {
        log_printf(LEVEL_ERROR, "Screen setting too high (%d > %d", screen, LAST_SCREEN);
        return;
    }
    set_bits(VO_SCREEN, screen << SCREEN_SHIFT);
    save();
}

void Configuration::setOption(unsigned mask, bool on)
{
    // The old options are kept to see whether quick mode has flipped: XOR leaves the bits that
    // differ. Switching the mode on twice thus signals once but saves twice.
    const uint32_t before = setting(IDENTITY_OPTIONS);
    set_bits(mask, on ? mask : 0);
    save();
    if ((setting(IDENTITY_OPTIONS) ^ before) & VO_QUICK_MODE)
        emit networkSettingsChanged();
}

bool Configuration::hasOption(unsigned mask) const
{
    // For a mask of several bits, such as VO_SCREEN, one set bit is enough for true.
    return setting(IDENTITY_OPTIONS) & mask;
}

// ---- The output window -----------------------------------------------------------------------------------

void Configuration::windowGeometryChanged(const QRect &rect)
{
    if (!geometryTracking)
        return;
    log_window("Configuration::windowGeometryChanged %d,%d %dx%d", rect);
    setWindowRect(rect);
}

void Configuration::fullScreen(bool on)
{
    if (!geometryTracking)
        return;
    if (Logger::isEnabled(LEVEL_WINDOWS))
        log_printf(LEVEL_WINDOWS, "Configuration::fullScreen() %s", on ? "true" : "false");
    setOption(VO_FULL_SCREEN, on);
}

QRect Configuration::windowRect() const
{
    // The settings file may be damaged, and a window larger than any desktop can bring down the whole
    // display.
    const auto isPossible = [](IdentityWord word) {
        // The words are unsigned but hold signed numbers: an x of -20 is stored as 4294967276, and
        // int32_t makes it -20 again. It is widened to 64 bits before std::abs, which has no valid
        // result for the lowest 32-bit integer.
        return std::abs(int64_t(int32_t(identity_words[word]))) <= LARGEST_DESKTOP;
    };
    const auto value = [](IdentityWord word) { return int(identity_words[word]); };
    // Position and size are each taken as a pair or not at all. If the stored width is 20000, the
    // stored position still counts, but the size stays 600 x 440.
    QRect rect = FIRST_WINDOW;
    if (isPossible(IDENTITY_WINDOW_X) && isPossible(IDENTITY_WINDOW_Y))
        rect.moveTo(value(IDENTITY_WINDOW_X), value(IDENTITY_WINDOW_Y));
    if (isPossible(IDENTITY_WINDOW_WIDTH) && isPossible(IDENTITY_WINDOW_HEIGHT))
        rect.setSize({value(IDENTITY_WINDOW_WIDTH), value(IDENTITY_WINDOW_HEIGHT)});
    log_window("Window %d,%d %dx%d", rect);
    return rect;
}

void Configuration::setWindowRect(const QRect &rect)
{
    identity_words[IDENTITY_WINDOW_X] = uint32_t(rect.x());
    identity_words[IDENTITY_WINDOW_Y] = uint32_t(rect.y());
    identity_words[IDENTITY_WINDOW_WIDTH] = uint32_t(rect.width());
    identity_words[IDENTITY_WINDOW_HEIGHT] = uint32_t(rect.height());
    save();
}

QString Configuration::outputScreen() const
{
    const auto isPossible = [](int value) { return std::abs(int64_t(value)) <= LARGEST_DESKTOP; };
    const OutputScreen &screen = output_screen;
    // isValid() needs a width and a height of at least 1, so an area of zeros gives an empty name
    // even if one is stored.
    const bool isRight = isPossible(screen.x) && isPossible(screen.y) && isPossible(screen.width) &&
                         isPossible(screen.height) && outputScreenArea().isValid();
    return isRight ? QString::fromUtf8(screen.name) : QString();
}

QRect Configuration::outputScreenArea() const
{
    return {output_screen.x, output_screen.y, output_screen.width, output_screen.height};
}

void Configuration::setOutputScreen(const QString &name, const QRect &area)
{
    // Replaces the whole record and clears the old name before the new one is copied in and cut to
    // fit.
    output_screen = {{}, area.x(), area.y(), area.width(), area.height()};
    qstrncpy(output_screen.name, name.toUtf8().constData(), sizeof output_screen.name);
}
