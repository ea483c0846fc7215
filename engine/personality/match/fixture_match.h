// Finds the library's fixture for one that a patch list, a visualiser or a device names in its own way.
#pragma once

#include <QString>
#include <cstdio>
#include <deque>

struct HeadIndexEntry;

constexpr int HEADMAP_STEM_SIZE = 160; // of every `out` in this folder

// The best entry, whose file stem goes to `out`; else null and an empty text. Name and mode may be null.
// `channels` of 0 or 1 allows any count. Every decision is logged and remembered, failures too.
HeadIndexEntry *headmap_match(char *out, const char *manufacturer, const char *name, const char *mode,
                              int channels);
// The mode of the entry's fixture that has just as many channels as there is room for. Without one the entry
// itself, or a mode that fits when it doesn't. A mode that the name tells, as in "LED Par RGB", goes first.
const HeadIndexEntry *headmap_mode_in_room(const HeadIndexEntry *entry, const char *name, int room);

struct ExternalFixture {
    QString manufacturer;
    QString name;
    QString mode;
    int channels = 0;
};
QString headmap_match_qt(const ExternalFixture &fixture); // the file stem, or empty

// The index moves whenever it grows, so an answer is remembered by its file stem.
struct HeadMapCacheEntry {
    QByteArray file_stem; // empty: there was no match
    QByteArray manufacturer;
    QByteArray name;
    QByteArray mode;
    int channels;
};
extern std::deque<HeadMapCacheEntry> head_match_cache; // oldest first
void headmap_cache_clear();

extern FILE *headmap_report_file; // while it is set, it gets a CSV line for each decision

// A mode made from a GDTF description is never offered for another program's name.
bool headmap_is_gdtf_mode(const char *mode);
