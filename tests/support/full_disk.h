#pragma once

#include <csignal>
#include <sys/resource.h>

// While it lives no file grows beyond `room` bytes: writes fail as on a full disk.
class FullDisk
{
public:
    explicit FullDisk(rlim_t room = 0)
    {
        signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before);
        const rlimit small = {room, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }

private:
    rlimit before;
};
