// The harmless least of remote control, which isn't built yet.

#include "engine/dmxnet/remote_control.h"

int zrep_open_socket(int)
{
    return 0;
}
