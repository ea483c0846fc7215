/*
 * Brings levels to the controller's own thread through a signal that is connected to the same
 * object. On that thread the connection calls passOn directly; from another one it queues the call
 * with a copy of the levels.
 */
#include "media/src/playback/dmx/layer_controller.h"

void LayerController::receiveDmx(const QByteArray &levels, TimeMs time)
{
    if (enabled)
        emit dmxChangedSignal(levels, time);
}

// Enabling twice still delivers each array once, since the connection is unique.
void LayerController::setEnabled(bool on)
{
    enabled = on;
    if (on)
        connect(this, &LayerController::dmxChangedSignal, this, &LayerController::passOn,
                Qt::ConnectionType(Qt::AutoConnection | Qt::UniqueConnection));
    else
        disconnect(this, &LayerController::dmxChangedSignal, this, &LayerController::passOn);
}

// Levels may still be on their way when the controller is disabled.
void LayerController::passOn(const QByteArray &levels, qint64 time)
{
    if (!enabled)
        return;
    // Stored first, so that time() already fits these levels while dmxChanged runs.
    lastDmxTime = time;
    dmxChanged(levels);
}
