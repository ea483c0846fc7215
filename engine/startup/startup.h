#pragma once
// What both programs do to bring up the engine.

#include <functional>

class QComboBox;

// Whether the folders are there that an installation makes, beside the program and in the data directory.
bool checkInstallation();

// Makes the two channel buffers, opens the inputs that `set_inputs` puts into universe_flags, and picks the
// network. Ends the program with status 1 when memory runs out.
void initEngineBuffers(const std::function<void()> &set_inputs);

// Of this machine's IPv4 addresses the engine takes one in 2.x, else one in 10.x, else any.
void pickLocalAddress();

// A list of them to choose from. The first gives 1 when the address in use isn't among them, else 0. The
// second takes the chosen one, and false says that there is none. Choosing the same again opens all sockets
// anew, when they are asked for next.
int fillInterfaceCombo(QComboBox *box);
bool selectInterfaceFromCombo(QComboBox *box);
