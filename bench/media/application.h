#pragma once

#include <QApplication>

// For the benches that have windows, fonts or an event loop.
inline void start_application()
{
    static int count = 1;
    static char name[] = "bench_media";
    static char *arguments[] = {name, nullptr};
    if (!qApp)
        new QApplication(count, arguments);
}
