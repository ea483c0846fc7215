/*
 * Builds the playback side in steps, keeps its status up to date, and takes it down in a fixed
 * order. instance() constructs the player with its engine and windows, then tries OpenGL, and only
 * if that works does init() make the layers, the overlays and the remaining connections. After
 * that, changed settings update the DMX title, and timers drive the status line and the work of
 * each second. The timecode and the console table are shared with the engine and touched under
 * enginePassMutex. The destructor goes by `ready`, `started` and `initialised` to undo only what
 * was reached.
 */
#include "media/src/shell/player/player.h"

#include "engine/comms/comms.h"
#include "engine/dmxnet/adapter.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/time/timecode.h"
#include "engine/services/media_servers.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "media/src/render/output/thumbnail.h"
#include "media/src/msex/msex_server.h"
#include "media/src/playback/sound/audio_devices.h"
#include "media/src/playback/sound/pulse_guard.h"
#include "media/src/playback/sound/pulse_recovery.h"
#include "media/src/playback/dmx/dmx_protocols.h"
#include "media/src/playback/layer/media_layer.h"
#include "media/src/render/layer/blend.h"
#include "media/src/render/keystone/shared_keystone_mesh.h"
#include "media/src/render/output/video_window.h"
#include "media/src/base/engine_setup.h"
#include "media/src/shell/basic_media_offer.h"
#include "media/src/shell/power_request.h"
#include "media/src/shell/windows/vendrel_window.h"
#include "media/src/render/overlays/hud_grid.h"
#include "media/src/render/text/text_layer.h"
#include "media/src/shell/hud/hud_layer.h"
#include "media/src/shell/hud/hud_manager.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFile>
#include <QMessageBox>
#include <QScopeGuard>
#include <QThread>
#include <QUuid>

extern "C" {
#include <libavutil/log.h>
}

// Set only when construction and init() are over, so whatever asks for the player meanwhile gets
// null. The destructor clears it.
static Player *the_player;

// FFmpeg's levels grow with detail: errors (16), warnings (24) and info (32) pass, verbose (40)
// and debug (48) are dropped. Whatever passes is logged as LEVEL_INFO, errors too.
static void log_ffmpeg(void *, int level, const char *format, va_list arguments)
{
    if (level < AV_LOG_VERBOSE)
        Logger::vprintf(LEVEL_INFO, format, arguments);
}

static void load_extended_logging()
{
    // The name is relative, so the file is looked for in the working directory.
    QFile levels("extendedlogging");
    if (levels.exists() && Logger::instance())
        Logger::instance()->loadEnabledLevels(levels);
}

static void log_audio_devices()
{
    if (!Logger::isEnabled(LEVEL_DEBUG))
        return;
    const QList<QAudioDeviceInfo> devices = audioOutputDevices();
    log_printf(LEVEL_DEBUG, "%d audio devices", devices.size());
    for (const QAudioDeviceInfo &device : devices)
        log_printf(LEVEL_DEBUG, "Audio device: %s", qPrintable(device.deviceName()));
}

static void log_audio_device(unsigned number)
{
    const QList<QAudioDeviceInfo> devices = audioOutputDevices();
    // The number comes from the settings and may lie beyond the present list. With two devices, 0
    // and 1 are logged, and 2 is passed over.
    if (number < unsigned(devices.size()) && Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "Audio output to %s", qPrintable(devices[int(number)].deviceName()));
}

// ---- Set-up ----------------------------------------------------------------------------------------------

Player *Player::instance(bool create, QObject *parent)
{
    // Catches a call from within the construction, for instance out of the event loop of the error
    // box in checkOpenGLVersion(). `the_player` is still null then, and a second player would be
    // made.
    static bool creating = false;
    if (the_player || !create)
        return the_player;
    if (QThread::currentThread() != QCoreApplication::instance()->thread())
        return nullptr;
    if (creating) {
        qDebug("Already Creating Player instance, returning null");
        return nullptr;
    }
    creating = true;
    const auto created = qScopeGuard([] { creating = false; });
    auto *player = new Player(parent);
    if (!player->ready)
        emit player->shuttingDown();
    else if (player->checkOpenGLVersion())
        player->init();
    // A player whose set-up failed is kept and returned as well, so later calls don't try again.
    // isInitialised() tells the difference.
    return the_player = player;
}

