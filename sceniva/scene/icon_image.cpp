#include "sceniva/scene/icon_image.h"

#include "engine/personality/icons/icons.h"

#include <QPixmap>

QImage vis_icon_image(int iconId)
{
    const IconLock lock = icon_cache_lock();
    IconCacheEntry *entry = icon_cache_find(uint32_t(iconId));
    IconCacheEntry newcomer;
    newcomer.id = uint32_t(iconId);
    if (!entry && !icon_find_file(&newcomer).isEmpty()) {
        entry = icon_get(newcomer.id); // the file came with a show, after the start had listed all icons
    }
    if (!entry || entry->id == 0) {
        return {};
    }
    if (entry->image.isNull()) {
        icon_load_file(entry, true);
    }
    return entry->image.pixmap(512, 512).toImage(); // null for an icon without a picture
}
