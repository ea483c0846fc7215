// How long to wait before the next attempt at what keeps failing: each time twice as long, up to half a
// minute. After a minute without a failure it begins anew.
#pragma once

#include <QElapsedTimer>
#include <algorithm>

class GrowingPause
{
public:
    int next() // ms
    {
        constexpr int first = 250, longest = 30'000, calm = 60'000;
        const bool isNew = !last.isValid() || last.hasExpired(pause + calm);
        pause = isNew ? first : std::min(2 * pause, longest);
        last.start();
        return pause;
    }
    void reset() { last.invalidate(); }
    bool hasFailed() const { return last.isValid(); } // since the last reset

private:
    QElapsedTimer last;
    int pause = 0;
};
