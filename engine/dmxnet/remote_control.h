#pragma once
// Commands that other equipment sends to a console: the option "Ethernet remote protocol".

int zrep_open_socket(int force); // 1 when it is open
