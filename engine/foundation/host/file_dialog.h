#pragma once

class QFileDialog;

// Runs a dialog for files with the disks at its side that are mounted below /media, /run/media and /mnt, such
// as sticks. Qt's own dialog lists none.
int exec_with_disks(QFileDialog &dialog, const char *mounts = "/proc/self/mounts");
