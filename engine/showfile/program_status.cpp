/*
 * Writes and reads the settings files of two programs as text records in the data directory. Each
 * program has a print function for its own set of records, and both go through one helper that
 * replaces the file. A single reader takes the records of either and puts them into globals or,
 * for feeds and outputs, into the object behind capture_feeds. A record that a file lacks leaves
 * its setting as it was. Feeds must come before outputs in a file, because reading a feed is what
 * creates it.
 */
#include "engine/showfile/program_status.h"

#include <cstring>

#include "engine/foundation/files/replace_file.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/record_source.h"
#include "engine/showfile/records/setup_record.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/status_files.h"

OutputScreen output_screen;
char sound_device_name[256];
CaptureFeeds *capture_feeds;

static void write_head(FILE *file, const char *program)
{
    rf_scrambled_out = false;
    rf_printf(file, "\\ %s status file, Tolvane\n\\ \nV,%04x,\"Vendrel 1\";\n", program, rf_format_version);
}

void status_print_server_settings(FILE *file)
{
    write_head(file, "Vendrel");
    show_write_uuid(file);
    // Nothing is written for an unknown screen, so reading such a file doesn't clear the name in
    // memory.
    if (output_screen.name[0])
        rf_printf(file, "es,\"%s\",%i,%i,%i,%i;\n", rf_quote_text(output_screen.name), output_screen.x,
                  output_screen.y, output_screen.width, output_screen.height);
    chosen_port_write(file);
    if (sound_device_name[0])
        rf_printf(file, "ea,\"%s\";\n", rf_quote_text(sound_device_name));
}

// The fields have no names in the file: the order here must be that of the "es" line in
// status_print_server_settings.
static void read_output_screen(FILE *file)
{
    rf_read_text(file, output_screen.name, sizeof output_screen.name);
    output_screen.x = rf_read_int(file);
    output_screen.y = rf_read_int(file);
    output_screen.width = rf_read_int(file);
    output_screen.height = rf_read_int(file);
}

// `print` writes into the stream of a ReplaceFile, and the result is that of finish(). It isn't
// called when the stream can't be opened, and the result is then 0.
static int write_status_file(const char *name, void (*print)(FILE *))
{
    ReplaceFile status(datadir_file_path(QString::fromUtf8(name)));
    if (!status.stream())
        return 0;
    print(status.stream());
    return status.finish();
}

int status_write_server_file(const char *file_name)
{
    return write_status_file(file_name, status_print_server_settings);
}

// ---- The screen capture ----------------------------------------------------------------------------------

static void write_feed(FILE *file, int index, const CaptureFeed &feed)
{
    // Older readers know only names without quotes, so quotes are used only where a name needs them.
    const char *quotes = strpbrk(feed.name, ",;\\") ? "\"" : "";
    // The index and the frame rate are hexadecimal, the other numbers decimal: 30 frames per
    // second are written as 1e. read_feed has to read each field the same way.
    rf_printf(file, "ef,%02x,%i,%i,%i,%i,%i,%i,%i,%i,%02x,%s%s%s,%i;\n", index, feed.screen, feed.x, feed.y,
              feed.width, feed.height, feed.keep_aspect_ratio, feed.output_width, feed.output_height,
              feed.frames_per_second, quotes, rf_quote_text(feed.name), quotes, feed.bilinear);
}

static void write_output(FILE *file, int index, const CaptureOutput &output)
{
    rf_printf(file, "ed,%02x,%i,%i,%i,%i,\"%s\",%i,%i,%i,%i,%i,\"%s\",%i;\n", index, output.enabled,
              output.intensity, output.protocol, output.start_universe, rf_quote_text(output.pixel_layout),
              output.columns, output.rows, output.start_address, output.spacing, output.by_show,
              rf_quote_text(output.show_file), output.grid);
}

void status_print_capture_settings(FILE *file)
{
    // Without a screen capture the count is 0, and the file still gets its head, the network
    // addresses and the port.
    const int count = capture_feeds ? capture_feeds->count() : 0;
    write_head(file, "Grellan");
    for (int i = 0; i < count; ++i)
        write_feed(file, i, capture_feeds->feed(i));
    rf_printf(file, "en,%08x,%08x;\n", option_ip, option_subnet_mask);
    chosen_port_write(file);
    // Outputs come after all the feeds, since read_output drops an output whose feed doesn't exist
    // yet.
    for (int i = 0; i < count; ++i)
        write_output(file, i, capture_feeds->output(i));
}

int status_write_capture_file(const char *file_name)
{
    return write_status_file(file_name, status_print_capture_settings);
}

static void read_feed(FILE *file)
{
    constexpr int bilinear_version = 73;
    const int index = rf_read_hex8(file);
    CaptureFeed feed = {};
    feed.screen = rf_read_int(file);
    feed.x = rf_read_int(file);
    feed.y = rf_read_int(file);
    feed.width = rf_read_int(file);
    feed.height = rf_read_int(file);
    feed.keep_aspect_ratio = rf_read_int(file);
    feed.output_width = rf_read_int(file);
    feed.output_height = rf_read_int(file);
    feed.frames_per_second = rf_read_hex8(file);
    rf_read_text(file, feed.name, sizeof feed.name);
    // The version is tested first, so for files below 73 no field is read and the value is false.
    feed.bilinear = show_file_version >= bilinear_version && rf_read_int(file);
    // The index may lie beyond the present count: with no feeds yet, index 2 makes three.
    if (capture_feeds)
        capture_feeds->setFeed(index, feed);
}

static void read_output(FILE *file)
{
    const int index = rf_read_hex8(file);
    CaptureOutput output = {};
    output.enabled = rf_read_int(file) > 0;
    output.intensity = rf_read_int(file);
    // A percentage out of range becomes full intensity, not the nearest limit: -5 gives 100 as
    // well.
    if (output.intensity < 0 || output.intensity > 100)
        output.intensity = 100;
    output.protocol = rf_read_int(file);
    output.start_universe = rf_read_int(file);
    rf_read_text(file, output.pixel_layout, sizeof output.pixel_layout);
    output.columns = rf_read_int(file);
    output.rows = rf_read_int(file);
    output.start_address = rf_read_int(file);
    output.spacing = rf_read_int(file);
    output.by_show = rf_read_int(file) > 0;
    rf_read_text(file, output.show_file, sizeof output.show_file);
    output.grid = rf_read_int(file);
    // Unlike a feed, an output never adds to the count. After a feed with index 2 the count is at
    // least 3, so output 2 is taken.
    if (capture_feeds && index < capture_feeds->count())
        capture_feeds->setOutput(index, output);
}

// Returns 0 only when the file can't be opened. Unknown kinds are passed over, and a record that
// read_output drops doesn't change the result.
int status_read_capture_file(const char *file_name)
{
    RecordSource source(datadir_file_path_bytes(file_name));
    if (!source)
        return 0;
    while (source.next()) {
        if (source.is("ef")) {
            read_feed(source.file());
        } else if (source.is("en")) {
            option_ip = rf_read_hex32(source.file());
            option_subnet_mask = rf_read_hex32(source.file());
        } else if (source.is("ed")) {
            read_output(source.file());
        } else if (source.is("E1")) {
            show_read_uuid(source.file());
        } else if (source.is("es")) {
            read_output_screen(source.file());
        } else if (source.is(CHOSEN_PORT_RECORD)) {
            chosen_port_read(source.file());
        } else if (source.is("ea")) {
            rf_read_text(source.file(), sound_device_name, sizeof sound_device_name);
        }
    }
    return 1;
}
