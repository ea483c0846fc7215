// Qt calls OpenGL for a window that holds a 3D view whenever it paints, uncovers or resizes any part of it.
// This makes it do so in the GUI thread's turn (gl_turn.h).
#pragma once

#include <QObject>

class QWidget;

namespace Vis
{

class PaintingInTurn : public QObject
{
public:
    // For all windows with a view, from now on. GUI thread.
    static void start();

    // Marks a view's window as one of them. Qt goes on with OpenGL there even after its views are gone.
    static void addWindowOf(QWidget &view);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    using QObject::QObject;
};

} // namespace Vis
