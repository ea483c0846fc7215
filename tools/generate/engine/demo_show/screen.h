// The second show: the band's stage, and behind it a screen that shows what a Vendrel plays.
#pragma once

#include "engine/foundation/text/identifiers.h"
#include "engine/services/media_servers.h"
#include "tools/generate/engine/demo_show/rig.h"

inline void build_screen_show(const std::string &library)
{
    constexpr Kind output = {"Output", "Output", "Vendrel_Vendrel_Output", 10, 1, 1};
    constexpr Kind text = {"Text", "Text", "Vendrel_Vendrel_Text", 9, 1, 1};
    constexpr Kind layers = {"Layers", "Layer", "Vendrel_Vendrel_Layer", 1, 8, 1};
    build_stage();
    StageItem &screen = add_object(ITEM_FORM, ITEM_CODE_SHEET, "Screen", {0, 2, -4.2f}, {7.2f, 4.05f, 0.05f});
    strcpy(screen.file_name, "mp1"); // the picture of media server 1
    // Where Vendrel has them in full mode. Without its output's levels nothing of it would be seen.
    patch(output, library, 1);
    patch(text, library, 51);
    patch(layers, library, 101);
    rebuildDmxMap();
    // The address that Vendrel takes on the second host of tools/stage.
    media_server_add(MEDIA_TYPE_VENDREL, "Vendrel", ip_from_text("10.77.0.5"), layers.count, layers.number,
                     MEDIA_ENABLED | MEDIA_REQUEST_WANTED, 0);
}
