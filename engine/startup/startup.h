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

// For the start: of this machine's IPv4 addresses one of the port that the user chose, else one in 2.x, else
// one in 10.x, else any.
void pickLocalAddress();

// Once a second: stays with that port, whose address may come late or change, or with the one that leads to
// the console that is followed. `to_console` is the own address by which that is reached, 0 = none. True when
// the engine has got another address: then its sockets have to be opened.
bool followLocalAddress(uint32_t to_console = 0);

void choosePortOf(uint32_t ip); // the user's choice, from now on

// A list of them to choose from. The first gives 1 when the address in use isn't among them, else 0. The
// second takes the chosen one, and false says that there is none. Choosing the same again opens all sockets
// anew, when they are asked for next.
int fillInterfaceCombo(QComboBox *box);
bool selectInterfaceFromCombo(QComboBox *box);
