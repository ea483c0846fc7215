// Edits one feed. Every change goes to the feed, whose signals bring back what it has accepted.
#pragma once

#include "media/src/capture/feeds/feed.h"
#include "media/src/capture/windows/form.h"

class DMXSetupDialog;
class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QSlider;
class QSpinBox;
class ScreenGeometryScene;

namespace ScreenCapture
{

// Serves one feed at a time. Until the first connectFeed the boxes lead nowhere and the DMX dialog
// has no engine.
class EditWidget : public QWidget
{
    Q_OBJECT

public:
    explicit EditWidget(QWidget *parent = nullptr);

    // The boxes keep showing the last values, but edits no longer reach the feed. The DMX dialog
    // isn't touched and still holds that feed's engine.
    void disconnectFeed();

public slots:
    // Replaces the previous feed. The feed isn't owned, and its destruction ends the connections
    // by itself.
    void connectFeed(ScreenCapture::Feed &feed);
    void onCaptureAreaChange(const QRect &area);
    void updateFeedErrors(ScreenCapture::Feed::Errors errors);
    void updateScreenCombo();
    void dmxConfig();
    void updateDmxMessage(bool error, const QString &message);

protected:
    void timerEvent(QTimerEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    QSpinBox *makeNumber(const char *name, int most);
    QWidget *buildCaptureArea();
    QWidget *buildPosition();
    QWidget *buildStreaming();
    QWidget *buildDmx();
    void showFeed(Feed &feed);
    void connectPosition(Feed *feed);
    void connectStreaming(Feed *feed);
    void connectDmx(Feed *feed);

    // Initialised before the constructor's body runs, which makes the widgets through it.
    Form ui{this, "EditWidget"};
    ScreenGeometryScene *scene;
    // A child of this widget, reused for each feed in turn.
    DMXSetupDialog *dmxDialog;
    QLineEdit *feedName;
    QComboBox *monitorCombo;
    QSpinBox *areaX, *areaY, *areaW, *areaH;
    QCheckBox *aspectRatio, *bilinearScale;
    QSpinBox *outW, *outH, *fps;
    QCheckBox *dmxEnableCheckbox;
    QPushButton *dmxConfigureButton;
    QLabel *dmxStatus;
    QSlider *dmxIntensity;
    QList<QMetaObject::Connection> connections; // connections with the feed
};

} // namespace ScreenCapture
