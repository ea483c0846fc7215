// The OpenGL driver keeps compiled shaders in the user's cache folder, to start quicker next time.
#pragma once

// Turns that off when the folder's disk is nearly full: Mesa writes to the cache through a memory map, and
// the first write without room ends the program (SIGBUS). Call it before the first use of OpenGL.
void avoid_full_shader_cache();
