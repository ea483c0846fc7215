/*
 * Writes record text to a file or, when the file is null, to the memory block set by
 * rf_open_memory_write. rf_printf formats a text and hands it to rf_write_text, which scrambles a
 * copy while rf_scrambled_out is set. The key runs on from call to call, so texts must be written
 * in the order in which they will be read.
 */
#include <cstdarg>
#include <cstring>

#include "engine/foundation/records/record_file.h"
#include "engine/foundation/records/scramble.h"

bool rf_scrambled_out;
uint8_t rf_key_out = rf_key_start;

namespace
{

struct MemoryOutput {
    char *buffer;
    size_t capacity;
    size_t length;
};
MemoryOutput rf_mem_out;

void write_to_memory(const char *text)
{
    if (!rf_mem_out.capacity)
        return;
    const size_t length = strlen(text);
    // The terminating zero needs room too. Overflow also clears the capacity, so later writes are
    // dropped and rf_memory_length returns 0.
    if (rf_mem_out.length + length >= rf_mem_out.capacity) {
        rf_mem_out = {}; // half a record is worse than none
        return;
    }
    memcpy(rf_mem_out.buffer + rf_mem_out.length, text, length + 1);
    rf_mem_out.length += length;
}

void write_as_is(FILE *file, const char *text)
{
    if (file)
        fputs(text, file);
    else
        write_to_memory(text);
}

} // namespace

void rf_restart_key_out()
{
    rf_key_out = rf_key_start;
}

void rf_open_memory_write(char *buffer, size_t capacity)
{
    rf_mem_out = {buffer, buffer ? capacity : 0, 0};
    rf_scrambled_out = false;
}

size_t rf_memory_length()
{
    return rf_mem_out.length;
}

void rf_write_text(FILE *file, const char *text)
{
    if (!rf_scrambled_out) {
        write_as_is(file, text);
        return;
    }
    QByteArray scrambled(text);
    // Scrambling keeps only seven bits, so bytes beyond ASCII would come back as other characters.
    text_make_printable(scrambled.data());
    rf_scramble(scrambled.data(), &rf_key_out);
    write_as_is(file, scrambled.constData());
}

void rf_printf(FILE *file, const char *format, ...)
{
    char text[rf_line_size];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    rf_write_text(file, text);
}
