/*
 * Makes the one Player in two steps and ties rendering to the control window's visibility. The
 * constructor brings up logging, comms and the window, and init() then connects the settings,
 * starts the timers and opens the way for start(). Showing or hiding the window emits a signal
 * whose queued slot calls start() or undoStart(). start() leads the engine's readDmx signal to
 * dmxReader, and undoStart() cuts that link while the timing engine runs on. If the engine's
 * set-up fails, the object exists but stays uninitialised, and start() does nothing.
 */
#include "media/src/playback/player.h"

#include "engine/comms/comms.h"
#include "engine/foundation/host/logger.h"
#include "engine/showfile/options.h"
#include "engine/showfile/setup.h"
#include "media/src/shell/engine_setup.h"
#include "media/src/shell/screens.h"
#include "media/src/shell/vendrel_window.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFile>
#include <QScopeGuard>
#include <QThread>
#include <QTimer>
#include <QUuid>

extern "C" {
#include <libavutil/log.h>
}

static Player *the_player;

static void log_step(const char *step)
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "%s", step);
}

static void log_ffmpeg(void *, int level, const char *format, va_list arguments)
{
    // FFmpeg's levels grow with the detail: AV_LOG_INFO (32) passes, while AV_LOG_VERBOSE (40) and
    // above are dropped.
    if (level < AV_LOG_VERBOSE)
        Logger::vprintf(LEVEL_INFO, format, arguments);
}

static void load_extended_logging()
{
    QFile levels("extendedlogging");
    if (levels.exists() && Logger::instance())
        Logger::instance()->loadEnabledLevels(levels);
}

Player *Player::instance(bool create, QObject *parent)
{
    static bool creating = false;
    // Once the player exists, any thread gets it here. Only the making is bound to the
    // application's thread.
    if (the_player || !create)
        return the_player;
    if (QThread::currentThread() != QCoreApplication::instance()->thread())
        return nullptr;
    // the_player is set only after init(), so a call from within the constructor or init() would
    // otherwise make a second player.
    if (creating) {
        qDebug("Already Creating Player instance, returning null");
        return nullptr;
    }
    creating = true;
    const auto created = qScopeGuard([] { creating = false; });
    auto *player = new Player(parent);
    if (player->ready)
        player->init();
    else
        emit player->shuttingDown();
    return the_player = player;
}

Player::Player(QObject *parent) : QObject(parent), ready(initPlayerEngine())
{
    // From here on controlWindow may be null, which is why the destructor tests it.
    if (!ready)
        return;
    load_extended_logging();
    av_log_set_callback(log_ffmpeg);
    {
        // everySecond() takes the same lock, as both age the console table.
        const QMutexLocker lock(&enginePassMutex);
        comms_init();
        option_remote_access = 1; // so that consoles hear of this machine
        comms_age_console_table();
    }
    controlWindow = std::make_unique<VendrelWindow>(
        Screens::placeWindowRect(configuration.windowRect(), !statusFileWasRead));
    connect(controlWindow.get(), &VendrelWindow::visibleChanged, this, &Player::onVisibleChanged);
    // Queued, so that showing and hiding the window never runs them within one another.
    connect(this, &Player::startRendering, this, &Player::onStartRendering, Qt::QueuedConnection);
    connect(this, &Player::stopRendering, this, &Player::onStopRendering, Qt::QueuedConnection);
    if (identity_uuid.isNull()) {
        identity_uuid = QUuid::createUuid();
        configuration.save();
    }
}

