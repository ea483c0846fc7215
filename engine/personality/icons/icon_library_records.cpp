// The older form of the packed icon library: "icons.all", a record file in which icon files stand one behind
// the other. An "II" record before each names the file and its icon.

#include "engine/personality/icons/icon_library.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/records/record_file.h"
#include "engine/show/settings/data_dir.h"

#include <QFile>
#include <QProcess>
#include <cstring>
#include <memory>

namespace
{

constexpr int busy_seconds = 300;
constexpr size_t name_size = 100;

using File = std::unique_ptr<FILE, int (*)(FILE *)>;

File open_file(const QString &path, const char *mode)
{
    return {fopen(QFile::encodeName(path), mode), fclose};
}

File open_records(const QString &path)
{
    File file = open_file(path, "r");
    rf_scrambled_in = rf_bytewise = false;
    if (file)
        rf_begin_read(file.get(), QFile::encodeName(path));
    return file;
}

struct IconHeader {
    char file_name[name_size];
    char icon_name[name_size];
};

IconHeader read_header(FILE *file)
{
    IconHeader header;
    rf_read_text(file, header.file_name, name_size);
    rf_read_text(file, header.icon_name, name_size);
    rf_skip_record(file);
    return header;
}

// The library that was unpacked last goes by the name of its first icon.
QByteArray last_library(const QString &marker)
{
    QByteArray name;
    const File file = open_records(marker);
    char token[rf_field_size];
    while (file && rf_read_token(file.get(), token))
        if (!strcmp(token, "II"))
            name = read_header(file.get()).icon_name;
    return name;
}

// Returns the name of the library's first icon. Empty when it is the one that was unpacked last.
QByteArray split(FILE *library, const QString &folder, const QByteArray &last)
{
    QByteArray first;
    File icon(nullptr, fclose); // records before the first icon belong to none
    char token[rf_field_size];
    while (rf_copy_token(library, icon.get(), token)) {
        if (strcmp(token, "II")) {
            rf_copy_record_rest(library, icon.get());
            continue;
        }
        const IconHeader header = read_header(library);
        if (first.isEmpty())
            first = header.icon_name;
        if (!last.isEmpty() && !qstricmp(last, first))
            return {};
        const QString name = QString::fromUtf8(header.file_name);
        icon = fs_safe_name(name) == name ? open_file(fs_join2(folder, name), "w") : File(nullptr, fclose);
        rf_restart_key_in();
        rf_restart_key_out();
    }
    return first;
}

void mark(const QString &marker, const QByteArray &first)
{
    const File file = open_file(marker, "w");
    if (file)
        rf_printf(file.get(), "II,\"All icons\",\"%s\",0,0;", rf_quote_text(first));
}

} // namespace

bool icons_is_library(const QString &path)
{
    constexpr int most_before_the_first = 10;
    const File file = open_records(path);
    char token[rf_field_size];
    for (int i = 0; file && i < most_before_the_first && rf_read_token(file.get(), token); ++i)
        if (!strcmp(token, "II"))
            return true;
    return false;
}

void icons_expand_records(const QString &folder)
{
    const QString packed = fs_join2(folder, "icons.all.gz"), marker = fs_join2(folder, "icons.exp");
    if (QFile::exists(packed))
        QProcess::execute("gunzip", {"-f", packed});
    if (!QFile::exists(fs_join2(folder, "icons.all")))
        return;
    host_set_busy_timeout(busy_seconds);
    const QByteArray last = last_library(marker);
    if (const File library = open_records(fs_join2(folder, "icons.all"))) {
        rf_scrambled_out = true;
        rf_restart_key_out();
        const QByteArray first = split(library.get(), folder, last);
        rf_scrambled_out = false;
        if (!first.isEmpty())
            mark(marker, first);
    }
    host_set_busy_timeout(0);
}
