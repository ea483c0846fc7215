// The tile of one feed: its number and name, a small live picture, and how its stream is doing.
#pragma once

#include "media/src/capture/feeds/feed.h"

#include <QFrame>

class QLabel;

namespace ScreenCapture
{

class FeedWidget : public QFrame
{
    Q_OBJECT

public:
    explicit FeedWidget(QWidget *parent = nullptr);

signals:
    void feedSelected(uint i);

public slots:
    void setPixmap(const QPixmap &pixmap, const QRect &);
    void setName(const QString &str);
    void setActualFPS(uint fps);
    void setId(uint id);
    void setSelected(bool b);
    void setIsActive(bool isActive);
    void setErrors(ScreenCapture::Feed::Errors errors);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    void showTexts();

    QLabel *nameLabel;
    QLabel *preview;
    QLabel *rateLabel;
    uint feedId = 0;
    QString name;
    uint rate = 0;
    bool active = false;
    Feed::Errors feedErrors;
};

} // namespace ScreenCapture
