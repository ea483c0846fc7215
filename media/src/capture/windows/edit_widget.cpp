/*
 * Builds the editor of a feed and ties its boxes to whichever feed is current. connectFeed cuts
 * the ties to the previous feed, fills in the new feed's values and only then connects the two.
 * After that an edit calls a setter of the feed, and the feed's signals update the boxes and the
 * scene, so a corrected value replaces the one entered. The handles of these connections are kept
 * in one list, which disconnectFeed empties. The DMX dialog is handed the same feed, and a timer
 * keeps the names of the screens up to date.
 */
#include "media/src/capture/windows/edit_widget.h"

#include "media/src/capture/feeds/desktop.h"
#include "media/src/capture/output/dmx_output_engine.h"
#include "media/src/capture/windows/dmx_setup_dialog.h"
#include "media/src/capture/windows/screen_geometry_scene.h"
#include "media/src/capture/windows/screen_geometry_view.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QSlider>
#include <QSpinBox>

namespace ScreenCapture
{

// In Qt 5 valueChanged is overloaded for int and for text, so the overload has to be picked before
// it can be connected.
static constexpr auto NUMBER_CHANGED = qOverload<int>(&QSpinBox::valueChanged);

EditWidget::EditWidget(QWidget *parent)
    : QWidget(parent), scene(new ScreenGeometryScene(this)), dmxDialog(new DMXSetupDialog(this))
{
    constexpr int screenListInterval = 1000;
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 6, 0, 0);
    column->addWidget(buildPosition(), 1);
    column->addWidget(buildStreaming());
    column->addWidget(buildDmx());
    // Fills in the names at once, as the first tick of the timer comes a second later. A coarse
    // timer is enough here, since nothing depends on the exact moment.
    updateScreenCombo();
    startTimer(screenListInterval, Qt::CoarseTimer);
}

// ---- The form --------------------------------------------------------------------------------------------

QSpinBox *EditWidget::makeNumber(const char *name, int most)
{
    // Only the maximum is set, so the range starts at QSpinBox's default of 0.
    auto *box = ui.make<QSpinBox>(name);
    box->setMaximum(most);
    box->setKeyboardTracking(false); // the audience mustn't see the 1 and the 12 on the way to 120
    return box;
}

QWidget *EditWidget::buildCaptureArea()
{
    monitorCombo = ui.make<QComboBox>("monitorCombo");
    // One entry for each possible screen, attached or not, so that an entry's index is the
    // screen's number. showFeed and Feed::setScreen rely on this. The texts are filled in by
    // updateScreenCombo.
    for (int i = 0; i < Feed::MAX_SCREENS; ++i)
        monitorCombo->addItem({}, i);
    areaX = makeNumber("areaX", 2000);
    areaY = makeNumber("areaY", 2000);
    areaW = makeNumber("areaW", 8000);
    areaH = makeNumber("areaH", 2000);

    auto *group = ui.make<QGroupBox>("captureArea", "Capture Area");
    auto *grid = new QGridLayout(group);
    grid->addWidget(ui.make<QLabel>("monitorLabel", "Monitor"), 0, 0);
    grid->addWidget(monitorCombo, 0, 1, 1, 3);
    grid->addWidget(ui.make<QLabel>("label_2", "Top Left X"), 1, 0);
    grid->addWidget(areaX, 1, 1);
    grid->addWidget(ui.make<QLabel>("label_4", "Width"), 1, 2);
    grid->addWidget(areaW, 1, 3);
    grid->addWidget(ui.make<QLabel>("label_3", "Top Left Y"), 2, 0);
    grid->addWidget(areaY, 2, 1);
    grid->addWidget(ui.make<QLabel>("label_5", "Height"), 2, 2);
    grid->addWidget(areaH, 2, 3);
    return group;
}

QWidget *EditWidget::buildPosition()
{
    feedName = ui.make<QLineEdit>("feedName");
    feedName->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    auto *group = ui.make<QGroupBox>("feedPositionBox", "Feed Position");
    auto *grid = new QGridLayout(group);
    grid->addWidget(ui.make<QLabel>("feedNameLabel", "Feed Name"), 0, 0);
    grid->addWidget(feedName, 0, 1);
    grid->addWidget(buildCaptureArea(), 1, 0, 1, 2);
    grid->addWidget(new ScreenGeometryView(scene, group), 0, 2, 3, 1);
    grid->setColumnMinimumWidth(2, 240);
    grid->setColumnStretch(2, 1);
    // The last row takes the spare height, which keeps the name and the capture area together at
    // the top while the view beside them spans all three rows.
    grid->setRowStretch(2, 1);
    return group;
}

