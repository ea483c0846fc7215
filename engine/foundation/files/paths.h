// Paths as the engine's records hold them: 8-bit texts, in fields of 160 bytes. Both slashes separate
// folders.
#pragma once

#include <QByteArray>
#include <QString>
#include <cstddef>

constexpr int PATH_FIELD_SIZE = 160;

bool path_exists_or_resource(const QString &path); // a resource path starts with ":/"

// Finds a file whose name differs only in its letters' case. True when the path (now) names a file.
bool path_fix_case(QString &path);
bool path_fix_case_cstr(char *path, int size);
QByteArray path_resolve_case(const QByteArray &path); // empty when there is no such file
int dir_find_name_nocase(const char *folder, char *name);

void path_to_forward_slashes(char *path);
void path_to_backslashes(const char *source, char *destination); // as long as the source
void path_collapse_slashes(char *path);

// Parts of a path, in place.
void path_file_name(char *path);
void path_base_name(char *path); // without its folder and extension
QByteArray path_base_name_bytes(const QByteArray &path);

// An extension of up to three characters, with or without its ".". The path never grows past 160 bytes.
void path_set_extension(char *path, const char *extension, bool replace);
void path_set_extension_bytes(QByteArray &path, const char *extension);
int path_extension_dot(const char *path); // where ".ext" begins, or -1
int path_extension_at(const char *path);  // behind the "."; the last character when there is none
int path_copy_without_extension(const char *path, char *result, size_t size);

int name_fix_char(char *name); // "*,./:;?\`" become "_"
int text_append_once(QByteArray &text, const char *piece);

// The folder of `path` and a name made from the time.
void backup_file_name(const char *path, char *result, size_t size);
