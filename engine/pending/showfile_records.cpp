// The harmless least of show records that aren't built yet: a reader takes nothing, a writer writes nothing.

#include "engine/showfile/records/globals_record.h"
#include "engine/showfile/records/settings_record.h"
#include "engine/showfile/records/user_records.h"
#include "engine/showfile/records/setup_record.h"

// No bit is set at the start.
uint32_t setup_load_mask;

// Leaves the file position and the buffer as they were, so the caller must not expect the buffer
// to be filled.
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
// Takes no bytes, which matches show_write_uuid below: the two must agree on the length, or
// whatever follows in the file would be read from the wrong place.
int show_read_uuid(FILE *)
{
    return 0;
}
int show_write_uuid(FILE *)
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

// settings_record.h
int show_read_settings(FILE *, int, int, int)
{
    return 0;
}
int show_write_settings(FILE *)
{
    return 0;
}
// The name is not used: no file is opened, and the current settings stay as they are.
int show_read_settings_file(const char *)
{
    return 0;
}
// Neither creates nor empties a file of that name.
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
