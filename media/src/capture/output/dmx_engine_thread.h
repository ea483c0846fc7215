// The "DMX Thread", which sends the levels of all feeds twenty times a second.
#pragma once

#include <QObject>

namespace ScreenCapture
{

class DMXEngineThread : public QObject
{
    Q_OBJECT

public slots:
    void timeout();
};

void startDmxThread();
void stopDmxThread(); // waits for the running pass, then darkens the universes that were sent

} // namespace ScreenCapture