Player::Player(QObject *parent) : QObject(parent), ready(initPlayerEngine())
{
    // Without the engine no windows are made, and their pointers stay null. The destructor stops
    // at the same test before it uses them.
    if (!ready)
        return;
    load_extended_logging();
    media_set_callback(onMediaCallback);
    av_log_set_callback(log_ffmpeg);
    {
        const QMutexLocker lock(&enginePassMutex);
        comms_init();
        option_remote_access = 1; // lets consoles hear of this machine
        comms_age_console_table();
    }
    makeWindows();
    // A missing identity is made once and saved at once, so that the next start finds the same
    // one.
    if (identity_uuid.isNull()) {
        identity_uuid = QUuid::createUuid();
        configuration.save();
    }
}

int Player::onMediaCallback(int, int, int, int, int, int)
{
    // The arguments aren't used: each report counts as a possible change. Reports that come during
    // the set-up find no player yet and are dropped.
    if (the_player)
        emit the_player->serverNameChanged();
    return 0;
}

void Player::makeWindows()
{
    videoWindow = std::make_unique<VideoWindow>(this, configuration, &clock);
    videoWindow->setShown(false);
    connect(videoWindow.get(), &VideoWindow::outputSizeChanged, this, &Player::setOutputSize);
    // Without a status file there is no saved choice to follow, so the output starts as a window.
    // Its place has to be set before the frame is made from this configuration.
    const bool windowed = !statusFileWasRead || configuration.hasOption(VO_WINDOWED);
    if (!statusFileWasRead)
        configuration.setWindowRect(Screens::placeWindowRect({}, true));
    outputFrame = std::make_unique<VendrelWindow>(videoWindow.get(), &configuration, &mediaManager,
                                                  windowed ? VendrelWindow::Start::WINDOWED
                                                           : VendrelWindow::Start::FULL_SCREEN);
    outputFrame->restoreWindowState();
    screens.widget = outputFrame.get();
    connect(&screens, &Screens::changed, outputFrame.get(), &VendrelWindow::screensChanged);
    connect(outputFrame.get(), &VendrelWindow::closing, this, &Player::quit);
    connect(outputFrame.get(), &VendrelWindow::fullScreenChanged, this, &Player::fullScreenChanged);
    // Without a value, `lastStatusText` differs from any text, even an empty one. So the next
    // status tick fills the line of the control window that has just opened.
    connect(outputFrame.get(), &VendrelWindow::controlWindowOpen, this, [this] { lastStatusText.reset(); });
    // startRendering and stopRendering are queued, so that showing and hiding the window never runs them
    // within one another.
    connect(this, &Player::startRendering, this, &Player::onStartRendering, Qt::QueuedConnection);
    connect(this, &Player::stopRendering, this, &Player::onStopRendering, Qt::QueuedConnection);
}

bool Player::checkOpenGLVersion()
{
    // The frame is shown once, as the output's place in it isn't made before. Nobody may see that: GNOME
    // leaves out a window that is hidden at once and then shown again.
    outputFrame->setAttribute(Qt::WA_DontShowOnScreen);
    outputFrame->show();
    outputFrame->hide();
    outputFrame->setAttribute(Qt::WA_DontShowOnScreen, false);
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Player::checkOpenGLVersion() - window->initialiseGLContext()");
    QString error;
    if (videoWindow->initialiseGLContext(error))
        return true;
    // The box runs an event loop of its own until the operator closes it. Then false keeps
    // instance() from calling init(), and `initialised` stays false.
    QMessageBox(QMessageBox::Critical, "Vendrel", error).exec();
    videoWindow->close();
    emit shuttingDown();
    return false;
}