QWidget *EditWidget::buildStreaming()
{
    auto *group = ui.make<QGroupBox>("streamingOutput", "Streaming Output");
    auto *row = new QHBoxLayout(group);
    row->addWidget(aspectRatio = ui.make<QCheckBox>("aspectRatio", "Keep Aspect Ratio"));
    row->addWidget(bilinearScale = ui.make<QCheckBox>("bilinearScale", "Bilinear Scaling"));
    row->addStretch();
    row->addWidget(ui.make<QLabel>("label_7", "Width"));
    // The boxes take their limits from Feed, so a larger number can't be entered here.
    row->addWidget(outW = makeNumber("outW", Feed::MAX_OUTPUT_SIZE));
    row->addWidget(ui.make<QLabel>("label_8", "Height"));
    row->addWidget(outH = makeNumber("outH", Feed::MAX_OUTPUT_SIZE));
    row->addWidget(ui.make<QLabel>("label_9", "FPS"));
    row->addWidget(fps = makeNumber("fps", Feed::MAX_FPS));
    return group;
}

QWidget *EditWidget::buildDmx()
{
    auto *switches = new QHBoxLayout;
    switches->addWidget(dmxEnableCheckbox = ui.make<QCheckBox>("dmxEnableCheckbox", "Enabled"));
    switches->addWidget(dmxConfigureButton = ui.make<QPushButton>("dmxConfigureButton", "Configure..."));
    switches->addWidget(dmxStatus = ui.make<QLabel>("dmxStatus"), 1);
    connect(dmxConfigureButton, &QPushButton::pressed, this, &EditWidget::dmxConfig);

    dmxIntensity = ui.make<QSlider>("dmxIntensity");
    dmxIntensity->setOrientation(Qt::Horizontal);
    dmxIntensity->setRange(0, 99);
    auto *master = new QHBoxLayout;
    master->addWidget(ui.make<QLabel>("label", "Intensity 0"));
    master->addWidget(dmxIntensity);
    master->addWidget(ui.make<QLabel>("label_6", "100"));

    auto *group = ui.make<QGroupBox>("dmxOutputGroup", "DMX Output");
    auto *column = new QVBoxLayout(group);
    column->addLayout(switches);
    column->addLayout(master);
    return group;
}

void EditWidget::changeEvent(QEvent *event)
{
    // Translates again the fixed texts made through ui. The list of screens isn't among them, as
    // it holds only numbers and device names.
    ui.follow(event);
    QWidget::changeEvent(event);
}

void EditWidget::timerEvent(QTimerEvent *)
{
    updateScreenCombo();
}

// Updates the texts in the list of screens, and nothing else, so that an open list stays as it is under the
// pointer.
void EditWidget::updateScreenCombo()
{
    for (int i = 0; i < monitorCombo->count(); ++i) {
        const QScreen *attached = screenAt(i);
        // An attached screen reads like "0 : HDMI-1", and a number without a screen is shown
        // alone, like "3". The entry stays, so a feed can remain set to a screen that is
        // unplugged.
        monitorCombo->setItemText(i, QString::number(i) + (attached ? " : " + attached->name() : QString()));
    }
}

// ---- The feed --------------------------------------------------------------------------------------------

void EditWidget::disconnectFeed()
{
    // The list is emptied before the loop, so a second call finds nothing to do. Handles whose
    // feed has since been destroyed do no harm, as Qt has already dropped those connections.
    for (const QMetaObject::Connection &connection : std::exchange(connections, {}))
        disconnect(connection);
}

void EditWidget::connectFeed(Feed &feed)
{
    // Must come first: with the old connections in place, filling the boxes would write the new
    // feed's values into the previous feed.
    disconnectFeed();
    showFeed(feed); // show the feed before connecting it, so that nothing in it changes
    connectPosition(&feed);
    connectStreaming(&feed);
    connectDmx(&feed);
}

void EditWidget::showFeed(Feed &feed)
{
    monitorCombo->setCurrentIndex(feed.screen());
    feedName->setText(feed.name());
    // Goes through the slot rather than setValue, so that the boxes grow where the area lies
    // beyond their range.
    onCaptureAreaChange(feed.captureArea());
    scene->setScreen(uint(feed.screen()));
    scene->setArea(feed.captureArea());
    // Removes the previous feed's picture, which would otherwise stay until this feed sends its
    // first one.
    scene->setPixmap({});
    aspectRatio->setChecked(feed.keepAspectRatio());
    bilinearScale->setChecked(feed.useBilinearScaling());
    outW->setValue(feed.outputWidth());
    outH->setValue(feed.outputHeight());
    fps->setValue(int(feed.framesPerSecond()));
    updateFeedErrors(feed.errors());
    dmxEnableCheckbox->setChecked(feed.dmxEnabled());
    dmxIntensity->setValue(feed.dmxIntensity());
}

