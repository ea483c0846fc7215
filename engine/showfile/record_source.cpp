#include "engine/showfile/record_source.h"

#include <QFileInfo>
#include <cstring>

RecordSource::RecordSource(const char *path)
    // fopen also opens a folder, which reads as an empty file.
    : stream(QFileInfo(QString::fromUtf8(path)).isDir() ? nullptr : fopen(path, "rb"))
{
    show_file_version = 0;
    show_file_minor = 0;
    rf_scrambled_in = false;
    rf_clear_errors();
    if (stream)
        rf_begin_read(stream, path);
}

RecordSource::~RecordSource()
{
    if (stream)
        fclose(stream);
}

bool RecordSource::next()
{
    if (!rf_read_token(stream, token))
        return false;
    if (is_version()) {
        constexpr uint16_t odd_version = 200; // some files have this version in place of 120
        const uint16_t version = rf_read_hex16(stream);
        show_file_version = version == odd_version ? 120 : version;
    }
    return true;
}

bool RecordSource::is(const char *whole_kind) const
{
    return !strcmp(token, whole_kind);
}
