#include "engine/personality/index/pack.h"

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/records/record_file.h"
#include "engine/personality/index/heads_folder.h"
#include "engine/personality/index/index_array.h"

#include <QDateTime>
#include <QFileInfo>
#include <algorithm>
#include <cinttypes>

// The header always has the same length, so that it can be written again once the place of the index is
// known.
static void write_header(FILE *file, uint64_t stamp, int count, uint64_t position)
{
    rf_scrambled_out = true;
    rf_restart_key_out();
    rf_printf(file, "\\ Ardova personality library.\n");
    rf_printf(file, "V,%04x,\"Ardova 1\";\n", rf_format_version);
    rf_printf(file, "Pd,%08x,%08x,%08x,%08x,%08x,%08x,%08x,%016" PRIx64 ";\n", uint32_t(stamp >> 32),
              uint32_t(stamp), 0, 0, 0, 0, count, position);
}

// Copies the lines of a personality file, scrambled from the start of the key. Returns where they begin, 0
// when the file can't be read.
static uint64_t pack_file(FILE *library, const QByteArray &path)
{
    FILE *file = fopen(path, "rb");
    if (!file)
        return 0;
    const QByteArray name = path.mid(path.lastIndexOf('/') + 1);
    rf_printf(library, "PP,\"%s\",\"\",0000,0000;\n", rf_quote_ascii(name));
    const uint64_t offset = ftell(library);
    rf_scrambled_in = rf_bytewise = false;
    rf_clear_errors();
    rf_begin_read(file, name);
    rf_restart_key_out();
    char token[rf_field_size];
    while (rf_copy_token(file, library, token))
        rf_copy_record_rest(file, library);
    fclose(file);
    rf_write_text(library, "\n");
    return offset;
}

// Makes the fixtures of a folder the head index, without what is no fixture. Returns their paths in its
// order.
static std::vector<QByteArray> index_folder(const QByteArray &folder)
{
    const std::vector<QByteArray> names = heads_folder_files(folder).names;
    headidx_alloc(int(names.size()));
    int count = 0;
    for (int i = 0; i < head_index_count; ++i) {
        headidx_fill_from_file(folder + "/" + names[i], count);
        if (names[i].endsWith(".hed") && *head_index[count].name)
            ++count;
        else
            host_log_debug("%s is no personality file and was left out", names[i].constData());
    }
    head_index_count = count;
    headidx_sort();
    std::vector<QByteArray> paths;
    for (int i = 0; i < head_index_count; ++i) {
        const QByteArray stem = head_index[i].file_stem;
        paths.push_back(folder + "/" + stem + ".hed");
    }
    return paths;
}

int headlib_pack(const char *folder, const char *library)
{
    // Reading a file restarts the writer's key as well, so all of it comes first.
    const std::vector<QByteArray> paths = index_folder(folder);
    uint64_t stamp = 0; // of the newest fixture
    for (const QByteArray &path : paths)
        stamp = std::max(stamp, uint64_t(QFileInfo(path).lastModified().toSecsSinceEpoch()));

    ReplaceFile target(QString::fromUtf8(library));
    FILE *file = target.stream();
    if (!file)
        return -1;
    write_header(file, stamp, 0, 0);
    for (size_t i = 0; i < paths.size(); ++i) {
        head_index[i].library_offset = pack_file(file, paths[i]);
        head_index[i].source_flags |= HEADIDX_LIBRARY;
        if (!head_index[i].library_offset)
            return -1;
    }
    const uint64_t position = ftell(file);
    rf_restart_key_out();
    for (int i = 0; i < head_index_count; ++i)
        headidx_write_record(file, &head_index[i]);
    rewind(file);
    write_header(file, stamp, head_index_count, position);
    rf_scrambled_out = false;
    const QByteArray text_index = QFileInfo(library).path().toUtf8() + "/libheadindex.csv";
    return target.finish() && headidx_write(text_index) ? head_index_count : -1;
}
