// The personality files of a heads folder.
#pragma once

#include <QByteArray>
#include <vector>

struct HeadsFolder {
    bool opened = false;
    std::vector<QByteArray> names; // names that contain ".hed"
};
HeadsFolder heads_folder_files(const char *folder);
