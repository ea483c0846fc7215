/*
 * Lists the names in a folder that end in ".hed", unsorted, and tells a folder that can't be
 * opened from an empty one.
 */
#include "engine/personality/index/heads_folder.h"

#include <dirent.h>

HeadsFolder heads_folder_files(const char *folder)
{
    HeadsFolder files;
    DIR *dir = opendir(folder);
    if (!dir)
        return files;
    files.opened = true;
    while (const dirent *entry = readdir(dir))
        if (QByteArray(entry->d_name).endsWith(".hed")) // not an editor's backup
            files.names.push_back(entry->d_name);
    closedir(dir);
    return files;
}
