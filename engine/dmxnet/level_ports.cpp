#include "engine/dmxnet/level_ports.h"

LevelPorts level_ports;
