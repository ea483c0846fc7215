// What the files of this folder share.
#pragma once

#include "engine/personality/icons/icons.h"

#include <QStringList>

// Where icon files are looked for: each holds a folder "icons".
QStringList icon_folders();

// The record-file reader serves one thread at a time, that of the engine.
bool icon_on_engine_thread();
