#include "media/src/capture/feeds/controller.h"
#include "media/src/capture/output/dmx_output_engine.h"
#include "media/src/capture/windows/dmx_setup_dialog.h"
#include "media/src/capture/windows/feed_widget.h"
#include "media/src/capture/windows/screen_geometry_scene.h"
#include "media/src/capture/windows/window.h"
#include "tests/media/capture/capture_test.h"
#include "tests/support/two_hosts.h"

#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QSpinBox>
#include <QTimer>

namespace
{
class CaptureWindow : public CaptureTest
{
protected:
    template <class Widget> Widget *part(const char *name) { return window.findChild<Widget *>(name); }
    static ScreenCapture::Feed &feed(uint index) { return ScreenCapture::Controller::instance().feed(index); }

    static void answerNextBox(QMessageBox::StandardButton answer)
    {
        QTimer::singleShot(0, [answer] {
            qobject_cast<QMessageBox *>(QApplication::activeModalWidget())->button(answer)->click();
        });
    }
    std::string removeFeed(QMessageBox::StandardButton answer)
    {
        answerNextBox(answer);
        window.removeFeed();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QStringList titles;
        for (const QLabel *label : window.findChildren<QLabel *>("name"))
            titles += label->text();
        return titles.join('|').toStdString();
    }

    const TwoHosts hosts;
    ScreenCapture::Window window;
};
} // namespace

TEST_F(CaptureWindow, EditsOnlyTheSelectedFeedAndRenumbersAfterARemoval)
{
    for (const char *name : {"A", "B", "C"}) {
        if (*name != 'A')
            window.addFeed();
        part<QLineEdit>("feedName")->setText(name);
    }
    window.setSelected(false, 1);
    window.findChild<ScreenGeometryScene *>()->adjustArea(0, 0, 10, 0);
    EXPECT_EQ(feed(1).captureArea().width(), feed(0).captureArea().width() + 10);
    EXPECT_EQ(part<QSpinBox>("areaW")->value(), feed(1).captureArea().width());
    EXPECT_EQ(part<QSpinBox>("outW")->value(), feed(1).outputWidth());
    EXPECT_EQ(feed(1).outputHeight(), 64);
    EXPECT_EQ(feed(1).dmxIntensity(), 100);

    EXPECT_EQ(removeFeed(QMessageBox::Cancel), " 1 : A| 2 : B| 3 : C");
    EXPECT_EQ(removeFeed(QMessageBox::Ok), " 1 : A| 2 : C");
    EXPECT_EQ(part<QLineEdit>("feedName")->text(), "C");
    EXPECT_EQ(removeFeed(QMessageBox::Ok), " 1 : A");
    EXPECT_EQ(removeFeed(QMessageBox::Ok), " 1 : ");
}

TEST_F(CaptureWindow, ATileTellsWhyItHasNoPicture)
{
    const QLabel *preview = part<QLabel>("previewWidget");
    desktopWorks = false;
    feed(0).publishFrame();
    EXPECT_EQ(preview->text(), "No picture");
    feed(0).setScreen(5);
    feed(0).publishFrame();
    EXPECT_EQ(preview->text(), "Area is off the screen");
    desktopWorks = true;
    feed(0).setScreen(0);
    feed(0).publishFrame();
    EXPECT_EQ(preview->pixmap(Qt::ReturnByValue).width(), 100);
}

TEST_F(CaptureWindow, TheDmxDialogStoresAllOrNothing)
{
    auto *dialog = window.findChild<DMXSetupDialog *>();
    const auto engine = feed(0).dmxEngine();
    part<QComboBox>("type")->setCurrentIndex(1);
    part<QSpinBox>("width")->setValue(8);
    part<QComboBox>("grid")->setCurrentIndex(2);
    part<QLineEdit>("fixture")->setText("rgb");
    answerNextBox(QMessageBox::Ok);
    dialog->accept();
    EXPECT_EQ(engine->columns(), 0);

    part<QLineEdit>("fixture")->setText("RGBW");
    dialog->accept();
    const ScreenCapture::DmxSettings stored = engine->settings();
    EXPECT_EQ(std::tuple(stored.outputType, stored.startUniverse, stored.width, stored.spacing),
              std::tuple(ScreenCapture::OUTPUT_SACN, 1, 8, 4));
    EXPECT_EQ(engine->gridNumber(), 3);
    part<QSpinBox>("width")->setValue(99);
    dialog->reject();
    EXPECT_EQ(part<QSpinBox>("width")->value(), 8);
}
