// Record files: the text format of shows, settings, personalities, status files and sync payloads.
//
//   \ a comment runs to the end of its line
//   V,0099,0001;
//   II,00000012,"a text, with its comma",1f;
//
// Fields end with ',' and records with ';'. A record may run over several lines.
//
// There is one reader and one writer for the whole engine, so one file is read at a time:
//
//   rf_scrambled_in = false;
//   rf_clear_errors();
//   rf_begin_read(file, name);
//   while (rf_read_token(file, token))
//       if (!strcmp(token, "II"))
//           id = rf_read_hex32(file);       // what isn't read is skipped by the next rf_read_token
//
// A null stream stands for a block of memory: see rf_open_memory_read and rf_open_memory_write.
#pragma once

#include <QByteArray>
#include <cstddef>
#include <cstdint>
#include <cstdio>

constexpr int rf_format_version = 153; // what everything this system writes carries
constexpr int rf_line_size = 10000;
constexpr int rf_field_size = 160; // room for the longest field, 159 characters, and its end

// The reader.
extern char rf_line[rf_line_size];
extern int rf_pos; // the read position in rf_line
extern bool rf_quoted;
extern bool rf_record_ended; // the typed readers return empty values while it is set
extern bool rf_eof;
extern bool rf_was_cut;    // the file ended in the middle of a record
extern int rf_line_number; // from 1
extern bool rf_scrambled_in;
extern uint8_t rf_key_in;
extern bool rf_bytewise; // keeps ftell(file) exact; cleared by everyone but the packed library's reader
extern bool rf_expanded_personality;
extern uint16_t show_file_version; // format of the data being read
extern uint16_t show_file_minor;
extern char rf_last_error[401];
extern char rf_first_error[401];

// The writer.
extern bool rf_scrambled_out;
extern uint8_t rf_key_out;

// Scrambled files start with their key at its start value.
void rf_restart_key_in();
void rf_restart_key_out();

int rf_begin_read(FILE *file, const char *name);
// Goes to the next record and reads its type into `buffer` (rf_field_size bytes). A null buffer opens the
// current line as a record without a type. 0 at the end of the input.
int rf_read_token(FILE *file, char *buffer);
int rf_next_token(FILE *file, char *buffer);
void rf_skip_record(FILE *file);
void rf_next_record(FILE *file);

// One field into `buffer` (rf_field_size bytes). Returns ',' or ';' as it ended, 0 at the end of the input.
int rf_read_field(FILE *file, char *buffer);
uint8_t rf_read_hex8(FILE *file);
uint16_t rf_read_hex16(FILE *file);
uint32_t rf_read_hex32(FILE *file);
uint64_t rf_read_hex64(FILE *file);
int32_t rf_read_int(FILE *file);
float rf_read_float(FILE *file);
float rf_read_coded_float(FILE *file);
// A decoded text, cut to `size`. A null `dst` passes over the field.
void rf_read_text(FILE *file, char *dst, size_t size);
// The text as it stands in the file (rf_field_size bytes).
int rf_read_string(FILE *file, char *dst);
// Steps back, so that the field last read is read again.
void rf_unread_field();
// The whole text of the current record, as it stands in the file.
int rf_read_record_raw(FILE *file, char *buffer, size_t size);
const char *rf_line_buffer();

// Splitting a file: the records pass from `in` to `out` just as they stand.
int rf_copy_token(FILE *in, FILE *out, char *buffer);
int rf_copy_record_rest(FILE *in, FILE *out);
int rf_copy_to_record_end(FILE *in, FILE *out);

void rf_set_version(int version, int minor);
void rf_open_memory_read(const void *data, size_t length, int version, int minor);
// A null buffer ends memory output.
void rf_open_memory_write(char *buffer, size_t capacity);
size_t rf_memory_length();

void rf_write_text(FILE *file, const char *text);
void rf_printf(FILE *file, const char *format, ...) __attribute__((format(printf, 2, 3)));

// The text, or its first `longest` bytes, as it stands between double quotes: every text that a writer puts
// there goes through it, and rf_read_text gives it back. Scrambled files keep only ASCII: their texts go
// through rf_quote_ascii. The results last for the next 15 calls on the same thread, so one rf_printf can
// hold several.
const char *rf_quote_text(const char *text, int longest = rf_line_size);
const char *rf_quote_ascii(const char *text);
// For texts that rf_read_text doesn't read, in comments and CSV files: without double quotes and line ends.
const char *text_unquoted(const char *text);

// "~" becomes "~~", and what isn't ASCII "~E9". rf_read_text decodes both.
void utf8_escape(const char *src, char *dst, size_t size);
QByteArray utf8_escape_bytes(const char *src);
void utf8_unescape(char *text);
void text_make_printable(char *text);

// The coding of the stage items' placement values. Coded texts are read by rf_read_coded_float.
void rf_code_float_text(char *text);
void rf_decode_float_text(char *text);

// Problems in a file. The same message is logged once, however often it comes.
void rf_clear_errors();
void rf_report_error(const char *message);
void rf_show_first_error();
