// The visualiser's settings: what the 3D views and the plot show, and which console is followed.
//
// It holds no settings of its own. Set it from Vis::Settings, then connect its signals to their slots; only
// the network's controls act on the engine themselves.
#pragma once

#include <QDialog>
#include <vector>

#include "sceniva/scene/engine/view_options.h"

class ConsoleListModel;
class QCheckBox;
class QComboBox;
class QGroupBox;
class QModelIndex;
class QSlider;
class QTableView;

class SettingsDialog : public QDialog
{
    Q_OBJECT

public:
    explicit SettingsDialog(QWidget *parent = nullptr);

signals:
    void renderOptionsChanged(Vis::RenderOptions opt, Vis::RenderOptions mask);
    void beamBrightnessChanged(float f, bool updateKes);
    void roomBrightnessChanged(float f, bool updateKes);
    void plotOptionsChanged(Plot::Options plotOptions);

public slots:
    void setRenderOptions(Vis::RenderOptions opts);
    void checkRendererOptions(); // enables the options that the renderer offers
    void setBeamBrightness(float f);
    void updateBeamBrightness(int f);
    void setRoomBrightness(float f);
    void updateRoomBrightness(int i);
    void setCameraEnabled(bool b); // a DMX camera sets the brightness then
    void updateRenderOptions();
    void setPlotOptions(Plot::Options options);
    void updatePlotOptions();
    void updateInterface(int);
    void setConIpAddr(uint ip); // the console to follow
    void updateConsoleList();
    void refreshConsoleList();
    void listClicked(const QModelIndex &index);
    void setConnectionState(Vis::ConnectionState cs, const QString &);
    void refreshNetworkTab();

private:
    QWidget *makeRenderingTab();
    QWidget *makePlotTab();
    QWidget *makeNetworkTab();
    QWidget *makeBrightnessFrame();
    QWidget *makeConsoleHeading();
    QTableView *makeConsoleView();
    void addRenderOptions(QGroupBox *box, int first, int count);
    void fillInterfaces();
    void fitConsoleView();
    void follow(uint ip);

    std::vector<QCheckBox *> renderBoxes; // in the order of their table
    QGroupBox *advancedBox;
    QSlider *beamSlider, *roomSlider;
    QCheckBox *reorderSelection, *showDimensionsGrid;
    QComboBox *interfaces;
    QTableView *consoleView;
    ConsoleListModel *consoles;
    bool cameraEnabled = false;
};