void Player::init()
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Player::init2() - Started");
    log_audio_devices();
    videoWindow->setEnabled(true);
    // The blend presets need a current context, here and again in the destructor, where they are
    // released.
    videoWindow->makeCurrent();
    acquireBlendPresets();
    initLayers();
    initThumbnails();
    initHud();
    initPixmap();
    connectStatus(); // never disconnected: a conversion may end while the output is hidden
    enterMode();

    // Writes into hudLayer, so the HUD has to exist by now.
    updateDmxStatus();
    connect(&configuration, &Configuration::dmxUniverseChanged, this, &Player::onDmxConfigChanged);
    connect(&configuration, &Configuration::dmxChannelChanged, this, &Player::onDmxConfigChanged);
    connect(&configuration, &Configuration::dmxProtocolChanged, this, &Player::onDmxConfigChanged);
    connect(&configuration, &Configuration::interfaceChanged, this, &Player::onDmxConfigChanged);
    connect(&configuration, &Configuration::networkSettingsChanged, this, &Player::followModeSetting);
    connect(&configuration, &Configuration::saveFailed, this,
            [this] { statusReceiver.error(tr("The settings can't be saved. Is the disk full?")); });
    // This text is the beginning of the one that saveFailed reports, so whoever changes one
    // wording has to look at the other.
    connect(&configuration, &Configuration::saved, this,
            [this] { statusReceiver.forgetErrors(tr("The settings can't be saved")); });
    saveAgain.setSingleShot(true);
    // Save again by itself: the disk may have room by then, and a power cut may come before the next change.
    saveAgain.setInterval(5000);
    // Each failure starts the single-shot timer again, so the attempts go on every five seconds
    // until one reports no failure. A failure in between starts the five seconds anew.
    connect(&configuration, &Configuration::saveFailed, &saveAgain, qOverload<>(&QTimer::start));
    connect(&saveAgain, &QTimer::timeout, &configuration, &Configuration::save);
    connect(outputFrame.get(), &VendrelWindow::visibleChanged, this, &Player::onVisibleChanged);
    connect(&configuration, &Configuration::audioDeviceChanged, this, log_audio_device);
    findAudioDevice();
    log_audio_device(configuration.audioDevice());
    // The callback holds `this`, so the destructor puts an empty one in its place. The signal is
    // emitted even if the number has stayed the same.
    whenSoundServerComes([this] {
        findAudioDevice();
        emit configuration.audioDeviceChanged(int(configuration.audioDevice())); // films that play get sound
    });
    // The intervals are in milliseconds: the date is logged every 15 minutes, and the status line
    // is refreshed ten times a second.
    dateTimer.start(900'000, Qt::CoarseTimer, this);
    secondTimer.start(1000, Qt::CoarseTimer, this);
    statusTimer.start(100, Qt::CoarseTimer, this);
    offerBasicMediaAtStart(this, &mediaManager);
    configuration.geometryTracking = true;
    // From here on the destructor saves the settings and releases the blend presets; after an
    // earlier end it does neither.
    initialised = true;
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Player::init2() - Completed");
}

// ---- The end ---------------------------------------------------------------------------------------------

Player::~Player()
{
    endPixmaps(); // first, as the desktop may end the program before all the rest is done
    // Sent while the layers and windows still exist, so that receivers can let go of them.
    emit resourcesInvalid();
    whenSoundServerComes({});
    // Cleared before the callback is taken away, so a report that comes in between finds no player
    // to signal.
    the_player = nullptr;
    media_set_callback(nullptr);
    if (!ready)
        return;
    // The frame lives on until the members are destroyed, and its signals mustn't reach a player
    // that is half gone.
    outputFrame->disconnect(this);
    if (started)
        undoStart();
    timingEngine.stop(); // the clock calls the layers, which end next
    dmxWorker.stop();
    if (initialised)
        configuration.save(); // save before the wait for threads, which a hanging device can make endless
    // All layers are asked to quit before any is waited for, so their threads can end side by
    // side. If each of eight took a second, the wait would be about one second instead of eight.
    // Entries are null if init() never ran.
    for (const auto &layer : mediaLayers) {
        if (layer)
            layer->quitThreads();
    }
    for (const auto &layer : mediaLayers) {
        if (layer)
            layer->waitThreads();
    }
    if (!initialised)
        return;
    videoWindow->create(); // makes the surface anew, which a closed window has lost
    videoWindow->makeCurrent();
    releaseBlendPresets();
}

