#pragma once

#include "engine/foundation/host/dark_palette.h"
