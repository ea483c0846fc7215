/*
 * Compares the text of a Ctrl+Shift+F press with the key sequence that Qt parses from
 * "Shift+Ctrl+F".
 */
#include "media/src/shell/key_event_text.h"

#include <QKeyEvent>
#include <gtest/gtest.h>

TEST(KeyEventText, NamesModifiersInTheirOrder)
{
    const QKeyEvent event(QEvent::KeyPress, Qt::Key_F, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ(keyEventText(event), QKeySequence("Shift+Ctrl+F"));
}
