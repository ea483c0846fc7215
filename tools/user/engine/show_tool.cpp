// show_tool [-v] [-o] [-d DATA_DIRECTORY] [-m ADDRESS] SHOW [COPY]
// shows what a show file holds, and saves it again as COPY
//
// -o lists the options too, those of its console's set-up with the others.
// -m gives the copy's first media server that address.
// Without a data directory it works in an empty one. -v prints the log, which names each bad record by its
// line. The exit status is 1 when a record was bad or the copy could not be saved.
#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>
#include <arpa/inet.h>
#include <cstdarg>
#include <cstdio>
#include <unistd.h>

#include "engine/dmxnet/ipv4.h"
#include "engine/foundation/host/host.h"
#include "engine/services/media_servers.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/markers.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/views.h"
#include "engine/showfile/records/setup_record.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"

// The engine's errors are the tool's.
static int print_error(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    vfprintf(stderr, format, arguments);
    va_end(arguments);
    // The engine passes its messages without a line end.
    fputc('\n', stderr);
    return 1;
}

namespace
{

// Taking the array by reference lets the compiler find its size, and a bare pointer doesn't
// compile. Empty places may lie between used ones, so each is looked at.
template <typename Record, size_t size> int count(Record *const (&table)[size])
{
    return int(
        std::count_if(std::begin(table), std::end(table), [](const Record *r) { return r != nullptr; }));
}

// For records chained by `next`; an empty list, a null pointer, gives 0.
template <typename Record> int count_list(const Record *record)
{
    int result = 0;
    for (; record; record = record->next)
        ++result;
    return result;
}

// Kinds that the show has none of are left out of the output altogether.
void print_count(const char *kind, int number)
{
    if (number)
        printf("%7d %s\n", number, kind);
}

void print_counts()
{
    // The names stand in the order of palette_tables. A larger PALETTE_TYPES would compile with
    // null names at the end, so a new type needs a name here too.
    constexpr const char *palettes[PALETTE_TYPES] = {"intensity palettes", "position palettes",
                                                     "colour palettes", "beam palettes"};
    print_count("fixture types", count_list(personalities));
    print_count("heads", head_start_count);
    print_count("stage items", count_list(stage_items));
    for (int type = 0; type < PALETTE_TYPES; ++type)
        print_count(palettes[type], count(palette_tables[type]));
    print_count("groups", count(group_table));
    print_count("waves", count_list(wave_list));
    print_count("cues", count(cue_table));
    print_count("FX", count(fx_table));
    print_count("cue stacks", count(stack_table));
    print_count("grids", count(grid_table));
    print_count("views", count(view_table));
    print_count("texts", count(text_table));
    print_count("key macros", count(key_macro_table));
    print_count("execute grids", count(exec_grid_table));
    print_count("automations", count_list(automation_list));
    print_count("marker sets", count(marker_set_table));
}

void print_heads()
{
    printf("\nHeads\n");
    // Records of virtual dimmers are not filtered out here, unlike in the list command of
    // patch_console.
    for (int i = 0; i < head_start_count; ++i) {
        const HeadRecord &head = head_table[head_start_order[i]];
        // Indexes start at 1, so 1036 becomes slot 1035 and prints as 3-012, while 512 remains
        // 1-512 rather than 2-000.
        const uint32_t slot = head.index - 1;
        printf("%7u  %3u-%03u  %-16s %s\n", head.head_number, slot / 512 + 1, slot % 512 + 1, head.name,
               head.personality->file_stem);
    }
}

void print_items()
{
    printf("\nStage items\n");
    for (const StageItem *item = stage_items; item; item = item->next)
        printf("%7u  %-30s %7.2f %7.2f %7.2f m\n", item->id, item_label(item->id), double(item->x),
               double(item->y), double(item->z));
}

void print_options()
{
    printf("\nOptions\n");
    for (int i = 0; i < option_order_count(); ++i) {
        // The order list also has ids without an entry, which only separate groups, so the pointer
        // must be checked before use.
        const OptionEntry *option = option_entry(option_order_id(i));
        if (!option) {
            printf("\n"); // between two groups
            continue;
        }
        char text[OPTION_TEXT_SIZE];
        const bool is_address = (option->flags & OPTION_KIND) == OPTION_ADDRESS;
        // Addresses are read straight from their 32 bits, the others through option_value. An
        // address with its top bit set turns negative as an int but keeps its bits.
        option_format_value(
            int(option->id),
            is_address ? int(*static_cast<uint32_t *>(option->value)) : option_value(int(option->id)), text);
        // Options that hold text replace what was formatted above. The wireless key is recognised
        // by its storage and must be tested first: the next branch would print the key itself,
        // where only whether it is set should show.
        if (option->value == option_wireless_key)
            snprintf(text, sizeof text, "%s", option_wireless_key[0] ? "(set)" : "");
        else if (option->text_size)
            snprintf(text, sizeof text, "%s", static_cast<const char *>(option->value));
        printf("  %-40s %s\n", option->label, text);
    }
}

// Goes to stderr, apart from the lists on stdout. A file that can't be opened prints nothing.
void print_file(const QString &path)
{
    QFile file(path);
    if (file.open(QIODevice::ReadOnly))
        fputs(file.readAll(), stderr);
}

bool set_media_server_address(const char *text)
{
    uint32_t address;
    if (!ip_parse(text, &address) || !address) {
        print_error("%s is no address such as 192.168.1.20", text);
        return false;
    }
    // A type of 0 marks an unused place. Only the first place is looked at, even if a later one is
    // in use.
    if (!media_servers[0].type) {
        print_error("The show has no media server");
        return false;
    }
    media_servers[0].address = htonl(address);
    return true;
}

// The pointers lead into argv, so nothing here is to be freed. A null `show` is how read_arguments
// reports wrong usage.
struct Arguments {
    bool verbose = false;
    bool options = false;
    const char *data_directory = nullptr;
    const char *media_server = nullptr;
    const char *show = nullptr;
    const char *copy = nullptr;
};

Arguments read_arguments(int argc, char **argv)
{
    Arguments arguments;
    // The colons mark -d and -m as taking a value. For an unknown option or a missing value getopt
    // returns '?', which ends in the empty result below and so in the usage text.
    for (int option; (option = getopt(argc, argv, "vod:m:")) != -1;) {
        if (option == 'v')
            arguments.verbose = true;
        else if (option == 'o')
            arguments.options = true;
        else if (option == 'd')
            arguments.data_directory = optarg;
        else if (option == 'm')
            arguments.media_server = optarg;
        else
            return {};
    }
    // optind is the first word that isn't an option only once getopt has returned -1, so this has
    // to follow the loop.
    arguments.show = optind < argc ? argv[optind] : nullptr;
    arguments.copy = optind + 1 < argc ? argv[optind + 1] : nullptr;
    return arguments;
}

} // namespace

