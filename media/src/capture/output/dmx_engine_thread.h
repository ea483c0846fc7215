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
void stopDmxThread(); // waits for the pass that is running. What it has lit goes dark

} // namespace ScreenCapture
