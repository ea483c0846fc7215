#pragma once
// What an outside visualiser sends over the link of engine/comms/citp_link.h: its patch, selection, levels
// and pictures. For a host that drives that link; Sceniva's own tick doesn't.

#include <cstddef>
#include <cstdint>
#include <span>

extern bool citp_selecting; // the visualiser's selection is being taken: it isn't to be sent back

int citp_peer_receive(); // once a tick; 0 when the link isn't in use or not connected
size_t citp_receive_capacity();
void citp_peer_handle(std::span<const uint8_t> message); // takes one complete CITP message, with its header
