// Fetches the index and all thumbnails of a media server, as a console does, and prints what its banks hold.
//
//   import_library ADDRESS DATA_DIRECTORY      they go into its folder "thumbs/ADDRESS"

#include <QCoreApplication>
#include <QDir>

#include "engine/foundation/text/identifiers.h"
#include "engine/services/media_index.h"
#include "engine/services/media_servers.h"
#include "engine/showfile/data_dir.h"
#include "sceniva/scene/msex/library_import.h"

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    if (argc != 3) {
        fprintf(stderr, "import_library ADDRESS DATA_DIRECTORY\n");
        return 2;
    }
    datadir_use(QDir(argv[2]).absolutePath());
    media_server_add(MEDIA_TYPE_MSEX, "", ip_from_text(argv[1]), 1, 0, MEDIA_ENABLED, 0);
    media_request_refresh(0);
    if (!msex_load_media(0)) {
        fprintf(stderr, "%s gives no library\n", argv[1]);
        return 1;
    }
    for (int bank = 0; bank < MEDIA_NAMES; ++bank) {
        media_read_index_csv(0, bank);
        for (int i = 0; i < media_index.image_count; ++i) {
            const PersonRange &image = media_index.images()[i];
            if (const char *path = media_thumb_slot(int(image.icon)); *path)
                printf("%i/%i %s \"%s\" %s\n", bank, image.low, image.name, media_index.image_info[i].text,
                       QFile::exists(path) ? path : "(no thumbnail)");
        }
    }
    return 0;
}
