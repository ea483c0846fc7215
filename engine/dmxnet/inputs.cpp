#include "engine/dmxnet/inputs.h"

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/pathport/pathport.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/dmxnet/shownet/shownet.h"

void dmx_open_inputs()
{
    artnet_open_socket();
    pathport_open_socket();
    shownet_open_socket();
    sacn_open_socket();
}

void dmx_poll_inputs(uint8_t *buffer)
{
    artnet_poll_input(buffer);
    pathport_poll_input(buffer);
    shownet_poll_input(buffer);
    sacn_poll_input(buffer);
}
