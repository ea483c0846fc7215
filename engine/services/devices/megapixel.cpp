/*
 * Passes the engine's calls on to one shared MegapixelVR, which the first megapixel_apply makes.
 * Until then the questions give 0 or null, and a refresh or a preview request does nothing.
 * Applying and previewing also need an entry that is an LED processor with an address; the other
 * calls leave the check of the entry to the client.
 */
#include "engine/services/devices/megapixel.h"

#include "engine/foundation/host/host.h"
#include "engine/services/devices/megapixel_vr.h"

MegapixelVR *megapixel_instance;

static bool is_led_processor(int entry)
{
    // The range test must stay first, as both reads behind it use the entry as an index.
    return MegapixelVR::isEntry(entry) && media_server_copy(entry).type == MEDIA_TYPE_LED_PROCESSOR &&
           media_servers[entry].address;
}

int megapixel_apply(int entry, const MegapixelGroupControl &control)
{
    if (!megapixel_instance) {
        // Made before the entry is checked, so even a call that returns 0 leaves a client behind.
        megapixel_instance = new MegapixelVR;
        host_log_debug("Megapixel client created");
    }
    if (!is_led_processor(entry))
        return 0;
    megapixel_instance->applyGroupControl(entry, control);
    // Tells that the entry is a processor, not that a request went out: the client may hold the
    // change back.
    return 1;
}

int megapixel_request_preview(int entry)
{
    if (!megapixel_instance || !is_led_processor(entry) || !media_server_copy(entry).has(MEDIA_ENABLED))
        return 0;
    megapixel_instance->requestPreview(entry);
    return 1;
}

void megapixel_refresh(int entry)
{
    if (megapixel_instance)
        megapixel_instance->refresh(entry);
}

void megapixel_set_preview_interval(int ticks)
{
    // An interval set before the client exists is dropped, and the client then starts with its
    // default.
    if (megapixel_instance)
        megapixel_instance->setPreviewInterval(ticks);
}

int megapixel_display_width(int entry)
{
    return megapixel_instance ? megapixel_instance->displayWidth(entry) : 0;
}

int megapixel_display_height(int entry)
{
    return megapixel_instance ? megapixel_instance->displayHeight(entry) : 0;
}

int megapixel_group_count(int entry)
{
    return megapixel_instance ? megapixel_instance->groupCount(entry) : 0;
}

MegapixelGroup *megapixel_group_at(int entry, int n)
{
    return megapixel_instance ? megapixel_instance->groupAt(entry, n) : nullptr;
}

MegapixelGroup *megapixel_find_group(int entry, int id)
{
    return megapixel_instance ? megapixel_instance->findGroup(entry, id) : nullptr;
}

int megapixel_receiver_count(int entry)
{
    return megapixel_instance ? megapixel_instance->receiverCount(entry) : 0;
}

MegapixelReceiver *megapixel_receiver_at(int entry, int n)
{
    return megapixel_instance ? megapixel_instance->receiverAt(entry, n) : nullptr;
}

int megapixel_group_receiver_count(int entry, int group_id)
{
    return megapixel_instance ? megapixel_instance->groupReceiverCount(entry, group_id) : 0;
}

int megapixel_receiver_pixels_w(int entry, int group_id)
{
    return megapixel_instance ? megapixel_instance->receiverPixelsW(entry, group_id) : 0;
}

int megapixel_receiver_pixels_h(int entry, int group_id)
{
    return megapixel_instance ? megapixel_instance->receiverPixelsH(entry, group_id) : 0;
}
