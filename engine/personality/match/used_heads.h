// The fixture types that were used last, newest first, kept in "used_heads.csv".
#pragma once

#include <QString>
#include <cstdint>
#include <functional>
#include <vector>

struct Personality;

struct UsedHead {
    char short_name[16];
    char manufacturer[50];
    char mode[50];
    char file_name[160]; // empty: the head index is asked
    int64_t time;        // of the last use, in ms since 1970
};

extern std::vector<UsedHead> used_heads;
extern QString used_heads_path; // empty before a load and after a failed write: nothing is written
extern std::function<void()> used_heads_changed;

void used_head_init(UsedHead *entry, const char *manufacturer, const char *short_name, const char *mode,
                    const char *file_name, int64_t time);
void used_head_copy(UsedHead *entry, const UsedHead &source);
bool used_heads_less(const UsedHead &a, const UsedHead &b);
bool used_head_same(const UsedHead &a, const UsedHead &b);

// Puts the entry in its place, unless the library lacks the fixture or every show has it anyway.
void used_heads_touch(UsedHead entry);
void used_heads_write(bool to_file); // cuts the list to its 25, and tells of the change

void used_heads_add(const Personality *personality);
void used_heads_add_list(const Personality *first);
// Compares the list with a new head index, so that it names only what the library has.
void used_heads_recheck();
void used_heads_load(const QString &folder); // adds to the list

int used_heads_count();
UsedHead used_heads_at(int index); // an empty record outside the list
void used_heads_clear();
void used_heads_set_callback(std::function<void()> callback);
