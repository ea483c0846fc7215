#include "engine/personality/index/heads_folder.h"

#include <cstring>
#include <dirent.h>

HeadsFolder heads_folder_files(const char *folder)
{
    HeadsFolder files;
    DIR *dir = opendir(folder);
    if (!dir)
        return files;
    files.opened = true;
    while (const dirent *entry = readdir(dir))
        if (strstr(entry->d_name, ".hed"))
            files.names.push_back(entry->d_name);
    closedir(dir);
    return files;
}
