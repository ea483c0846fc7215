/*
 * Removes, empties, appends to and copies files with the C library's streams, and reports success
 * as an int. file_append writes right into its destination, so a failure can leave a part behind,
 * whereas file_copy_progress goes through ReplaceFile and changes the destination only when the
 * copy is complete.
 */
#include "engine/foundation/files/plain_files.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"

#include <algorithm>
#include <cstring>
#include <dirent.h>
#include <sys/stat.h>

int file_remove(const char *path)
{
    return remove(path);
}

int file_recreate_empty(const char *path)
{
    // Removed rather than just cut to nothing, so that a second name of the same file keeps its
    // content.
    remove(path);
    FILE *file = fopen(path, "wb");
    return file && fclose(file) == 0;
}

void dir_remove_files(const char *folder)
{
    DIR *dir = opendir(folder);
    if (!dir)
        return;
    // Hidden files go as well. remove() also takes empty subfolders; those with content stay.
    while (const dirent *entry = readdir(dir))
        if (strcmp(entry->d_name, ".") && strcmp(entry->d_name, ".."))
            remove(QByteArray(folder) + '/' + entry->d_name);
    closedir(dir);
}

int file_copy_stream(FILE *destination, FILE *source)
{
    char block[8192];
    while (const size_t count = fread(block, 1, sizeof block, source))
        if (fwrite(block, 1, count, destination) != count)
            return 0;
    // fread() gives 0 at the end and on an error alike; only ferror() tells them apart.
    return !ferror(source);
}

time_t file_mtime(const char *path)
{
    struct stat status;
    return stat(path, &status) ? 0 : status.st_mtime;
}

int file_append(const char *destination, const char *source)
{
    FILE *in = fopen(source, "rb");
    FILE *out = in ? fopen(destination, "ab") : nullptr;
    int copied = out && file_copy_stream(out, in);
    if (out)
        copied = fclose(out) == 0 && copied;
    if (in)
        fclose(in);
    return copied;
}

static int copy_with_progress(FILE *destination, FILE *source, const char *source_name)
{
    char block[512];
    int blocks = 0;
    while (const size_t count = fread(block, 1, sizeof block, source)) {
        // 200 blocks of 512 bytes are 100k: the message at block 400 says 200k.
        if (blocks % 200 == 0)
            host_info_message("Copying %s %ik", source_name, blocks / 2);
        ++blocks;
        if (fwrite(block, 1, count, destination) != count)
            return 0;
    }
    return !ferror(source);
}

int file_copy_progress(const char *destination, const char *source)
{
    FILE *in = fopen(source, "rb");
    if (!in)
        return 0;
    // Set back to 0 below on failure, too, so no return may come in between.
    host_set_busy_timeout(3600);
    ReplaceFile out(QFile::decodeName(destination));
    const int copied = out.stream() && copy_with_progress(out.stream(), in, source) && out.finish();
    host_set_busy_timeout(0);
    fclose(in);
    return copied;
}

int compare_file_entries(const void *a, const void *b)
{
    const uint32_t first = static_cast<const FileEntry *>(a)->time;
    const uint32_t second = static_cast<const FileEntry *>(b)->time;
    // Compared, not subtracted: an unsigned difference would wrap.
    return first < second ? -1 : first > second;
}
