#pragma once
// What both programs do to bring up the engine.

#include <cstdint>
#include <functional>

class QComboBox;

// Whether the folders are there that an installation makes, beside the program and in the data directory.
bool checkInstallation();

// Makes the two channel buffers, opens the inputs that `set_inputs` puts into universe_flags, and picks the
// network. Ends the program with status 1 when memory runs out.
void initEngineBuffers(const std::function<void()> &set_inputs);

// Picks this machine's IPv4 address at the start: one of the port that the user chose, else one in 2.x, else
// one in 10.x, else any.
void pickLocalAddress();

// Call this once a second: the address of the port in use may come late or change, and another port may lead
// to the followed console. `to_console` is this machine's address on the way to that console, 0 = none. True
// when the engine has got another address: then its sockets have to be opened.
bool followLocalAddress(uint32_t to_console = 0);

void choosePortOf(uint32_t ip); // the user's choice, from now on

// Lets the user choose one of this machine's addresses. fillInterfaceCombo gives 1 when the address in use
// isn't in the list, else 0. selectInterfaceFromCombo takes the chosen address, and gives false when there is
// none. Choosing the same address again opens all sockets anew, when they are asked for next.
int fillInterfaceCombo(QComboBox *box);
bool selectInterfaceFromCombo(QComboBox *box);