void Player::quit()
{
    // This only tells the event loop to end; the lines below still run before it does.
    QCoreApplication::quit();
    // DMX levels that are still on their way would draw without a surface.
    for (int i = 0; i < DMXDecoder::SLOT_COUNT; ++i)
        dmxDecoder.setControllerEnabled(i, false);
    statusTimer.stop();
    secondTimer.stop();
    dateTimer.stop();
    emit shuttingDown();
}

void Player::shutDownSystem()
{
    log_printf(LEVEL_WARNING, "System shutdown requested.");
    powerRequest = POWER_OFF;
    quit();
}

void Player::restartSystem()
{
    log_printf(LEVEL_WARNING, "System restart requested.");
    powerRequest = POWER_REBOOT;
    quit();
}

// ---- What the operator and the console are told ----------------------------------------------------------

void Player::showWindow()
{
    // makeWindows() has switched the picture off, so it is switched on here before its frame
    // appears.
    videoWindow->setShown(true);
    outputFrame->show();
}

void Player::setOutputSize(const QSize &size)
{
    // The window may report its size before init() has made the layers, as checkOpenGLVersion()
    // shows the frame first. Empty entries are skipped for that reason.
    for (const auto &layer : mediaLayers) {
        if (layer)
            layer->setScreenSize(size);
    }
    if (textLayer)
        textLayer->setScreenSize(size);
}

// Finds the chosen sound device by its name, as the list may have another order than yesterday. A device that
// is away today stays chosen for another day.
void Player::findAudioDevice()
{
    constexpr int remembered = 8; // the settings have room for so many devices
    const QList<QAudioDeviceInfo> devices = audioOutputDevices().mid(0, remembered);
    const QString name = configuration.audioDeviceName();
    if (name.isEmpty() && pulseEngineWithoutServer()) // the number may be from the sound server's list
        return;
    const unsigned last = configuration.audioDevice();
    // Stays at 0, the first device, if nothing matches.
    unsigned number = 0;
    // Counting down lets the lowest match win among equal names: for B in the list A, B, B, number
    // 2 is found first and then replaced by 1.
    for (int i = devices.size() - 1; i >= 0; --i) {
        if (name.isEmpty() ? unsigned(i) == last : devices[i].deviceName() == name)
            number = unsigned(i);
    }
    // An old number gets its name here. Otherwise only the number is set and the chosen name
    // stays: if B is wanted and the list is A, C, number 0 is used, and audioTrouble() reports
    // that sound goes to A.
    if (name.isEmpty() && number > 0) // the settings are from a version that kept no names
        configuration.chooseAudioDevice(number, devices[int(number)].deviceName());
    else if (!devices.isEmpty())
        configuration.setAudioDevice(number);
    if (const QString trouble = audioTrouble(); !trouble.isEmpty())
        log_printf(LEVEL_WARNING, "%s", qPrintable(trouble));
}

QString Player::audioTrouble() const
{
    const QString wanted = configuration.audioDeviceName();
    // value() gives a device without a name when the number is beyond the list, and the text below
    // then says that there is no sound.
    const QString used = audioOutputDevices().value(int(configuration.audioDevice())).deviceName();
    if (wanted.isEmpty() || used == wanted)
        return {};
    return used.isEmpty() ? QString("No sound: %1 isn't there").arg(wanted)
                          : QString("Sound goes to %1: %2 isn't there").arg(used, wanted);
}

// The mark belongs to the decoder, which works on the "dmx" thread. invokeMethod has the reset
// done there, so the GUI thread doesn't write to it in the middle of a packet.
void Player::onDmxConfigChanged()
{
    // The next packet counts as new, even when the other universe has had as many packets.
    QMetaObject::invokeMethod(&dmxDecoder, [this] { dmxDecoder.lastReceiveMark = 0; });
    updateDmxStatus();
}

