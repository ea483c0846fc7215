// The settings of the media server. They live in the engine's identity record, and each change is written to
// the status file at once, by a thread of its own.
#pragma once

#include "media/src/base/file_saver.h"

#include <QHostAddress>
#include <QObject>
#include <QRect>
#include <cstdint>

constexpr char VENDREL_STATUS_FILE[] = "vestatus.dat";

enum DmxProtocol : uint32_t { DMX_ARTNET, DMX_SACN, DMX_PATHPORT, DMX_DRAVIK, DMX_PROTOCOL_COUNT };

enum VendrelOption : uint32_t {
    VO_FULL_SCREEN = 0x1,
    VO_SCREEN = 0xC, // the number of the chosen screen
    VO_AUDIO_DEVICE = 0x70,
    VO_WINDOWED = 0x80, // the user chose a window
    VO_OWN_MENU = 0x100,
    VO_FRAMELESS = 0x200,
    VO_ON_TOP = 0x400,
    VO_QUICK_MODE = 0x800,
};

class Configuration : public QObject
{
    Q_OBJECT

public:
    // Call initPlayerEngine first, which reads the settings.
    explicit Configuration(QObject *parent = nullptr);

    void save();

    // A value out of range is logged and changes nothing.
    void setDmxUniverse(unsigned universe);
    void setDmxChannelOffset(unsigned channel);
    void setDmxProtocol(unsigned protocol);
    void setAudioDevice(unsigned device);
    // Saves the name, too, as numbers of devices change.
    void chooseAudioDevice(unsigned device, const QString &name);
    void setScreenSetting(unsigned screen);
    void setOption(unsigned mask, bool on);

    unsigned dmxUniverse() const;
    unsigned dmxChannel() const;
    unsigned dmxProtocol() const;
    unsigned audioDevice() const;
    QString audioDeviceName() const; // the name of the chosen device, which may be unplugged
    bool hasOption(unsigned mask) const;
    bool isFullScreen() const { return hasOption(VO_FULL_SCREEN); }

    // The output window reports its place and size here. They are kept only while geometryTracking is on, so
    // that the steps of the window's set-up don't count.
    void windowGeometryChanged(const QRect &rect);
    void fullScreen(bool on);
    bool geometryTracking = false;

    QRect windowRect() const;
    void setWindowRect(const QRect &rect);

    // The screen that the output window belongs on, and that screen's place on the desktop. The name is empty
    // when the screen isn't known.
    QString outputScreen() const;
    QRect outputScreenArea() const;
    // Saved only with the next change of a setting.
    void setOutputScreen(const QString &name, const QRect &area);

    static QString versionText() { return QStringLiteral("1.9.8.3"); }

    // This machine's address. A change also goes into the operating system's settings, where they are in
    // `interfacesFile`.
    QHostAddress ipAddress() const;
    QHostAddress subnetMask() const;
    void setNetwork(const QHostAddress &address, const QHostAddress &mask);
    void followNetwork(); // call this once a second: the address may come late, or change
    void writeNetworkInterfaces() const;
    static void runCommand(const char *command); // split at blanks, without a shell
    QString interfacesFile = QStringLiteral("/etc/network/interfaces");

public slots:
    // Takes the DMX settings that a console has sent.
    void setDMXConfig(int protocolCode, int universe, int channel, bool quickMode);

signals:
    void dmxUniverseChanged(int universe);
    void dmxChannelChanged(int channel);
    void dmxProtocolChanged(int protocol);
    void interfaceChanged(const QHostAddress &address);
    void audioDeviceChanged(int device);
    // networkSettingsChanged comes after the signal of the changed value: by then the universes listen to the
    // new addresses, and sockets that are opened anew join the right groups.
    void networkSettingsChanged();
    void saveFailed(); // this signal and `saved` come from the thread that writes
    void saved();

private:
    FileSaver saver;
};
