/*
 * Shows the settings for DMX and sound and passes on each change as a signal, while the values
 * stay in the controls themselves. The constructor builds the boxes, fills the lists and only then
 * connects the controls, so that filling sends nothing. Getters and setters convert between
 * numbers that count from 0 and those on screen. Setters that change a value also cause
 * liveUpdate, but the signals for address and audio device come only from the user's choice.
 */
#include "media/src/shell/windows/hd_settings_dialog.h"

#include "engine/startup/startup.h"
#include "media/src/playback/sound/audio_devices.h"
#include "media/src/playback/dmx/dmx_protocols.h"
#include "media/src/base/configuration.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QSignalBlocker>
#include <QSpinBox>
#include <QVBoxLayout>
#include <QtEndian>

namespace
{
QLabel *add_label(QGridLayout *grid, const QString &text, int row, int column = 0)
{
    auto *label = new QLabel(text);
    grid->addWidget(label, row, column, Qt::AlignRight | Qt::AlignVCenter);
    return label;
}

template <class Widget>
Widget *add_field(QGridLayout *grid, const char *name, int row, int column, int columns)
{
    // Made without a parent: the grid already belongs to a box, which takes the widget over when
    // it is added.
    auto *widget = new Widget;
    widget->setObjectName(name);
    grid->addWidget(widget, row, column, 1, columns);
    return widget;
}
} // namespace

HdSettingsDialog::HdSettingsDialog(QWidget *parent) : QDialog(parent)
{
    setObjectName("HdSettingsDialog");
    setWindowTitle(tr("Settings"));
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(buildDmxBox());
    layout->addWidget(buildAudioBox());
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    layout->addWidget(buttons);
    // The Close button has the reject role, so a click on it arrives as rejected.
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    resize(370, 318);
    fillLists();
    connectControls();
}

QWidget *HdSettingsDialog::buildDmxBox()
{
    auto *box = new QGroupBox(tr("DMX Settings"));
    auto *grid = new QGridLayout(box);
    add_label(grid, tr("Mode:"), 0);
    modeToggle = add_field<QComboBox>(grid, "modeToggle", 0, 1, 3);
    add_label(grid, tr(" Protocol:"), 1);
    protocolComboBox = add_field<QComboBox>(grid, "protocolComboBox", 1, 1, 3);
    add_label(grid, tr(" Universe:"), 2);
    universeSpinBox = add_field<QSpinBox>(grid, "universeSpinBox", 2, 1, 1);
    // Kept as a member because it is greyed out together with its spin box.
    channelLabel = add_label(grid, tr("Channel:"), 2, 2);
    channelSpinBox = add_field<QSpinBox>(grid, "channelSpinBox", 2, 3, 1);
    add_label(grid, tr(" IP Address:"), 3);
    ipComboBox = add_field<QComboBox>(grid, "ipComboBox", 3, 1, 3);
    grid->setColumnStretch(1, 1);
    grid->setColumnStretch(3, 1);

    for (QSpinBox *number : {universeSpinBox, channelSpinBox}) {
        number->setButtonSymbols(QAbstractSpinBox::PlusMinus);
        number->setToolTip(tr("You can type a number as well as using the spin buttons"));
    }
    // Shown from 1; channel() and setChannel() count from 0, so they work with 0 to 511.
    channelSpinBox->setRange(1, 512);
    return box;
}

QWidget *HdSettingsDialog::buildAudioBox()
{
    auto *box = new QGroupBox(tr("Audio Settings"));
    auto *grid = new QGridLayout(box);
    add_label(grid, tr("Device: "), 0);
    deviceComboBox = add_field<QComboBox>(grid, "deviceComboBox", 0, 1, 1);
    // The box may be narrower than its texts, as names of sound cards are long.
    deviceComboBox->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    grid->setColumnStretch(1, 1);
    return box;
}

void HdSettingsDialog::fillLists()
{
    modeToggle->addItems({tr("Full mode"), tr("Quick mode")});
    // Added in the order of their numbers, since the index in the list serves as the protocol
    // number elsewhere.
    for (unsigned i = 0; i < dmxProtocolCount(); ++i)
        protocolComboBox->addItem(dmxProtocolName(i)->name);
    fillInterfaceCombo(ipComboBox);
    constexpr int remembered = 8; // the settings have room for so many devices
    for (const QAudioDeviceInfo &device : audioOutputDevices().mid(0, remembered))
        deviceComboBox->addItem(device.deviceName());
    // Nothing is connected yet, so the first entries, protocol 0 and full mode, are applied by
    // hand.
    checkUniverseLimits(0);
    updateChannelEnable(0);
}

