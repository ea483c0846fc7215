#pragma once

// For finding out why a plugin of Qt isn't loaded: adds "./plugins" to where Qt looks, and logs those places.
void logLibraryPaths();
