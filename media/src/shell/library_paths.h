#pragma once

// Helps to find out why a plugin of Qt isn't loaded: adds "./plugins" to the folders where Qt looks, and logs
// them.
void logLibraryPaths();
