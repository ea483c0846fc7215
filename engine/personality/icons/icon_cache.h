// What the files of this folder share.
#pragma once

#include "engine/personality/icons/icons.h"

#include <QStringList>
#include <map>

// By id. Hold icon_cache_lock for as long as you use them.
std::map<uint32_t, IconCacheEntry> &icon_cache_entries();

// Where icon files are looked for: each holds a folder "icons".
QStringList icon_folders();

// The record-file reader serves one thread at a time, that of the engine.
bool icon_on_engine_thread();
