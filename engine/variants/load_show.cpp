// The show of another console brings its universes and media servers.
#include "engine/comms/comms.h"
#include "engine/foundation/host/variants.h"
#include "engine/showfile/records/setup_record.h"
#include "engine/showfile/show_file.h"

int comms_load_show()
{
    return show_load_named(SETUP_UNIVERSES | SETUP_MEDIA_SERVERS);
}
