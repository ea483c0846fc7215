// The 'r' record: the RDM devices that the console knows, and those that it answers for.
#pragma once

#include <cstdio>

// With `load` the record's devices replace the table. With `apply` each device of the record that is in the
// table is sent its personality and its address.
int show_read_rdm_devices(FILE *file, int load, int apply);
int show_write_rdm_devices(FILE *file);
int show_write_rdm_devices_if_any(FILE *file);
