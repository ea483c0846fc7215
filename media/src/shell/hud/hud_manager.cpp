/*
 * Splits a control value into the mode of the panel, the outlines and the layer to show, and keeps
 * that layer until update passes its personality to the display.
 */
#include "media/src/shell/hud/hud_manager.h"

#include "media/src/render/overlays/hud_grid.h"
#include "media/src/shell/hud/hud_layer.h"

namespace
{
constexpr uint HUD_LAYER_BITS = 0x0F;
constexpr uint HUD_MODE_BITS = 0x30;
constexpr int HUD_MODE_SHIFT = 4;
constexpr uint HUD_PIXEL_MAP = 0x40;
constexpr uint HUD_TEST_GRID = 255;
constexpr uint HUD_NOTHING = HUD_LAYER_BITS;
} // namespace

HUDManager::HUDManager(HUDLayer *hud, HUDGrid *grid, bool *pixmapPreview)
    : hud(hud), grid(grid), pixmapPreview(pixmapPreview), selectedLayer(LAYER_NONE)
{
}

void HUDManager::setHud(uint control)
{
    grid->setEnabled(control == HUD_TEST_GRID);
    if (control == HUD_TEST_GRID) {
        hud->hudMode = HUDLayer::OFF;
    } else {
        // The modes in HUDLayer have to keep their order: 0x25 gives mode 2, the centre, and layer
        // 5.
        hud->hudMode = HUDLayer::Mode((control & HUD_MODE_BITS) >> HUD_MODE_SHIFT);
        hud->showPixmapOutlines = *pixmapPreview = control & HUD_PIXEL_MAP;
        selectedLayer = int(control & HUD_LAYER_BITS);
    }
    hud->updateEnabled();
}

void HUDManager::reset()
{
    personalities.clear();
    setHud(HUD_NOTHING);
}

void HUDManager::update()
{
    if (!hud->isEnabled())
        return;
    // The layer's number is the position in the list, and value() gives null past its end, which
    // clears the table.
    LayerPersonality *personality =
        hud->selectLayer(selectedLayer) ? personalities.value(selectedLayer) : nullptr;
    if (personality)
        hud->showLayerDetail(*personality);
    else
        hud->clearLayerDetail();
    hud->redraw();
}
