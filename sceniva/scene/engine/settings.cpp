/*
 * Holds the visualiser's choices and passes changes on to the windows, the show's stored settings
 * and the engine. A typical setter ignores a value that is already in place, else takes it over,
 * stores it and emits a signal; reset() goes the other way and loads what the show has stored. The
 * timer runs the engine's tick and then derives the connection state from the engine's link to the
 * console, from which the live preview follows. The object is shared through a weak pointer, so it
 * ends with its last holder.
 */
#include "sceniva/scene/engine/settings.h"

#include <QHostAddress>
#include <QTimer>
#include <QTimerEvent>
#include <QtEndian>

#include "engine/comms/comms.h"
#include "engine/show/edits/sync.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/console_requests.h"
#include "sceniva/scene/engine/lifecycle.h"
#include "sceniva/scene/focus_line_data.h"
#include "sceniva/scene/hooks.h"

namespace
{

// 25 ticks a second.
constexpr int TICK_MS = 40;
constexpr int LIVE_PREVIEW_DELAY_MS = 2000; // a link that comes back at once changes nothing

std::weak_ptr<Vis::Settings> shared_settings;

// Replaces the old bit by its two successors and leaves other bits alone: 0x3 becomes 0x1 | 0x4 |
// 0x8 = 0xd. Options without the old bit come back unchanged, so it can be applied repeatedly.
uint32_t with_new_form(uint32_t options)
{
    if (!(options & Vis::HideDetailBeams))
        return options;
    return (options & ~Vis::HideDetailBeams) | Vis::HideMultiElementBeams | Vis::HideStaticColourMixBeams;
}

QString dotted(uint32_t ip)
{
    return QHostAddress(qFromBigEndian(ip)).toString();
}

QString label_of_console(uint32_t ip)
{
    char text[64] = "";
    comms_console_label(ip, text);
    return QString::fromUtf8(text);
}

} // namespace

std::shared_ptr<Vis::Settings> vis_settings()
{
    std::shared_ptr<Vis::Settings> settings = shared_settings.lock();
    if (settings)
        return settings;
    settings = std::make_shared<Vis::Settings>();
    shared_settings = settings;
    // These connections end with the settings object, so they are made again for each new one. The
    // constructor has already run reset() by now, so the signals of that first load don't reach
    // the focus line.
    Vis::FocusLineData *line = vis_focus_line_data();
    QObject::connect(settings.get(), &Vis::Settings::focusBasePaletteChanged, line,
                     &Vis::FocusLineData::announce);
    QObject::connect(settings.get(), &Vis::Settings::focusBaseTypeChanged, line,
                     &Vis::FocusLineData::announce);
    return settings;
}

bool vis_settings_exists()
{
    return !shared_settings.expired();
}

// Without a settings object there is nothing to reload: the next one reads the stored values in
// its constructor.
int vis_settings_reset()
{
    engine_refresh_flags |= REFRESH_ITEMS;
    if (const auto settings = shared_settings.lock())
        settings->reset();
    return 1;
}

