/*
 * Takes apart and rewrites paths in char buffers and byte arrays, and finds files whose names
 * differ only in case. name_start finds where the last name begins, after either slash;
 * path_extension_dot builds on it, so that a dot in a folder's name or at the start of a file's
 * name isn't taken for an extension. Functions that work in place change the caller's buffer, and
 * where the text could grow they keep to a given size or to PATH_FIELD_SIZE.
 */
#include "engine/foundation/files/paths.h"

#include "engine/foundation/text/text.h"

#include <QDir>
#include <QFileInfo>
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <dirent.h>
#include <strings.h>

namespace
{

// Where the file's name begins.
int name_start(const char *path)
{
    int start = 0;
    for (int i = 0; path[i]; ++i)
        if (path[i] == '/' || path[i] == '\\')
            start = i + 1;
    return start;
}

void keep_from(char *text, int start)
{
    // The two ranges overlap, which memcpy() doesn't allow. The 1 takes the closing zero along.
    memmove(text, text + start, strlen(text + start) + 1);
}

} // namespace

bool path_exists_or_resource(const QString &path)
{
    return path.startsWith(":/") || QFileInfo::exists(path);
}

// Only the file's name is compared without case; its folders must be spelled as they are on the
// disk. A match makes the path absolute, and a failure leaves it unchanged.
bool path_fix_case(QString &path)
{
    if (path_exists_or_resource(path))
        return true;
    const QFileInfo wanted(path);
    const QString name = wanted.fileName().toLower();
    for (const QFileInfo &file : wanted.absoluteDir().entryInfoList(QDir::Files, QDir::NoSort)) {
        if (file.fileName().toLower() == name) {
            path = file.absoluteFilePath();
            return true;
        }
    }
    return false;
}

bool path_fix_case_cstr(char *path, int size)
{
    QString fixed = QString::fromUtf8(path);
    if (!path_fix_case(fixed))
        return false;
    qstr_to_cbuf(fixed, path, size);
    return true;
}

int dir_find_name_nocase(const char *folder, char *name)
{
    DIR *dir = name[0] ? opendir(folder) : nullptr;
    if (!dir)
        return 0;
    int found = 0;
    while (const dirent *entry = readdir(dir)) {
        // The first match in the order of readdir() wins, be it a file or a folder.
        if (strcasecmp(entry->d_name, name) == 0) {
            strcpy(name, entry->d_name); // as long as the name
            found = 1;
            break;
        }
    }
    closedir(dir);
    return found;
}

QByteArray path_resolve_case(const QByteArray &path)
{
    // A path without a slash is refused. For "/a.txt" the name starts at 1 and the folder is
    // empty, so "/" is searched and the result gets its slash back below.
    const int start = name_start(path);
    if (start == 0)
        return {};
    const QByteArray folder = path.left(start - 1);
    QByteArray name = path.mid(start);
    if (!dir_find_name_nocase(folder.isEmpty() ? "/" : folder.constData(), name.data()))
        return {};
    return folder + '/' + name;
}

void path_to_forward_slashes(char *path)
{
    std::replace(path, path + strlen(path), '\\', '/');
}

void path_to_backslashes(const char *source, char *destination)
{
    strcpy(destination, source);
    std::replace(destination, destination + strlen(destination), '/', '\\');
}

void path_collapse_slashes(char *path)
{
    if (!path[0])
        return;
    // The first character stays apart: "//host" keeps its slashes.
    char *out = path + 1;
    // Writing never gets ahead of reading, so one buffer is enough: "a//b" becomes "a/b".
    for (const char *in = path + 1; *in; ++in) {
        *out++ = *in;
        if (in[0] == '/' && in[1] == '/')
            ++in;
    }
    *out = 0;
}

void path_file_name(char *path)
{
    keep_from(path, name_start(path));
}

void path_base_name(char *path)
{
    path_file_name(path);
    const int dot = path_extension_dot(path);
    if (dot >= 0)
        path[dot] = 0;
}

QByteArray path_base_name_bytes(const QByteArray &path)
{
    // A backslash separates only when the path has no "/". With neither, the index is -1 and the
    // whole path is the name. Unlike in path_base_name, a leading dot counts as an extension's:
    // ".rc" gives "".
    const int separator = path.contains('/') ? path.lastIndexOf('/') : path.lastIndexOf('\\');
    const QByteArray name = path.mid(separator + 1);
    return name.contains('.') ? name.left(name.lastIndexOf('.')) : name;
}

int path_extension_dot(const char *path)
{
    const int start = name_start(path);
    const char *dot = strrchr(path + start, '.');
    // Counted from the start of the path, not of the name: "a/b.txt" gives 3.
    return dot && dot > path + start ? int(dot - path) : -1;
}

void path_set_extension(char *path, const char *extension, bool replace)
{
    const int length = int(strlen(path));
    const int dot = path_extension_dot(path);
    if (length == 0 || length >= PATH_FIELD_SIZE || (dot >= 0 && !replace))
        return;
    int at = dot >= 0 ? dot : length;
    // The dot can stand at 155 at most: four characters and the zero then fill bytes 155 to 159. A
    // longer path loses its last characters instead: with 158 characters and no extension the dot
    // goes to 154. If that would leave nothing of the name, the path stays as it is.
    if (at > PATH_FIELD_SIZE - 5) { // no room for ".ext" and its zero
        at = length - 4;
        if (at <= name_start(path))
            return;
    }
    // Skips a leading dot and keeps three characters, so "jpeg" gives ".jpe".
    snprintf(path + at, 5, ".%.3s", extension + (extension[0] == '.'));
}

void path_set_extension_bytes(QByteArray &path, const char *extension)
{
    const int dot = path.lastIndexOf('.');
    // With neither a dot nor a slash both are -1, and nothing is cut. `extension` must come
    // without its dot, which is added below.
    if (dot > path.lastIndexOf('/'))
        path.truncate(dot);
    path += '.';
    path += extension;
}

int path_extension_at(const char *path)
{
    const int dot = path_extension_dot(path);
    // "a.txt" gives 2, "abc" gives 2 and "" gives 0.
    return dot >= 0 ? dot + 1 : std::max(int(strlen(path)) - 1, 0);
}

int path_copy_without_extension(const char *path, char *result, size_t size)
{
    const int dot = path_extension_dot(path);
    snprintf(result, size, "%.*s", dot >= 0 ? dot : int(strlen(path)), path);
    return 1;
}

int name_fix_char(char *name)
{
    // The loop must stop at the closing zero itself, because strchr() would find that, too.
    for (; *name; ++name)
        if (strchr("*,./:;?\\`", *name))
            *name = '_';
    return 1;
}

int text_append_once(QByteArray &text, const char *piece)
{
    // A match inside a longer word counts as well: "ab" already contains "b".
    if (text.contains(piece))
        return 0;
    text += piece;
    return 1;
}

void backup_file_name(const char *path, char *result, size_t size)
{
    const time_t now = time(nullptr);
    tm parts;
    char text[32];
    // %e pads the days 1 to 9 with a space, which is taken out below.
    strftime(text, sizeof text, "%a%b%e%H%M%S%Y", localtime_r(&now, &parts));
    QByteArray stamp(text);
    snprintf(result, size, "%.*s%sbackup.sbk", name_start(path), path, stamp.replace(' ', "").constData());
}
