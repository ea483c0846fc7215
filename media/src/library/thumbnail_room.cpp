/*
 * Tests for room by really writing a trial file in the thumbnail folder and the temporary folder;
 * QTemporaryFile removes it again.
 */
#include "media/src/library/thumbnail_room.h"

#include "engine/foundation/files/files.h"
#include "media/src/library/media_names.h"

#include <QTemporaryFile>

bool thumbnailsHaveRoom()
{
    constexpr int needed = 256 * 1024;
    for (const QString &folder : {dataFilePath(THUMBNAIL_FOLDER, {}), QDir::tempPath()}) {
        fs_make_dir(folder);
        QTemporaryFile file(fs_join2(folder, ".room_XXXXXX"));
        // Written bytes may still be buffered, so a full disk may show only at the flush.
        if (!file.open() || file.write(QByteArray(needed, '\0')) != needed || !file.flush())
            return false;
    }
    return true;
}
