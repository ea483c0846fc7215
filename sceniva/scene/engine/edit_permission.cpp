/*
 * Decides whether an edit may go ahead and shows the reason beside the pointer when not. The
 * refusal functions only make the text, and an empty text means permission; the vis_may functions
 * show it and turn it into a yes or no.
 */
#include "sceniva/scene/engine/edit_permission.h"

#include <QCoreApplication>
#include <QCursor>
#include <QTimer>
#include <QToolTip>

#include "sceniva/scene/engine/console_requests.h"

static QString translated(const char *text)
{
    return QCoreApplication::translate("EditPermission", text);
}

static bool tell(const QString &refusal)
{
    // Holds its own copy of the text, since the timer runs it after the caller's string is gone.
    // The pointer's place is read anew each time.
    const auto show = [refusal] { QToolTip::showText(QCursor::pos(), refusal); };
    if (!refusal.isEmpty()) {
        show();
        QTimer::singleShot(500, qApp, show); // a dialog that closes takes the first one away
    }
    return refusal.isEmpty();
}

QString vis_edit_refusal()
{
    return vis_console_followed() && !vis_console_synced()
               ? translated("Items can be edited when the console's show is synced.")
               : QString();
}

QString vis_move_refusal()
{
    return vis_console_followed() ? vis_edit_refusal() : translated("Only a linked console can move items.");
}

bool vis_may_move()
{
    return tell(vis_move_refusal());
}

bool vis_may_edit()
{
    if (!vis_console_followed())
        tell(translated("Without a console nothing is saved: this is gone when Sceniva ends."));
    // Without a console this refusal is empty, so the answer is yes and the notice above stays on
    // screen.
    return tell(vis_edit_refusal());
}

void vis_tell_of_refused_edit()
{
    tell(translated("Your last edit was undone: the console had changed the same thing meanwhile."));
}
