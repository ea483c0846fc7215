// record_dump FILE [TYPE...]   the records of a file, one a line, all or those of some types
// record_dump --text FILE      the file as it is, but readable: scrambled lines come out plain
//
// For every kind of record file: shows, settings, personalities, icons, status files. Problems go to stderr.
#include <cstring>
#include <string>
#include <vector>

#include "engine/foundation/host/logger.h"
#include "engine/foundation/records/record_file.h"

namespace
{

// Nothing in a file may steer the terminal.
std::string shown(const char *field)
{
    std::string text = field;
    for (char &c : text)
        if (uint8_t(c) < ' ' || c == 0x7f)
            c = '?';
    const bool plain = !text.empty() && text.find_first_of(" ,;\\") == std::string::npos;
    return plain ? text : '"' + text + '"';
}

bool is_wanted(const char *token, const std::vector<std::string> &types)
{
    for (const std::string &type : types)
        if (type == token)
            return true;
    return types.empty();
}

int dump_records(FILE *file, const std::vector<std::string> &types)
{
    int count = 0;
    char text[rf_field_size];
    while (rf_read_token(file, text)) {
        if (!is_wanted(text, types))
            continue;
        ++count;
        printf("%6i  %s", rf_line_number, shown(text).c_str());
        while (!rf_record_ended && !rf_eof) {
            rf_read_string(file, text);
            printf(" %s", shown(text).c_str());
        }
        putchar('\n');
    }
    return count;
}

void copy_text(FILE *file)
{
    char token[rf_field_size];
    while (rf_copy_token(file, stdout, token))
        rf_copy_record_rest(file, stdout);
}

} // namespace

int main(int argc, char **argv)
{
    const bool as_text = argc > 1 && !strcmp(argv[1], "--text");
    const int first = as_text ? 2 : 1;
    FILE *file = argc > first ? fopen(argv[first], "rb") : nullptr;
    if (!file) {
        if (argc > first)
            perror(argv[first]);
        else
            fputs("record_dump [--text] FILE [TYPE...]\n", stderr);
        return 1;
    }
    auto *log = new Logger;
    log->file.open(stderr, QIODevice::WriteOnly);
    log->setLevelEnabled(LEVEL_DEBUG, true);
    Logger::install(log);

    rf_begin_read(file, argv[first]);
    if (as_text)
        copy_text(file);
    else
        fprintf(stderr, "%i records\n", dump_records(file, {argv + first + 1, argv + argc}));
    fclose(file);
    return 0;
}
