// The harmless least of show records that aren't built yet: a reader takes nothing, a writer writes nothing.

#include "engine/showfile/records/curve_record.h"
#include "engine/showfile/records/fx_record.h"
#include "engine/showfile/records/globals_record.h"
#include "engine/showfile/records/grid_record.h"
#include "engine/showfile/records/group_record.h"
#include "engine/showfile/records/palette_record.h"
#include "engine/showfile/records/settings_record.h"
#include "engine/showfile/records/user_records.h"
#include "engine/showfile/records/setup_record.h"

uint32_t setup_load_mask;

int setup_read(FILE *, char *, int, int)
{
    return 0;
}
int setup_read_status_light(FILE *)
{
    return 0;
}
int setup_write(FILE *, const char *)
{
    return 0;
}
int show_read_uuid(FILE *)
{
    return 0;
}
int show_write_uuid(FILE *)
{
    return 0;
}

// curve_record.h
Curve *show_read_curve(FILE *, int)
{
    return nullptr;
}
int show_write_curve(FILE *, int)
{
    return 0;
}
void show_write_curve_body(FILE *, int) {}
int show_write_curves(FILE *)
{
    return 0;
}

// fx_record.h
Wave *show_read_wave(FILE *, int, uint16_t *, int, int)
{
    return nullptr;
}
int show_write_wave(FILE *, const Wave *)
{
    return 0;
}
int show_write_waves(FILE *)
{
    return 0;
}
int show_read_fx(FILE *, const uint16_t *, int)
{
    return 0;
}
int show_write_fx(FILE *, int, int)
{
    return 0;
}
int show_write_all_fx(FILE *)
{
    return 0;
}
Wave *show_read_wave_file(const char *, int)
{
    return nullptr;
}
int show_write_wave_file(const char *, const Wave *)
{
    return 0;
}
int fx_library_read(const char *)
{
    return 0;
}
int fx_library_write(const char *)
{
    return 0;
}

// globals_record.h
int show_read_globals(FILE *, int, int)
{
    return 0;
}
int show_write_globals(FILE *, int, int)
{
    return 0;
}
int show_write_globals_all(FILE *, int)
{
    return 0;
}

// grid_record.h
int show_read_grid(FILE *, int, int)
{
    return 0;
}
int show_write_grid(FILE *, int)
{
    return 0;
}
int show_write_grids(FILE *)
{
    return 0;
}

// group_record.h
Group *show_read_group(FILE *, int)
{
    return nullptr;
}
int show_write_group(FILE *, const Group *)
{
    return 0;
}
int show_write_groups(FILE *)
{
    return 0;
}

// palette_record.h
int show_read_palette(FILE *, int)
{
    return 0;
}
int show_read_palette_checked(FILE *, int)
{
    return 0;
}
int show_read_palette_merge(FILE *, int)
{
    return 0;
}
int show_write_palette_full(FILE *, const Palette *)
{
    return 0;
}
int show_write_palette_reduced(FILE *, const Palette *)
{
    return 0;
}
int show_write_palette(FILE *, const Palette *)
{
    return 0;
}
int show_write_intensity_palettes(FILE *)
{
    return 0;
}
int show_write_position_palettes(FILE *)
{
    return 0;
}
int show_write_colour_palettes(FILE *)
{
    return 0;
}
int show_write_beam_palettes(FILE *)
{
    return 0;
}

// settings_record.h
int show_read_settings(FILE *, int, int, int)
{
    return 0;
}
int show_write_settings(FILE *)
{
    return 0;
}
int show_read_settings_file(const char *)
{
    return 0;
}
int show_write_settings_file(const char *)
{
    return 0;
}

// user_records.h
int show_read_users(FILE *, int)
{
    return 0;
}
int show_write_users(FILE *)
{
    return 0;
}
int show_read_user_settings(FILE *, int)
{
    return 0;
}
int show_write_user_settings(FILE *, int)
{
    return 0;
}
int show_write_all_user_settings(FILE *)
{
    return 0;
}
int user_capture_settings(int)
{
    return 0;
}
int user_apply_settings(int, int, int)
{
    return 0;
}
