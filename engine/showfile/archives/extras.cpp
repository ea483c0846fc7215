/*
 * Finds every file that the show's objects refer to and hands the list to ShowFileExtraWorker,
 * which saves it to and loads it from the archive beside the show. The search walks the live
 * tables and lists of the show, so its result holds only for the moment of the call. Icons are
 * gathered as a set of ids first, which also answers whether a single icon is in use. The other
 * functions pass their call on to the one worker instance.
 */
#include "engine/showfile/archives/extras.h"

#include <algorithm>
#include <span>
#include <unordered_set>

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/host.h"
#include "engine/personality/icons/icons.h"
#include "engine/personality/library/library.h"
#include "engine/services/audio/audio_manager.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/own_files.h"
#include "engine/show/settings/views.h"
#include "engine/showfile/archives/show_file_extra_worker.h"
#include "engine/showfile/show_images.h"

namespace
{

using IconSet = std::unordered_set<uint32_t>;

// An object with an icon that isn't looked at here counts as not using it, both for the archive
// and for show_icon_in_use(). A new kind of object with icons must therefore be added.
IconSet icons_in_use()
{
    IconSet icons;
    const auto add_table = [&icons](const auto &table) {
        for (const auto *object : table)
            if (object)
                icons.insert(object->icon);
    };
    add_table(cue_table);
    add_table(stack_table);
    add_table(group_table);
    add_table(pal_all());
    add_table(fx_table);
    for (const Wave *wave = wave_list; wave; wave = wave->next)
        icons.insert(wave->icon);
    for (const Personality *personality = personalities; personality; personality = personality->next) {
        // The test for `ranges` covers a personality without a range table, whatever its count
        // says.
        for (int i = 0; personality->ranges && i < personality->range_count; ++i)
            icons.insert(personality->ranges[i].icon);
        for (const Preset *preset = personality->presets; preset; preset = preset->next)
            icons.insert(preset->icon);
    }
    return icons;
}

// Many objects have no file. Their empty names are dropped here, so callers needn't test for them.
void add_named_file(QStringList &files, const QString &name)
{
    if (!name.isEmpty())
        files += datadir_file_path(name);
}

void add_object_files(QStringList &files)
{
    for (const StageItem *item = stage_items; item; item = item->next) {
        // The category picks the folder: the file "a.obj" of a model is looked up as
        // "models/a.obj". Other categories have no folder and are skipped.
        const char *folder = item->category == ITEM_FORM    ? "bitmaps/"
                             : item->category == ITEM_MODEL ? "models/"
                                                            : nullptr;
        if (item->kind == ITEM_OBJECT && folder && item->file_name[0])
            files += datadir_show_file(folder + QString::fromUtf8(item->file_name));
    }
}

void add_exec_grid_files(QStringList &files, const ExecGrid &grid)
{
    add_named_file(files, grid.background);
    // The grid holds columns * rows pointers in one run, and an empty place is null. The cast
    // comes before the multiplication so that the product is formed as size_t.
    for (const ExecGridItem *item : std::span(grid.items, size_t(grid.columns) * grid.rows)) {
        QString image = item ? item->image : "";
        add_named_file(files, image);
        // A button has another picture while it is pressed.
        if (const int up = image.lastIndexOf("up."); up >= 0)
            add_named_file(files, image.replace(up, 2, "dn"));
    }
}

QStringList collect_extra_files()
{
    const IconSet icons = icons_in_use();
    QStringList files;
    // Goes through the user slots by number, whether or not an object of the show has the icon.
    for (uint32_t slot = 0; slot < ICON_USER_SLOTS; ++slot)
        if (const uint32_t icon = icon_id_of(ICON_USER_SNAPSHOTS, slot); icon_user_id_in_use(icon))
            files += icon_file_name(icon);
    add_object_files(files);
    files += AudioManager::usedAudioFiles();
    for (const Grid *grid : grid_table)
        if (grid)
            add_named_file(files, grid->media_file);
    for (const ExecGrid *grid : exec_grid_table)
        if (grid)
            add_exec_grid_files(files, *grid);
    add_named_file(files, show_splash_image);
    for (const uint32_t icon : icons) // the list of icons lacks what came with the show
        if (icon_kind(icon) == ICON_USER && QFile::exists(file_in_use(icon_file_name(icon))))
            files += icon_file_name(icon);
    for (const auto &[view, index] : show_images_collect(show_images()))
        add_named_file(files, show_image_get_path(*show_image_get(show_images(), view, index)));
    // Takes in all zones of the table, also zone 0 and those without the in-use flag. Only their
    // empty texts are dropped.
    for (const SceneZone &zone : scene_zones)
        for (const char *name : zone.texts)
            add_named_file(files, name);
    // The same file may come from several sources, such as an icon found by its slot and again
    // through a cue. Only its first place in the list is kept.
    files.removeDuplicates();
    return files;
}

// Takes the path by value, because the extension is replaced in place.
QString extras_path(QString show_path)
{
    fs_replace_extension(show_path, "xhw");
    return show_path;
}

} // namespace

QString show_list_extra_files(const QString &show_path, const std::function<void()> &done)
{
    // Must come before the collecting, which asks for each user icon id whether it is in use.
    icon_user_ids_rebuild();
    const QStringList files = collect_extra_files();
    for (const QString &file : files)
        host_log_debug("Archive %s to xhw", qUtf8Printable(file));
    const QString path = extras_path(show_path);
    return ShowFileExtraWorker::instance()->save(path, files, done) ? path : QString();
}

QStringList extras_load_for_show(const QString &show_path, int64_t size_limit, bool *loaded)
{
    return ShowFileExtraWorker::instance()->load(extras_path(show_path), size_limit, loaded);
}

void extras_note_change()
{
    ShowFileExtraWorker::instance()->changed();
}

void extras_clean()
{
    ShowFileExtraWorker::instance()->cleanDirectories();
}

// Each call gathers the icons of the whole show again, so asking for many icons in a row is
// costly.
bool show_icon_in_use(uint32_t icon)
{
    return icons_in_use().count(icon);
}
