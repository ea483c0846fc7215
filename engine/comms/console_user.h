#pragma once

#include "engine/show/edits/links.h"
