// The settings of the DMX input, the network and the sound. The dialog changes nothing by itself, but signals
// every change at once. Universes and channels are shown as desks count them.
#pragma once

#include <QDialog>
#include <QHostAddress>

class QComboBox;
class QGridLayout;
class QLabel;
class QSpinBox;

class HdSettingsDialog : public QDialog
{
    Q_OBJECT

public:
    explicit HdSettingsDialog(QWidget *parent = nullptr);

    void setQuickMode(bool on);
    void setProtocol(unsigned protocol);
    void setUniverse(unsigned universe); // call this after setProtocol
    void setChannel(unsigned channel);
    void setAudioDevice(unsigned device);

    bool quickMode() const;
    unsigned protocol() const;
    unsigned universe() const;
    unsigned channel() const;

signals:
    void liveUpdate(int value);
    void addressChosen(const QHostAddress &address, const QHostAddress &mask); // the user's choice
    void audioDeviceChosen(unsigned device, const QString &name);              // the user's choice

private slots:
    void checkUniverseLimits(int protocol);
    void updateChannelEnable(int mode);
    void updateSettings(int value);
    void updateAddress();

private:
    QWidget *buildDmxBox();
    QWidget *buildAudioBox();
    void fillLists();
    void connectControls();

    QComboBox *modeToggle;
    QComboBox *protocolComboBox;
    QSpinBox *universeSpinBox;
    QLabel *channelLabel;
    QSpinBox *channelSpinBox;
    QComboBox *ipComboBox;
    QComboBox *deviceComboBox;
    int lastProtocol = 0;
};
