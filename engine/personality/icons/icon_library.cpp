/*
 * Unpacks the packed icon library into a folder of single icon files, on a thread of its own. An
 * expansion starts when the packed file is at least as new as its marker; the thread then removes
 * the show's library icons, writes the new ones and touches the marker. The index is rebuilt
 * afterwards through the application's event queue, not on the worker. Two atomic flags link the
 * worker with its callers: one tells that it runs, the other asks it to stop.
 */
#include "engine/personality/icons/icon_library.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/personality/icons/icons.h"
#include "engine/show/settings/data_dir.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QFile>
#include <atomic>
#include <thread>

namespace
{

// Ids above this stay when the library is removed, such as user icons, whose kind is 0x29.
constexpr uint32_t last_library_icon = 0x28FFFFFF;

std::thread expansion;
std::atomic<bool> running, stop_asked;

QString show_icons()
{
    return fs_join2(datadir_show_folder(), "icons");
}

// An empty file: it was changed when the library was last unpacked.
QString marker_of(const QString &packed_file, bool into_show)
{
    // An unpacking into the show has its marker there, so each show keeps its own state; otherwise
    // it lies beside the packed file.
    return into_show ? fs_join2(show_icons(), "icons2.exp2") : fs_strip_extension(packed_file) + ".exp2";
}

void write_icon(const QString &folder, const QString &name, const QByteArray &content)
{
    // A name that fs_safe_name would change is skipped, not corrected.
    if (fs_safe_name(name) != name)
        return;
    const QString stem = fs_strip_extension(fs_join2(folder, name));
    // Older files of the same icon go, so that just the new format remains under this stem.
    fs_remove_file(stem + ".aic");
    fs_remove_file(stem + ".aic2");
    ReplaceFile file(stem + ".ac2");
    if (file.stream())
        fwrite(content.constData(), 1, size_t(content.size()), file.stream());
    if (!file.finish())
        host_log_debug("Could not open %s", qUtf8Printable(stem + ".ac2"));
}

void write_icons(QDataStream &stream, int count, const QString &packed_file, const QString &destination)
{
    // The request to stop is looked at between icons, so a stop waits for at most the current one.
    for (int i = 0; i < count && !stop_asked; ++i) {
        QString name;
        QByteArray content;
        stream >> name >> content;
        if (stream.status() != QDataStream::Ok) {
            host_log_debug("%s: Unexpected EOF", qUtf8Printable(packed_file));
            return;
        }
        write_icon(destination, name, content);
    }
}

void build_index_on_engine_thread(const QString &folder)
{
    // icons_build_index records its caller as the engine's thread, so it must not run on the
    // worker. The folder is captured by value, as the call happens later.
    if (QCoreApplication *application = QCoreApplication::instance())
        QMetaObject::invokeMethod(
            application,
            [folder] {
                icons_build_index(folder.toUtf8());
                host_refresh_all();
            },
            Qt::QueuedConnection);
}

} // namespace

void icons_remove_library_from_show()
{
    QDir folder(show_icons());
    for (const QString &name : folder.entryList(QDir::Files)) {
        const uint32_t id = name.contains(".ac2") ? icon_id_from_file_name(name) : 0;
        if (id && id <= last_library_icon)
            folder.remove(name);
    }
}

// The old icons go only when the new ones can be read.
void icons_unpack_library(const QString &packed_file, const QString &destination, bool into_show)
{
    QFile file(packed_file);
    if (!file.open(QIODevice::ReadOnly))
        return;
    QDataStream stream(&file);
    stream.setVersion(icon_stream_version());
    uint8_t format = 0;
    QString count;
    stream >> format >> count;
    if (stream.status() != QDataStream::Ok || !icon_format_valid(format))
        return;
    // Done whatever the destination: the show folder is searched first, and old copies there would
    // hide the new icons.
    icons_remove_library_from_show();
    write_icons(stream, count.toInt(), packed_file, destination);
    // The marker isn't touched after a stop, so the next start finds the library still to be
    // unpacked.
    if (stop_asked)
        return;
    fs_touch(marker_of(packed_file, into_show));
    fs_remove_file(fs_strip_extension(packed_file) + ".exp");
    build_index_on_engine_thread(destination);
}

bool icons_expand_needed(const QString &packed_file, bool into_show)
{
    const QFileInfo packed(packed_file), marker(marker_of(packed_file, into_show));
    for (const QFileInfo *file : {&packed, &marker}) {
        if (file->exists())
            continue;
        host_log_debug("Could not find %s", qUtf8Printable(file->filePath()));
        // A missing marker means that nothing was unpacked yet; a missing packed file leaves
        // nothing to do.
        return file == &marker;
    }
    host_log_debug("%s last expand time %s", qUtf8Printable(marker.filePath()),
                   qUtf8Printable(marker.lastModified().toString()));
    // Equal times count as changed, since file times can be too coarse to tell.
    return packed.lastModified() >= marker.lastModified();
}

int icons_expand_start(const QString &packed_file, const QString &destination, bool into_show)
{
    if (running || !icons_expand_needed(packed_file, into_show))
        return 0;
    // Must come before the flag is reset, as it sets stop_asked itself. Assigning to a thread that
    // is still joinable would end the program.
    icons_expand_stop(); // joins the thread of the last run, which has ended
    stop_asked = false;
    // Set before the thread exists, so that a further call is refused at once.
    running = true;
    expansion = std::thread([=] {
        icons_unpack_library(packed_file, destination, into_show);
        running = false;
    });
    return 1;
}

void icons_expand_stop()
{
    stop_asked = true;
    if (expansion.joinable())
        expansion.join();
}

void icons_expand_library(const QString &folder, bool into_show)
{
    const QString packed_file = fs_join2(folder, "icons2.all");
    // Without a packed file in an ordinary folder, the icons are taken from records instead.
    // Resource paths, which start with ":", skip this check.
    if (!folder.startsWith(':') && !QFile::exists(packed_file)) {
        icons_expand_records(folder);
        return;
    }
    icons_expand_start(packed_file, into_show ? show_icons() : folder, into_show);
    fs_remove_file(fs_join2(folder, "icons.exp"));
    fs_remove_file(fs_join2(folder, "icons2.exp"));
}
