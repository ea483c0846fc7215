/*
 * Holds back the events with which Qt paints OpenGL windows until the GUI thread has its turn. An
 * event filter on the application picks them out, takes a GlTurn and delivers the event itself
 * while the turn lasts. An event that gets no turn is dropped, and a repaint is posted a little
 * later.
 */
#include "sceniva/shell/view/painting_in_turn.h"

#include "sceniva/render/gl_turn.h"

#include <QApplication>
#include <QOpenGLWidget>
#include <QTimer>
#include <QWindow>

namespace Vis
{

namespace
{

// A repaint can wait, the engine's tick can't: the first frame compiles shaders for seconds.
constexpr std::chrono::milliseconds REPAINT_WAIT{15}, REPAINT_RETRY{5};

constexpr char PAINTED_WITH_GL[] = "paintedWithOpenGl";

bool mayPaint(QEvent::Type type)
{
    switch (type) {
    case QEvent::UpdateRequest:
    case QEvent::Expose:
    case QEvent::Paint:
    case QEvent::Resize:
    case QEvent::Show:
    case QEvent::WindowChangeInternal:
    case QEvent::ScreenChangeInternal:
        return true;
    default:
        return false;
    }
}

bool usesOpenGl(QObject *object)
{
    if (const auto *window = qobject_cast<QWindow *>(object)) {
        // winId() would create a native window that isn't there yet, so handle() is tested first.
        object = window->handle() ? QWidget::find(window->winId()) : nullptr;
    }
    return object && (qobject_cast<QOpenGLWidget *>(object) || object->property(PAINTED_WITH_GL).toBool());
}

} // namespace

void PaintingInTurn::start()
{
    // One filter serves all calls: Qt moves a filter that is installed again, and doesn't add it
    // twice.
    static auto *const filter = new PaintingInTurn(qApp);
    GlTurn::require();
    qApp->installEventFilter(filter);
}

void PaintingInTurn::addWindowOf(QWidget &view)
{
    view.window()->setProperty(PAINTED_WITH_GL, true);
}

// The event is delivered from here, where the turn can last until it is done.
bool PaintingInTurn::eventFilter(QObject *watched, QEvent *event)
{
    if (!mayPaint(event->type()) || !GlTurn::isAwaited() || !usesOpenGl(watched)) {
        return false;
    }
    const GlTurn turn = event->type() == QEvent::UpdateRequest ? GlTurn(REPAINT_WAIT) : GlTurn();
    if (turn.mayDraw()) {
        // This runs the application's filters again, so the same event enters eventFilter() a
        // second time.
        qApp->notify(watched, event);
    } else {
        QTimer::singleShot(REPAINT_RETRY, watched, [watched] {
            QCoreApplication::postEvent(watched, new QEvent(QEvent::UpdateRequest), Qt::LowEventPriority);
        });
    }
    return true;
}

} // namespace Vis
