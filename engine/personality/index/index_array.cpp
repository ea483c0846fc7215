/*
 * Holds the head index as one owned array and keeps it sorted. New content is prepared in a block
 * from headidx_make_block, and headidx_replace frees the old array, takes the block over, sorts it
 * and rebuilds the hints. Pointers and positions therefore don't outlast a replacement, and
 * positions don't outlast a sort. The hints are right only for the present order, so whatever
 * changes the order must rebuild them.
 */
#include "engine/personality/index/index_array.h"

#include "engine/foundation/files/paths.h"
#include "engine/show/heads/personality.h"
#include "engine/show/settings/data_dir.h"

#include <QChar>
#include <algorithm>
#include <new>
#include <strings.h>

HeadIndexEntry *head_index;
int head_index_count;
std::recursive_mutex head_index_lock;
std::map<int, int> head_index_hints;
char head_library_path[512];

// ---- Entries -------------------------------------------------------------------------------------------

void headidx_clear_attributes(HeadIndexEntry *entry)
{
    std::fill_n(entry->attribute_channel, HEADIDX_ATTRIBUTES, HEADIDX_NO_CHANNEL);
}

HeadIndexBlock headidx_make_block(size_t count)
{
    // The trailing parentheses zero the entries. Channels then need their own mark, because 0 is a
    // real channel.
    HeadIndexBlock block(new (std::nothrow) HeadIndexEntry[count]());
    for (size_t i = 0; block && i < count; ++i)
        headidx_clear_attributes(&block[i]);
    return block;
}

void headidx_set_text(char *field, size_t size, const char *text)
{
    // With a field of 50 bytes and a longer text, length starts at 50 and drops to 49 to leave
    // room for the final zero. If byte 49 continues a UTF-8 character, the cut moves back to where
    // that character starts, so none is split.
    size_t length = strnlen(text, size);
    if (length == size)
        for (--length; length > 0 && (text[length] & 0xC0) == 0x80;)
            --length;
    memcpy(field, text, length);
    // Zeroing the rest ends the text and removes what a longer one left behind.
    memset(field + length, 0, size - length);
}

void headidx_clean_stem(char *stem)
{
    for (; *stem; ++stem)
        if (*stem == '/' || *stem == '\\')
            *stem = '_';
}

QByteArray headidx_folder_file(const char *name)
{
    const QString file = QString::fromUtf8(name);
    return datadir_show_file(file.isEmpty() ? "heads" : "heads/" + file).toUtf8();
}

// ---- The array -----------------------------------------------------------------------------------------

int headidx_compare(const HeadIndexEntry *a, const HeadIndexEntry *b)
{
    if (const int order = strcasecmp(a->manufacturer, b->manufacturer))
        return order;
    // An alias replaces the name on either side, so an entry with an alias sorts among the names
    // that equal it.
    if (const int order = strcasecmp(*a->alias ? a->alias : a->name, *b->alias ? b->alias : b->name))
        return order;
    if (const int order = strcasecmp(a->mode, b->mode))
        return order;
    // The stem decides between modes of the same name, which gives them a fixed order.
    return strcasecmp(a->file_stem, b->file_stem);
}

void headidx_sort()
{
    const auto before = [](const HeadIndexEntry &a, const HeadIndexEntry &b) {
        return headidx_compare(&a, &b) < 0;
    };
    // The entries are large and mostly come from a file that was written in order.
    if (!std::is_sorted(head_index, head_index + head_index_count, before))
        std::sort(head_index, head_index + head_index_count, before);
    headidx_build_hints();
}

static int initial(const char *text)
{
    // Without the uchar cast a byte above 127 could become a negative number. Only the first byte
    // counts, even of a longer UTF-8 character.
    return QChar(uchar(*text)).toUpper().unicode();
}

void headidx_build_hints()
{
    head_index_hints.clear();
    // emplace leaves an existing key alone, so each initial keeps the first position found for it.
    for (int i = 0; i < head_index_count; ++i)
        head_index_hints.emplace(initial(head_index[i].manufacturer), i);
}

int headidx_initial_count()
{
    return head_index_hints.size();
}

int headidx_initial_position(const char *text)
{
    const auto hint = head_index_hints.find(initial(text));
    return hint == head_index_hints.end() ? -1 : hint->second;
}

void headidx_alloc(int count)
{
    const std::lock_guard lock(head_index_lock);
    delete[] head_index;
    head_index = count > 0 ? headidx_make_block(count).release() : nullptr;
    // When memory runs out the count is 0 too, so loops over the index never touch the null array.
    head_index_count = head_index ? count : 0;
    head_index_hints.clear();
}

void headidx_replace(HeadIndexBlock block, int count)
{
    const std::lock_guard lock(head_index_lock);
    delete[] head_index;
    head_index = block.release();
    head_index_count = count;
    headidx_sort();
}

bool headidx_try_lock()
{
    return head_index_lock.try_lock();
}

void headidx_unlock()
{
    head_index_lock.unlock();
}

// ---- Marks ---------------------------------------------------------------------------------------------

void headidx_mark_loaded()
{
    // All marks go first, so that a type which is no longer among the personalities loses its own.
    for (int i = 0; i < head_index_count; ++i)
        head_index[i].library_flags &= ~HEADIDX_LOADED;
    for (const Personality *personality = personalities; personality; personality = personality->next)
        if (HeadIndexEntry *entry = headidx_find_by_file(QByteArray(personality->file_stem) + ".hed"))
            entry->library_flags |= HEADIDX_LOADED;
}
