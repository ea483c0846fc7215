#include "engine/showfile/splash_image.h"

#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"

#include <QFileInfo>

const char *splash_image_name()
{
    for (const char *name : {"splash.jpg", "splash.bmp"})
        if (QFileInfo::exists(name))
            return name;
    return nullptr;
}

QString user_splash_image_path()
{
    if (show_splash_image[0]) {
        const QString chosen = datadir_file_path(QString::fromUtf8(show_splash_image));
        if (QFileInfo::exists(chosen))
            return chosen;
    }
    for (const char *name : {"usersplash.bmp", "usersplash.png", "usersplash.jpg"})
        for (const QString &path : {datadir_file_path(name), QString(name)})
            if (QFileInfo::exists(path))
                return path;
    return {};
}
