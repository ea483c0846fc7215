// The settings files of the media server and of its screen capture, by their names in the data directory.
#pragma once

#include <cstdint>
#include <cstdio>

int status_write_server_file(const char *file_name);
void status_print_server_settings(FILE *file); // writes all that the media server's file has
int status_write_capture_file(const char *file_name);
void status_print_capture_settings(FILE *file);
int status_read_capture_file(const char *file_name); // reads the file of either program

// The screen that Vendrel's window belongs on, and its area when the window's place (IDENTITY_WINDOW_X and
// on) was stored.
struct OutputScreen {
    char name[80]; // as the desktop calls it; empty when it isn't known
    int x;
    int y;
    int width;
    int height;
};
extern OutputScreen output_screen;

// Vendrel's sound device by name; empty until one is chosen. The identity words have its number at the last
// start, which may be out of date.
extern char sound_device_name[256];

struct CaptureFeed {
    int screen;
    int x;
    int y;
    int width;
    int height;
    bool keep_aspect_ratio;
    int output_width;
    int output_height;
    int frames_per_second;
    char name[160];
    bool bilinear;
};

// What a capture feed sends as DMX.
struct CaptureOutput {
    bool enabled;
    int intensity; // percent
    int protocol;
    int start_universe;
    char pixel_layout[160]; // letters such as RGB
    int columns;
    int rows;
    int start_address;
    int spacing;
    bool by_show; // the pixels are the cells of a grid in `show_file`
    char show_file[160];
    int grid; // id of that grid
};

// The screen capture of the program. In a program without one, its records are skipped.
class CaptureFeeds
{
public:
    virtual ~CaptureFeeds() = default;
    virtual int count() const = 0;
    virtual CaptureFeed feed(int index) const = 0;
    virtual void setFeed(int index, const CaptureFeed &feed) = 0; // makes any missing feeds up to `index`
    virtual CaptureOutput output(int index) const = 0;
    virtual void setOutput(int index, const CaptureOutput &output) = 0;
};
extern CaptureFeeds *capture_feeds;
