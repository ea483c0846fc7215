#include "engine/dmxnet/program_settings.h"

DmxNetProgram dmxnet_program = DMXNET_VENDREL;