int main(int argc, char **argv)
{
    host_error_message = print_error;
    QCoreApplication application(argc, argv);
    QCoreApplication::setApplicationVersion("1.9.8.3");
    // After QCoreApplication, which sets the user's locale on Unix, so that numbers keep their
    // decimal points.
    setlocale(LC_ALL, "C");
    const Arguments arguments = read_arguments(argc, argv);
    if (!arguments.show) {
        fprintf(stderr, "show_tool [-v] [-o] [-d DATA_DIRECTORY] [-m ADDRESS] SHOW [COPY]\n");
        return 1;
    }

    // Holds the log and, without -d, serves as the data directory. It is declared before `log` so
    // that it is destroyed after it, and it deletes its contents then.
    const QTemporaryDir empty;
    Logger log(empty.filePath("log"));
    // -v switches the debug level only; the log file is printed at the end either way.
    log.setLevelEnabled(LEVEL_DEBUG, arguments.verbose);
    Logger::install(&log);
    datadir_use(arguments.data_directory ? QDir(arguments.data_directory).absolutePath() : empty.path());
    // A fresh directory has no show folder yet; mkpath also accepts one that exists.
    QDir().mkpath(datadir_show_folder());
    engine_set_universes(400);
    prog_memory_init();
    show_set_defaults();

    setup_load_mask = SETUP_ALL; // a copy has its console's, too
    setup_is_foreign = true;
    file_writes_off = 1; // the data directory's own status file stays
    bool sound = show_load_file(arguments.show, 0);
    // Back to 0 before show_save_file gets to write the copy.
    file_writes_off = 0;
    // A bad address also skips the saving, so no copy is left with the old one.
    if (arguments.media_server && !set_media_server_address(arguments.media_server))
        sound = false;
    else if (arguments.copy && last_loaded_show[0])
        sound &= show_save_file(arguments.copy, 0) != 0;
    print_counts();
    print_heads();
    print_items();
    if (arguments.options)
        print_options();
    // `log` is a local object, so it must be uninstalled before main returns, and before its file
    // is read back.
    Logger::remove();
    print_file(empty.filePath("log"));
    return !sound;
}
