#pragma once

class LayerContext;

// Makes the output window's OpenGL context current. A layer without one leaves the caller's.
void makeContextCurrent(const LayerContext &layer);
