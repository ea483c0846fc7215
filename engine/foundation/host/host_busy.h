#pragma once

#include "engine/foundation/host/host.h"

// While a HostBusy lives, the host knows that the engine may not answer for some minutes.
class HostBusy
{
public:
    HostBusy() { host_set_busy_timeout(longest_seconds); }
    ~HostBusy() { host_set_busy_timeout(0); }
    HostBusy(const HostBusy &) = delete;

private:
    static constexpr int longest_seconds = 300;
};