void EditWidget::connectPosition(Feed *feed)
{
    // Changes of the area run in a circle: a box or the scene calls the feed, and
    // captureAreaChanged updates both. The boxes end it, because onCaptureAreaChange blocks their
    // signals. The combo box uses activated, which is emitted only when the user chooses an entry.
    // The name, unlike the numbers, reaches the feed with each keystroke.
    connections += {
        connect(feedName, &QLineEdit::textChanged, feed, &Feed::setName),
        connect(monitorCombo, qOverload<int>(&QComboBox::activated), feed, &Feed::setScreen),
        connect(areaX, NUMBER_CHANGED, feed, &Feed::setAreaX),
        connect(areaY, NUMBER_CHANGED, feed, &Feed::setAreaY),
        connect(areaW, NUMBER_CHANGED, feed, &Feed::setAreaW),
        connect(areaH, NUMBER_CHANGED, feed, &Feed::setAreaH),
        connect(scene, &ScreenGeometryScene::areaChanged, feed, &Feed::setCaptureArea),
        connect(feed, &Feed::screenChanged, scene, &ScreenGeometryScene::setScreen),
        connect(feed, &Feed::pixmapChanged, scene, &ScreenGeometryScene::setPixmap),
        connect(feed, &Feed::captureAreaChanged, scene, &ScreenGeometryScene::setArea),
        connect(feed, &Feed::captureAreaChanged, this, &EditWidget::onCaptureAreaChange),
    };
    // A number that the feed has refused doesn't stay in its box.
    for (QSpinBox *box : {areaX, areaY, areaW, areaH})
        connections += connect(box, &QSpinBox::editingFinished, feed,
                               [this, feed] { onCaptureAreaChange(feed->captureArea()); });
}

void EditWidget::connectStreaming(Feed *feed)
{
    // The check boxes use clicked, which setChecked doesn't emit, so a state that comes from the
    // feed isn't sent back to it. The number boxes do emit valueChanged for a value from the feed,
    // but only if it differs from the one shown, so the exchange dies out.
    connections += {
        connect(aspectRatio, &QCheckBox::clicked, feed, &Feed::setKeepAspectRatio),
        connect(bilinearScale, &QCheckBox::clicked, feed, &Feed::setUseBilinearScaling),
        connect(outW, NUMBER_CHANGED, feed, &Feed::setOutputWidth),
        connect(outH, NUMBER_CHANGED, feed, &Feed::setOutputHeight),
        connect(fps, NUMBER_CHANGED, feed, &Feed::setFramesPerSecond),
        connect(feed, &Feed::useBilinearScalingChanged, bilinearScale, &QCheckBox::setChecked),
        connect(feed, &Feed::outputWidthChanged, outW, &QSpinBox::setValue),
        connect(feed, &Feed::outputHeightChanged, outH, &QSpinBox::setValue),
        connect(feed, &Feed::errorsChanged, this, &EditWidget::updateFeedErrors),
    };
}

void EditWidget::connectDmx(Feed *feed)
{
    const auto engine = feed->dmxEngine();
    connections += {
        connect(dmxEnableCheckbox, &QCheckBox::toggled, feed, &Feed::setDmxEnabled),
        connect(dmxIntensity, &QSlider::valueChanged, feed, &Feed::setDmxIntensity),
        connect(engine.get(), &DMXOutputEngine::messageChanged, this, &EditWidget::updateDmxMessage),
    };
    // The signal reports only later changes, so the present message is fetched by hand. Connecting
    // first means that a change in between isn't missed.
    dmxStatus->setText(engine->message());
    // Loads this feed's settings into the dialog now, so dmxConfig only has to open it.
    dmxDialog->setFeed(*feed);
}

// On a large screen the area can be dragged beyond the range of a box, which then grows.
void EditWidget::onCaptureAreaChange(const QRect &area)
{
    // The signals are blocked because each setValue would otherwise call the feed while the
    // remaining boxes still hold old numbers. The maximum must be raised before the value is set:
    // for an x of 2500 the limit of 2000 becomes 2500, where setValue alone would stop at 2000.
    // The limit isn't lowered again.
    const auto showNumber = [](QSpinBox *box, int value) {
        const QSignalBlocker quiet(box);
        box->setMaximum(std::max(box->maximum(), value));
        box->setValue(value);
    };
    showNumber(areaX, area.x());
    showNumber(areaY, area.y());
    showNumber(areaW, area.width());
    showNumber(areaH, area.height());
}

void EditWidget::updateFeedErrors(Feed::Errors errors)
{
    // Starts from an empty palette each time, so a box whose error has gone returns to its
    // inherited colours.
    const auto mark = [errors](QWidget *box, Feed::Error error) {
        QPalette colours;
        if (errors.testFlag(error))
            colours.setColor(QPalette::Text, Qt::red);
        box->setPalette(colours);
    };
    // The error concerns the size as a whole, so both boxes turn red.
    mark(outW, Feed::ImageTooBig);
    mark(outH, Feed::ImageTooBig);
    mark(fps, Feed::FrameRateLow);
}

void EditWidget::dmxConfig()
{
    // Blocks until the dialog is closed, though events are still handled, so the feed's signals
    // keep arriving.
    dmxDialog->exec();
}

// The flag is ignored: each message is shown in the same way.
void EditWidget::updateDmxMessage(bool, const QString &message)
{
    dmxStatus->setText(message);
}

} // namespace ScreenCapture