namespace Vis
{

Settings::Settings() : timerId(startTimer(TICK_MS, Qt::CoarseTimer))
{
    reset();
}

void Settings::timerEvent(QTimerEvent *event)
{
    if (event->timerId() == timerId)
        checkConnectionState();
}

// ---- Options ---------------------------------------------------------------------------------------------

void Settings::changeRenderOptions(RenderOptions options)
{
    render = options;
    setup_vis_settings.render_options = uint32_t(options);
    emit renderOptionsChanged(render);
}

// Only bits in the mask can change. With 0x11 stored, options 0x4 and mask 0xf, the changed bits
// are 0x5 and the result is 0x14: 0x1 goes, 0x4 comes, and 0x10 stays because it is outside the
// mask.
void Settings::setRenderOptions(RenderOptions options, RenderOptions mask)
{
    uint32_t wanted = uint32_t(options);
    if (mask & HideDetailBeams)
        wanted = with_new_form(wanted);
    const uint32_t stored = setup_vis_settings.render_options;
    const uint32_t changed = uint32_t(mask) & (stored ^ wanted);
    if (changed)
        changeRenderOptions(RenderOptions(stored ^ changed));
    else
        render = RenderOptions(stored);
}

// Switching on needs a bit that isn't stored yet, switching off needs all bits of the option to be
// stored; otherwise the options stay as they are. Switching on 0x2 with 0x1 stored gives 0xd,
// since the old bit is never stored as such.
void Settings::setRenderOption(RenderOption option, bool on)
{
    const uint32_t bits = option & 0xffff;
    const uint32_t stored = setup_vis_settings.render_options;
    uint32_t wanted = stored;
    if (on && (!bits || (bits & ~stored)))
        wanted = with_new_form(stored | bits);
    else if (!on && bits && !(bits & ~stored))
        wanted = with_new_form(stored & ~bits);
    if (wanted != stored)
        changeRenderOptions(RenderOptions(wanted));
}

void Settings::setReportOptions(ReportOptions options)
{
    // The member is set before the signal goes out, so a slot that sets the same value again ends
    // here instead of looping.
    if (options == report)
        return;
    report = options;
    setup_vis_settings.report_options = uint32_t(report);
    emit reportOptionsChanged(report);
}

void Settings::setPlotOptions(Plot::Options options)
{
    if (options == plot)
        return;
    plot = options;
    setup_vis_settings.plot_options = uint32_t(plot);
    emit plotOptionsChanged(plot);
}

// With updateKes false the show's stored brightness stays as it is, which reset() relies on.
void Settings::setBeamBrightness(float brightness, bool updateKes)
{
    if (brightness == beams)
        return;
    beams = brightness;
    if (updateKes)
        setup_vis_settings.beam_brightness = beams;
    emit beamBrightnessChanged(beams);
}

void Settings::setRoomBrightness(float brightness, bool updateKes)
{
    if (brightness == room)
        return;
    room = brightness;
    if (updateKes)
        setup_vis_settings.room_brightness = room;
    emit roomBrightnessChanged(room);
}

// Emits no signal: whoever needs the number has to ask for it.
void Settings::setQuadNumChans(uint32_t channels)
{
    consoleChannels = channels;
}

// The change is announced once, but the start signal goes out on every call. Slots should take the
// state from the argument, because shortQueue is set only after the first signal.
void Settings::setReduceGPUQueue()
{
    if (!shortQueue)
        emit reduceGPUQueueChanged(true);
    shortQueue = true;
    emit startReducedGPUQueue();
}

void Settings::resetReduceGPUQueue()
{
    shortQueue = false;
    emit reduceGPUQueueChanged(false);
}

void Settings::requestSplitPreview(bool enable)
{
    emit splitPreviewRequested(enable);
}

// ---- Where heads turn to ---------------------------------------------------------------------------------

void Settings::changeFocusBaseType(FocusBaseType type)
{
    baseType = type;
    setup_vis_settings.focus_base_type = baseType;
    emit focusBaseTypeChanged(baseType);
}

void Settings::setFocusBaseType(FocusBaseType type)
{
    // The upper limit also refuses unknown numbers from a stored show, such as 4; the type in use
    // then stays.
    if (type != baseType && type <= FOCUS_BASE_PALETTE)
        changeFocusBaseType(type);
}

// From FOCUS_BASE_CURRENT the first call goes to the programmer and the second back to
// FOCUS_BASE_CURRENT. If the programmer was chosen in another way, the way back leads to the type
// before the last toggle, or to the default.
void Settings::toggleFocusBaseType()
{
    if (baseType != FOCUS_BASE_PROGRAMMER) {
        previousBaseType = baseType;
        changeFocusBaseType(FOCUS_BASE_PROGRAMMER);
    } else if (previousBaseType != FOCUS_BASE_PROGRAMMER) {
        changeFocusBaseType(previousBaseType);
    }
}

void Settings::setFocusBasePalette(uint palette)
{
    if (palette == basePalette)
        return;
    basePalette = palette;
    setup_vis_settings.focus_base_palette = uint16_t(palette);
    emit focusBasePaletteChanged(palette);
}

// ---- What the views show ---------------------------------------------------------------------------------

void Settings::setProjection(ProjectionType projection, bool updateKes)
{
    if (projection == shownProjection)
        return;
    shownProjection = projection;
    if (updateKes) {
        // Set before the sending, because comms_send_view_state is given no value.
        vis_projection = projection;
        comms_send_view_state();
    }
    emit projectionChanged(projection);
}

void Settings::setSource(Source source, bool updateKes)
{
    if (source == shownSource)
        return;
    shownSource = source;
    if (updateKes) {
        vis_source = source;
        comms_send_view_state();
    }
    emit sourceChanged(source);
}

void Settings::setDMXCameraEnabled(bool enabled)
{
    if (enabled == dmxCamera)
        return;
    dmxCamera = enabled;
    emit DMXCameraEnabledChanged(enabled);
}

void Settings::DMXCameraOn(ProjectionType projection)
{
    setDMXCameraEnabled(true);
    // Saved only on the way into a camera projection, and before setProjection overwrites it. From
    // PROJECTION_TOP to 0x11 saves TOP; going on to 0x12 keeps it, so DMXCameraOff still returns
    // to TOP.
    if ((projection & PROJECTION_DMX_CAMERA) && !(shownProjection & PROJECTION_DMX_CAMERA))
        savedProjection = shownProjection;
    setProjection(projection);
}

void Settings::DMXCameraOff()
{
    setDMXCameraEnabled(false);
    // A projection that was chosen by hand in the meantime is kept.
    if (shownProjection & PROJECTION_DMX_CAMERA)
        setProjection(savedProjection);
}

void Settings::resetVisualiser(bool updateKes)
{
    resetSourceAndBrightness(updateKes);
    setProjection(PROJECTION_PERSPECTIVE, updateKes);
    // Emitted even if the projection was perspective already, since setProjection is silent then.
    emit resetCamera();
}

void Settings::resetSourceAndBrightness(bool updateKes)
{
    setSource(SOURCE_OUTPUT, updateKes);
    setRoomBrightness(1, updateKes);
    setBeamBrightness(0.5f, updateKes);
}

void Settings::reset()
{
    if (!show_data_sync_ip) { // else the console says what the views show
        vis_projection = PROJECTION_PERSPECTIVE;
        vis_source = SOURCE_OUTPUT;
    }
    // False, or the default brightnesses would overwrite the stored ones before they are read
    // below.
    resetVisualiser(false);
    // A copy, because the setters below write to setup_vis_settings and their signals run other
    // code in between.
    const VisSettings stored = setup_vis_settings;
    render = RenderOptions(stored.render_options);
    if (render & HideDetailBeams)
        changeRenderOptions(RenderOptions(with_new_form(stored.render_options)));
    setBeamBrightness(stored.beam_brightness, false);
    setRoomBrightness(stored.room_brightness, false);
    setReportOptions(ReportOptions(stored.report_options));
    setFocusBaseType(FocusBaseType(stored.focus_base_type));
    setFocusBasePalette(stored.focus_base_palette);
    setPlotOptions(Plot::Options(stored.plot_options));
    setDMXCameraEnabled(false);
    // Last, so that listeners find all values in place. It also covers render, which is usually
    // loaded above without a signal of its own.
    emit allSettingsReset();
}

// ---- The console -----------------------------------------------------------------------------------------

void Settings::setIsBrisko(bool isBrisko)
{
    if (isBrisko == brisko)
        return;
    brisko = isBrisko;
    emit isBriskoChanged(brisko);
    // isConnected() depends on brisko, so its answer may have changed with it.
    emit livePreviewEnabledChanged(isConnected());
    // Keeps sourceMenu the opposite of brisko, as the two start out.
    if (sourceMenu == brisko) {
        sourceMenu = !brisko;
        emit showSourceMenuChanged(sourceMenu);
    }
}

// Reports the state at the time of the call, not the one that started the delay.
void Settings::checkLivePreview()
{
    emit livePreviewEnabledChanged(isConnected());
}

// Ready and offline are announced to the live preview at once, other states after the delay. If
// the link drops and is ready again after 500 ms, the late call finds it ready, and no false was
// ever emitted. The timer is bound to this object and lapses with it.
void Settings::setConnection(ConnectionState state, const QString &info)
{
    connection = state;
    connectionText = info;
    emit connectionStateChanged(connection, connectionText);
    if (state == CONNECTION_READY || state == CONNECTION_OFFLINE)
        checkLivePreview();
    else
        QTimer::singleShot(LIVE_PREVIEW_DELAY_MS, Qt::CoarseTimer, this, &Settings::checkLivePreview);
}

// The cases go from the weakest link to the strongest and the first that fits returns, so each may
// rely on the ones before it having failed. The tick comes first, so that they see its results.
void Settings::checkConnectionState()
{
    vis_tick();
    if (net_sync_stopped) {
        const QString path = QString::fromUtf8(show_file_name);
        // The text is compared too, since another show file can be opened while offline.
        if (connection != CONNECTION_OFFLINE || connectionText != path)
            setConnection(CONNECTION_OFFLINE, path);
        return;
    }
    if (!vis_console_linked()) {
        const uint32_t address = comms_console_to_follow();
        const ConnectionState state = address ? CONNECTION_WAITING : CONNECTION_NONE;
        const QString info = address ? dotted(address) : QString();
        if (connection != state || connectionText != info)
            setConnection(state, info);
        return;
    }
    if (!vis_console_synced()) {
        // Only the state is compared, so the label is looked up once, when syncing begins.
        if (connection != CONNECTION_SYNCING)
            setConnection(CONNECTION_SYNCING, label_of_console(show_data_sync_ip));
        return;
    }
    // Runs on each tick, so connectionInfo() follows a renamed console, though no signal tells of
    // it while the state stays ready. If no entry matches, the earlier text remains. Both
    // arguments go into one arg() call, so a "%2" in a name isn't replaced.
    for (const ConsoleInfo &console : console_info)
        if (console.last_seen && console.ip == show_data_sync_ip)
            connectionText = QString("%1 : %2").arg(QString::fromUtf8(console.name), dotted(console.ip));
    if (connection != CONNECTION_READY)
        setConnection(CONNECTION_READY, connectionText);
}

} // namespace Vis
