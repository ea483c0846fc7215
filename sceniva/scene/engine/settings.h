#pragma once
// The visualiser's settings, one object for all windows. It lives on the GUI thread, as long as somebody
// holds it, and its timer is what makes the engine tick: the main window holds it all the time.
//
// Most values are also in the show's setup_vis_settings, which is how they survive a restart.

#include <memory>

#include <QObject>
#include <QString>

#include "sceniva/scene/engine/view_options.h"

namespace Vis
{

class Settings : public QObject
{
    Q_OBJECT

public:
    Settings();

    RenderOptions renderOptions() const { return render; }
    float beamBrightness() const { return beams; }
    float roomBrightness() const { return room; }
    ReportOptions reportOptions() const { return report; }
    Plot::Options plotOptions() const { return plot; }
    FocusBaseType focusBaseType() const { return baseType; }
    uint focusBasePalette() const { return basePalette; }
    bool isDMXCameraEnabled() const { return dmxCamera; }
    ProjectionType projection() const { return shownProjection; }
    Source source() const { return shownSource; }
    ConnectionState connectionState() const { return connection; }
    QString connectionInfo() const { return connectionText; } // an address, a console's name, or a show file
    // Channels of each console, where several share a buffer.
    uint32_t quadNumChans() const { return consoleChannels; }
    bool reduceGPUQueue() const { return shortQueue; }
    bool isBrisko() const { return brisko; } // the console is one of the Brisko family
    bool showSourceMenu() const { return sourceMenu; }
    bool isConnected() const { return !brisko && connection == CONNECTION_READY; }

signals:
    void renderOptionsChanged(Vis::RenderOptions options);
    void beamBrightnessChanged(float beamBrightness);
    void roomBrightnessChanged(float roomBrightness);
    void plotOptionsChanged(Plot::Options plotOptions);
    void focusBaseTypeChanged(Vis::FocusBaseType type);
    void focusBasePaletteChanged(uint palette);
    void DMXCameraEnabledChanged(bool enabled);
    void resetCamera();
    void reportOptionsChanged(Vis::ReportOptions options);
    void projectionChanged(Vis::ProjectionType projection);
    void sourceChanged(Vis::Source source);
    void allSettingsReset();
    void connectionStateChanged(Vis::ConnectionState state, QString info);
    void livePreviewEnabledChanged(bool isEnabled);
    void splitPreviewRequested(bool enable);
    void startReducedGPUQueue();
    void reduceGPUQueueChanged(bool reduced);
    void isBriskoChanged(bool isBrisko);
    void showSourceMenuChanged(bool showSourceMenu);

    // updateKes: the engine and the consoles get the new value too. False for what came from there.
public slots:
    void setRenderOptions(Vis::RenderOptions options, Vis::RenderOptions mask = Vis::RenderOptions(0xffff));
    void setRenderOption(Vis::RenderOption option, bool on); // of the low 16 bits
    void setReportOptions(Vis::ReportOptions options);
    void setPlotOptions(Plot::Options options);
    void setQuadNumChans(uint32_t channels);
    void setDMXCameraEnabled(bool enabled);
    void DMXCameraOn(Vis::ProjectionType projection);
    void DMXCameraOff(); // back to the projection before it
    void resetReduceGPUQueue();
    void reset(); // takes the values that the show has stored
    void requestSplitPreview(bool enable);
    void setReduceGPUQueue();
    void setIsBrisko(bool isBrisko);
    void setProjection(Vis::ProjectionType projection, bool updateKes = true);
    void setSource(Vis::Source source, bool updateKes = true);
    void resetVisualiser(bool updateKes = true);
    void resetSourceAndBrightness(bool updateKes = true);
    void setBeamBrightness(float brightness, bool updateKes = true);
    void setRoomBrightness(float brightness, bool updateKes = true);
    void setFocusBaseType(Vis::FocusBaseType type);
    void toggleFocusBaseType(); // to the programmer's pan and back
    void setFocusBasePalette(uint palette);
    void checkConnectionState(); // one engine tick, then a look at the link to the console
    void checkLivePreview();

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    void changeRenderOptions(RenderOptions options);
    void changeFocusBaseType(FocusBaseType type);
    void setConnection(ConnectionState state, const QString &info);

    RenderOptions render;
    float beams = 0, room = 0;
    ReportOptions report;
    Plot::Options plot;
    FocusBaseType baseType = FOCUS_BASE_DEFAULT, previousBaseType = FOCUS_BASE_DEFAULT;
    uint basePalette = 0;
    bool dmxCamera = false;
    ProjectionType shownProjection = PROJECTION_PERSPECTIVE, savedProjection = PROJECTION_PERSPECTIVE;
    Source shownSource = SOURCE_OUTPUT;
    int timerId;
    ConnectionState connection = CONNECTION_UNKNOWN;
    QString connectionText;
    uint32_t consoleChannels = 0;
    bool shortQueue = false;
    bool brisko = false;
    bool sourceMenu = true;
};

} // namespace Vis

std::shared_ptr<Vis::Settings> vis_settings(); // makes them when nobody holds any
bool vis_settings_exists();
int vis_settings_reset(); // after the show's settings changed: the rooms are built again, too
