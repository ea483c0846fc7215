// Switches the status display and the test grid as the output's channel "HUD ctrl" says:
//
//   bits 0 to 3   the layer shown in detail: media layers, text, output. From 10 on: none
//   bits 4 and 5  no panel, or one at the left, in the centre or at the right
//   bit 6         the areas of the pixel map, outlined and as fixtures see them
//   255           the test grid
#pragma once

#include <QList>
#include <QObject>

class HUDGrid;
class HUDLayer;
class LayerPersonality;

class HUDManager : public QObject
{
    Q_OBJECT

public:
    // The manager doesn't own its arguments.
    HUDManager(HUDLayer *hud, HUDGrid *grid, bool *pixmapPreview);

    // Call this in the order of the layers.
    void addPersonality(LayerPersonality *personality) { personalities.append(personality); }
    void setHud(uint control);
    void reset();  // switches everything off. Call this before the personalities go
    void update(); // paints the display anew while it is shown

private:
    HUDLayer *const hud;
    HUDGrid *const grid;
    bool *const pixmapPreview;
    QList<LayerPersonality *> personalities;
    int selectedLayer;
};
