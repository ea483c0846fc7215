/*
 * Saves which playbacks have a cue stack, with their page and state, and hands such a list back to
 * the host. The writer makes one record, which can go into a stream that is already open or into a
 * file of its own. The reader changes no playback itself: it filters records by time and word and
 * passes each valid item on.
 */
#include "engine/showfile/playback_status.h"

#include <ctime>

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/show/cues/stacks.h"
#include "engine/showfile/record_source.h"
#include "engine/showfile/show_file.h"

int playback_status_write(FILE *file, const char *text, uint32_t word)
{
    constexpr int items_per_line = 10;
    int count = 0;
    // The count stands in front of the items, so it takes a pass of its own. With stacks on
    // playbacks 0 and 3 it is 2, and the items carry the numbers 0 and 3.
    for (const PlaybackRun &playback : playback_run)
        count += playback.stack != nullptr;
    rf_printf(file, "J,%04x,%04x,%08x,%08x,\"%s\",\n", 0, count, uint32_t(time(nullptr)), word,
              rf_quote_text(text));
    int written = 0;
    for (int i = 0; i < PLAYBACK_COUNT; ++i) {
        const PlaybackRun &playback = playback_run[i];
        if (!playback.stack)
            continue;
        rf_printf(file, "%x,%x,%x,%x,", i, playback.page, playback.state, playback.state2);
        if (++written % items_per_line == 0)
            rf_printf(file, "\n");
    }
    rf_printf(file, ";\n");
    return 1;
}

int playback_status_write_file(const char *path)
{
    if (file_writes_off)
        return 0;
    ReplaceFile target(QString::fromUtf8(path));
    FILE *file = target.stream();
    if (!file)
        return 0;
    // A global of the record writer, so it must be set before the first print.
    rf_scrambled_out = false;
    rf_printf(file, "\\ Ardova playback status file\n\nV,%04x,\"Ardova 1\";\n\n", rf_format_version);
    playback_status_write(file, "", 0);
    return target.finish();
}

static void read_status(FILE *file, uint32_t oldest, uint32_t wanted_word, int host_argument)
{
    rf_read_hex16(file);
    const int count = rf_read_hex16(file);
    const uint32_t written = rf_read_hex32(file);
    const uint32_t word = rf_read_hex32(file);
    rf_read_text(file, nullptr, 0);
    // A record without a time is refused even when `oldest` is 0.
    if (!written || written < oldest || (wanted_word && wanted_word != word))
        return;
    // The count comes from the file; the end of the record stops the loop when there are fewer
    // items.
    for (int i = 0; i < count && !rf_record_ended; ++i) {
        const uint32_t playback = rf_read_hex32(file);
        const uint32_t page = rf_read_hex32(file);
        const uint32_t state = rf_read_hex32(file);
        const uint32_t state2 = rf_read_hex32(file);
        // Compared while unsigned, so a huge number can't turn into a negative index.
        if (playback < PLAYBACK_COUNT && page < PAGE_MAX)
            host_status_file_item(int(playback), int(page), int(state), int(state2), 1, 0, host_argument);
    }
}

int playback_status_read_file(const char *path, uint32_t oldest, uint32_t wanted_word, int host_argument)
{
    RecordSource source(path);
    if (!source)
        return 0;
    while (source.next())
        if (source.is("J"))
            read_status(source.file(), oldest, wanted_word, host_argument);
    return 1;
}
