#pragma once

// Evenly spread from -1 to just below 1. The effects that shake a picture take their steps from it.
float randomBipolar();