void Player::init()
{
    log_step("Player::init2() - Started");
    updateDmxStatus();
    connect(&configuration, &Configuration::dmxUniverseChanged, this, &Player::onDmxConfigChanged);
    connect(&configuration, &Configuration::dmxChannelChanged, this, &Player::onDmxConfigChanged);
    connect(&configuration, &Configuration::dmxProtocolChanged, this, &Player::onDmxConfigChanged);
    connect(&configuration, &Configuration::interfaceChanged, this, &Player::onDmxConfigChanged);
    // The date goes to the log every 15 minutes (900,000 ms).
    dateTimer.start(900'000, Qt::CoarseTimer, this);
    secondTimer.start(1000, Qt::CoarseTimer, this);
    connect(controlWindow.get(), &VendrelWindow::closing, this, &Player::quit);
    configuration.geometryTracking = true;
    // Until this is set, start() and onStartRendering() return at once, and the destructor doesn't
    // save the configuration.
    initialised = true;
    log_step("Player::init2() - Completed");
}

Player::~Player()
{
    // This goes out first, while the window, the engine and the settings still stand, so that
    // listeners can let go of them.
    emit resourcesInvalid();
    the_player = nullptr;
    // The window is destroyed after this body, as a member. Without the disconnect, its signals
    // could still call slots of a player that is half gone.
    if (controlWindow)
        controlWindow->disconnect(this);
    // The ticks stop before the thread that serves them, so no new read is sent to a worker that
    // has ended.
    timingEngine.stop();
    dmxWorker.stop();
    if (initialised)
        configuration.save();
}

void Player::showWindow()
{
    windowShown = true;
    controlWindow->show();
}

void Player::quit()
{
    // This only asks the event loop to end. The lines below still run, and listeners hear
    // shuttingDown before the loop returns.
    QCoreApplication::quit();
    secondTimer.stop();
    dateTimer.stop();
    emit shuttingDown();
}

// ---- Rendering -------------------------------------------------------------------------------------------

void Player::start()
{
    if (!initialised || started)
        return;
    log_step("Player::start() - Started");
    timingEngine.start();
    // dmxReader is the context of the connection, so runEngineTick runs in the thread where that
    // object lives, and not in the one that ticks.
    connect(timingEngine.engine(), &Engine::readDmx, &dmxReader, runEngineTick);
    dmxWorker.start(QThread::HighestPriority);
    started = true;
    QTimer::singleShot(200, Qt::PreciseTimer, this, &Player::startedUp);
    log_step("Player::start - Completed");
}

// The clock ticks on, for nobody.
void Player::undoStart()
{
    log_step("Player::undoStart() - Started");
    started = false;
    // Otherwise the reads pile up, and run all at once after the next start.
    disconnect(timingEngine.engine(), &Engine::readDmx, nullptr, nullptr);
    dmxWorker.stop();
    log_step("Player::undoStart() - Completed");
}

void Player::onVisibleChanged(bool visible)
{
    if (visible)
        emit startRendering();
    else
        emit stopRendering();
}

void Player::onStartRendering()
{
    // The flag pairs the calls: a second show without a hide between them starts nothing, and
    // onStopRendering() undoes only what was started.
    if (!initialised || renderingActive)
        return;
    renderingActive = true;
    start();
}

void Player::onStopRendering()
{
    if (!renderingActive)
        return;
    renderingActive = false;
    undoStart();
}

void Player::setOutputSize(const QSize &) {}

// ---- What the operator is told ---------------------------------------------------------------------------

void Player::onDmxConfigChanged()
{
    updateDmxStatus();
}

void Player::updateDmxStatus()
{
    // The order must match the values of the protocol setting, which is used as the index. A value
    // past the end shows an empty name.
    constexpr const char *names[] = {"Art-Net", "sACN", "Pathport", "Dravik"};
    const unsigned protocol = configuration.dmxProtocol();
    // The setting counts universes from 0, but sACN counts from 1: a stored 0 is shown as 1 for
    // sACN and as 0 for the others.
    const unsigned universe = configuration.dmxUniverse() + (protocol == DMX_SACN ? 1 : 0);
    // Channels are stored from 0 and shown from 1, so a stored 9 reads 10 in quick mode. Full mode
    // shows 1 whatever is stored.
    const unsigned channel = (quickMode() ? configuration.dmxChannel() : 0) + 1;
    controlWindow->setTitleText(QString("%1 (%2 %3, Uni - Chan ( %4-%5 ) )")
                                    .arg(quickMode() ? " Quick" : " Full",
                                         protocol < std::size(names) ? names[protocol] : "",
                                         configuration.ipAddress().toString())
                                    .arg(universe)
                                    .arg(channel));
}

void Player::everySecond()
{
    const QMutexLocker lock(&enginePassMutex);
    comms_age_console_table();
}

void Player::timerEvent(QTimerEvent *event)
{
    if (event->timerId() == secondTimer.timerId())
        everySecond();
    else if (event->timerId() == dateTimer.timerId() && Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "%s",
                   qPrintable(QDateTime::currentDateTime().toString("yyyy-MM-dd hh:mm:ss")));
}
