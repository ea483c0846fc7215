/*
 * Decides from a path's extension alone whether a file is of a kind; the content is not read. The
 * kind is first tried as a piece of the extension and then looked up in a table of space-separated
 * lists.
 */
#include "engine/foundation/files/file_types.h"

#include "engine/foundation/files/paths.h"

#include <QByteArrayList>
#include <cstring>
#include <strings.h>

namespace
{

constexpr const char AUDIO[] = "wav mp3 aiff aac flac m4a ogg webm";
constexpr const char VIDEO[] = "mov avi mpeg mpg mp4 mp2 wmv webm";

const struct {
    const char *kind;
    const char *extensions;
    // A second list, which lets "media" join the audio and video lists.
    const char *more;
} kinds[] = {
    {"aud", AUDIO, ""},
    {"vid", VIDEO, ""},
    {"media", AUDIO, VIDEO},
    {"tex", "bmp png jpeg jpg", ""},
    {"csvtxt", "csv txt", ""},
    {"imp", "csv txt asc mvr", ""},
    {"mod",
     "fbx dae gltf glb blend 3ds ase obj ifc xgl zgl ply dxf lwo lws lxo stl x ac ms3d cob scn bvh csm xml "
     "irrmesh irr mdl md2 md3 pk3 mdc md5 smd vta ogex 3d b3d q3d q3s nff off raw ter hmp ndo",
     ""},
    {"gdtf", "gdtf zip xml", ""},
};

bool lists(const char *extensions, const char *extension)
{
    // Whole words are compared in lower case. Splitting "" gives one empty word, so without the
    // first check an empty extension would match an empty list.
    return extension[0] && QByteArray(extensions).split(' ').contains(QByteArray(extension).toLower());
}

} // namespace

int file_type_matches(const char *path, const char *kind)
{
    if (!kind[0])
        return 1;
    const int dot = path_extension_dot(path);
    if (dot < 0)
        return 0;
    // Case counts here: the kind "jp" takes "a.jpg" but not "a.JPG", which "tex" still finds
    // through its list.
    if (strstr(path + dot, kind))
        return 1;
    for (const auto &entry : kinds)
        if (!strcmp(entry.kind, kind))
            return lists(entry.extensions, path + dot + 1) || lists(entry.more, path + dot + 1);
    return 0;
}

int is_image_file(const char *path)
{
    const int dot = path_extension_dot(path);
    return dot >= 0 && lists("bmp jpeg jpg png", path + dot + 1);
}
