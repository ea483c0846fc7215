// Consoles fetch the pictures that they asked for, whatever they share.
#include "engine/comms/file_transfer.h"

#include "engine/comms/comms.h"
#include "engine/foundation/host/variants.h"

int kftp_start()
{
    kftp_keep_running();
    return 1;
}