void HdSettingsDialog::connectControls()
{
    const auto chosen = QOverload<int>::of(&QComboBox::currentIndexChanged);
    // Must be connected before updateSettings: Qt calls slots in the order of connection, so the
    // universe already fits the new protocol when liveUpdate goes out.
    connect(protocolComboBox, chosen, this, &HdSettingsDialog::checkUniverseLimits);
    connect(modeToggle, chosen, this, &HdSettingsDialog::updateChannelEnable);
    for (const QComboBox *list : {modeToggle, protocolComboBox, deviceComboBox})
        connect(list, chosen, this, &HdSettingsDialog::updateSettings);
    for (const QSpinBox *number : {universeSpinBox, channelSpinBox})
        connect(number, QOverload<int>::of(&QSpinBox::valueChanged), this, &HdSettingsDialog::updateSettings);
    // Unlike currentIndexChanged, activated comes only when the user picks an entry, even the same
    // one again. Setting the index from code doesn't send it.
    connect(ipComboBox, QOverload<int>::of(&QComboBox::activated), this, &HdSettingsDialog::updateAddress);
    connect(deviceComboBox, QOverload<int>::of(&QComboBox::activated), this, [this](int device) {
        emit audioDeviceChosen(unsigned(device), deviceComboBox->itemText(device));
    });
}

// ---- What the user does ----------------------------------------------------------------------------------

// Keeps the universe when the protocol changes: each protocol gives it another number.
void HdSettingsDialog::checkUniverseLimits(int protocol)
{
    const DmxProtocolInfo *now = dmxProtocolName(unsigned(protocol));
    // The box still shows the number by the old protocol's base, so that base is needed here,
    // while the new protocol is stored for the next change.
    const int base = dmxProtocolName(unsigned(std::exchange(lastProtocol, protocol)))->universeBase;
    // Taken before setRange, which may clamp the number in the box. With an old base of 1 and a
    // new one of 0, a shown 5 is universe 4 and is then shown as 4.
    const int universe = universeSpinBox->value() - base;
    const QSignalBlocker quiet(universeSpinBox); // the box sends no signal, as updateSettings comes next
    universeSpinBox->setRange(now->firstUniverse, now->lastUniverse);
    // A universe that the new protocol doesn't have ends at the nearest limit of the range.
    universeSpinBox->setValue(universe + now->universeBase);
}

void HdSettingsDialog::updateChannelEnable(int mode)
{
    // The mode is the index in the list: 0, full mode, disables the channel, and 1, quick mode,
    // enables it.
    channelLabel->setEnabled(mode);
    channelSpinBox->setEnabled(mode);
}

void HdSettingsDialog::updateSettings(int value)
{
    // The value is the new index or number of whichever control changed, and doesn't tell which
    // one it was.
    emit liveUpdate(value);
}

void HdSettingsDialog::updateAddress()
{
    // The mask is in the upper half, the address in the lower one.
    const quint64 item = ipComboBox->currentData().toULongLong();
    // An entry without data reads as 0 and is passed over. Both halves are in network byte order,
    // but QHostAddress takes a number in the host's order, hence the conversion.
    if (item)
        emit addressChosen(QHostAddress(qFromBigEndian(quint32(item))),
                           QHostAddress(qFromBigEndian(quint32(item >> 32))));
}

// ---- The values ------------------------------------------------------------------------------------------

void HdSettingsDialog::setQuickMode(bool on)
{
    // False and true become the indexes 0 and 1, in the order in which fillLists adds the modes.
    modeToggle->setCurrentIndex(on);
}

bool HdSettingsDialog::quickMode() const
{
    return modeToggle->currentIndex();
}

void HdSettingsDialog::setProtocol(unsigned protocol)
{
    // A number beyond the list is ignored and the present protocol stays.
    if (protocol < unsigned(protocolComboBox->count()))
        protocolComboBox->setCurrentIndex(int(protocol));
}

unsigned HdSettingsDialog::protocol() const
{
    return unsigned(protocolComboBox->currentIndex());
}

void HdSettingsDialog::setUniverse(unsigned universe)
{
    // Uses the base and the range of the protocol selected now. Set before the protocol, a
    // universe outside the old range would be clamped and lost.
    universeSpinBox->setValue(int(universe) + dmxProtocolName(protocol())->universeBase);
}

unsigned HdSettingsDialog::universe() const
{
    return unsigned(universeSpinBox->value() - dmxProtocolName(protocol())->universeBase);
}

void HdSettingsDialog::setChannel(unsigned channel)
{
    // Channel 0 is shown as 1. This also works in full mode, when the box is disabled.
    channelSpinBox->setValue(int(channel) + 1);
}

unsigned HdSettingsDialog::channel() const
{
    return unsigned(channelSpinBox->value() - 1);
}

void HdSettingsDialog::setAudioDevice(unsigned device)
{
    // The number is the position in the list, which holds no more than the first eight devices.
    deviceComboBox->setCurrentIndex(int(device));
}
