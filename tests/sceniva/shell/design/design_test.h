/*
 * Drives the design pane the way a user would, for the tests that include this: finding widgets by
 * name or label, choosing in lists and answering dialogs. The helpers dereference what they find,
 * so a wrong head number or label crashes the test instead of failing it.
 */
#pragma once

#include <gmock/gmock.h>

#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

#include "engine/show/heads/heads.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/placement.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/item_edits.h"
#include "tests/support/sceniva/design_pane.h"

using testing::ElementsAre;

struct DesignHands : DesignPane {
    static StageItem &head(uint32_t number) { return *item_find_for_head_number(number); }
    static QVector3D where(const StageItem &item) { return {item.x, item.y, item.z}; }

    std::string shown(const char *field) { return control<QLineEdit>(field).text().toStdString(); }

    QPushButton &button(const char *text)
    {
        const QList<QPushButton *> all = pane.findChildren<QPushButton *>();
        return **std::ranges::find(all, QString(text), &QPushButton::text);
    }

    static QPushButton &okButton(QDialog &dialog)
    {
        return *dialog.findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok);
    }

    // Setting the text from code does not emit activated(), which Qt keeps for choices by the
    // user, so it is emitted by hand.
    static void pick(QComboBox &combo, const char *text)
    {
        combo.setCurrentText(text);
        emit combo.activated(combo.currentIndex());
    }

    // Presses a button, fills in the dialog that it opens and presses OK.
    void useDialog(const char *opener, const std::function<void(QDialog &)> &fill)
    {
        ASSERT_TRUE(button(opener).isEnabled());
        const auto answer = [&] {
            fill(control<QDialog>());
            okButton(control<QDialog>()).click();
        };
        // Queued before the click, because click() does not return while the dialog runs its own
        // event loop; the answer is delivered inside that loop. This also keeps the captured
        // references valid.
        QMetaObject::invokeMethod(&pane, answer, Qt::QueuedConnection);
        button(opener).click();
    }

    // The target's name has to match exactly.
    void attachTo(const char *target, const char *hangType = "Normal")
    {
        useDialog("Attach", [&](QDialog &dialog) {
            auto &list = *dialog.findChild<QListWidget *>();
            list.setCurrentItem(list.findItems(target, Qt::MatchExactly).value(0));
            pick(*dialog.findChild<QComboBox *>(), hangType);
        });
    }
};