void Player::updateDmxStatus()
{
    const unsigned protocol = configuration.dmxProtocol();
    // The setting counts from 0, but sACN's universes start at 1: a setting of 0 is shown as 1
    // there, and as 0 for other protocols.
    const unsigned universe = configuration.dmxUniverse() + (protocol == DMX_SACN ? 1 : 0);
    // In quick mode a setting of 4 is shown as channel 5. Full mode leaves the setting aside and
    // shows 1.
    const unsigned channel = (quickMode() ? configuration.dmxChannel() : 0) + 1;
    outputFrame->setTitleText(QString("%1 (%2 %3, Uni - Chan ( %4-%5 ) )")
                                  .arg(quickMode() ? " Quick" : " Full", dmxProtocolName(protocol)->name,
                                       configuration.ipAddress().toString())
                                  .arg(universe)
                                  .arg(channel));
    updateHudInfoLines();
    hudLayer->setInfoLine(3, QString("Univ: %1 (%2)").arg(universe).arg(dmxProtocolName(protocol)->name));
}

static void set_timecode(long value)
{
    // Both calls share one lock, so no other holder of the mutex sees the new value without its
    // offset.
    const QMutexLocker lock(&enginePassMutex);
    set_timecode_value(int32_t(value));
    add_timecode_offset(int32_t(value), 1);
}

void Player::onReportTimecode(long hundredths)
{
    set_timecode(long(tc_hundredths_to_frames(uint32_t(hundredths))));
}

void Player::selectTimecodeLayer(int layer)
{
    // Marks or unmarks the layer that `timecodeLayer` names, and tells whether there is one.
    // Layers count from 1 and the array from 0, so layer 3 is mediaLayers[2].
    const auto report = [this](bool on) {
        const bool known = timecodeLayer >= 1 && timecodeLayer <= MEDIA_LAYER_COUNT;
        if (known)
            mediaLayers[size_t(timecodeLayer - 1)]->timecodeSource = on;
        return known;
    };
    // The old layer has to be unmarked before the number changes, or two layers would be sources.
    // From 2 to 5, index 1 is cleared and index 4 set; from 5 to 0, index 4 is cleared and the
    // timecode returns to 0.
    report(false);
    timecodeLayer = layer;
    if (!report(true))
        set_timecode(0);
}

void Player::everySecond()
{
    // As this runs once a second, the count can stand for frames per second.
    hudLayer->frameRate = videoWindow->takeRenderCount();
    hudLayer->timeText = QTime::currentTime().toString(Qt::TextDate);
    configuration.followNetwork();
    // Taken only now, so that followNetwork() runs without it.
    const QMutexLocker lock(&enginePassMutex);
    comms_age_console_table();
}

void Player::updateStatusLine()
{
    // Comes first, so that no message is taken after its time is over.
    statusReceiver.expire();
    hudLayer->setProgress(statusReceiver.takeStatus().text, statusReceiver.hasError(),
                          statusReceiver.takeProgress(statusReceiver.progressList),
                          statusReceiver.takeProgress(statusReceiver.partProgressList));
    hudManager->update();
    QString text = statusReceiver.line();
    // Noted before other texts fill the gap. With no current message, the first of these that has
    // something to say is shown: a past error, the data directory, the network adapter, the sound.
    const bool idle = text.isEmpty();
    if (idle)
        text = statusReceiver.pastError();
    if (text.isEmpty())
        text = datadir_trouble();
    if (text.isEmpty())
        text = QString::fromStdString(net_adapter_trouble());
    if (text.isEmpty())
        text = audioTrouble();
    // Spares the window ten identical updates a second.
    if (text == lastStatusText)
        return;
    lastStatusText = text;
    // A text shown while idle is one of the troubles above, and so counts as an error. Otherwise
    // the receiver decides.
    outputFrame->setStatusText(text, idle ? !text.isEmpty() : statusReceiver.hasError());
}

void Player::timerEvent(QTimerEvent *event)
{
    // A QBasicTimer has no signal of its own; its ticks arrive here and are told apart by their
    // ids.
    if (event->timerId() == statusTimer.timerId())
        updateStatusLine();
    else if (event->timerId() == secondTimer.timerId())
        everySecond();
    else if (event->timerId() == dateTimer.timerId() && Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "%s",
                   qPrintable(QDateTime::currentDateTime().toString("yyyy-MM-dd hh:mm:ss")));
}
