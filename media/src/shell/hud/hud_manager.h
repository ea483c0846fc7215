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
    // It owns nothing of what it is given.
    HUDManager(HUDLayer *hud, HUDGrid *grid, bool *pixmapPreview);

    void addPersonality(LayerPersonality *personality) { personalities.append(personality); } // by layer
    void setHud(uint control);
    void reset();  // all off. Call it before the personalities go
    void update(); // paints the display anew while it is shown

private:
    HUDLayer *const hud;
    HUDGrid *const grid;
    bool *const pixmapPreview;
    QList<LayerPersonality *> personalities;
    int selectedLayer;
};
