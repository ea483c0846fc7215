// The user at the boxes that a test brings up.
#pragma once

#include "tests/support/media_files.h"

#include <QAbstractButton>
#include <QApplication>

// The one of this class that is on the screen now, or null.
template <typename Box> Box *shownBox()
{
    for (QWidget *window : QApplication::topLevelWidgets())
        if (auto *box = qobject_cast<Box *>(window); box && box->isVisible())
            return box;
    return nullptr;
}

// Waits for a window with this button and presses it.
inline bool pressButton(const QString &text)
{
    return waitFor([&text] {
        for (QWidget *widget : QApplication::allWidgets()) {
            auto *button = qobject_cast<QAbstractButton *>(widget);
            if (button && button->isVisible() && button->text().remove('&') == text) {
                button->click();
                return true;
            }
        }
        return false;
    });
}
