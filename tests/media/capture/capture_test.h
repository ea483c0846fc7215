#pragma once

#include "media/src/capture/feeds/desktop.h"

#include <QImage>
#include <gtest/gtest.h>

// No test looks at the display that it runs on.
class CaptureTest : public testing::Test
{
protected:
    CaptureTest()
    {
        ScreenCapture::grabDesktop = [this](QScreen *, const QRect &area) {
            QPixmap picture(desktopWorks ? area.size() : QSize());
            picture.fill(QColor(10, 20, 30));
            return picture;
        };
    }

    bool desktopWorks = true;
    const QSize screen = ScreenCapture::pixelSize(ScreenCapture::screenAt(0));
};
