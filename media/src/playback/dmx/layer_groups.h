// Blocks of channels that several layers share.
#pragma once

#include "media/src/playback/dmx/dmx_group.h"
#include "media/src/playback/dmx/dmx_kinds.h"

class LayerGeometry;

class PositionGroup : public DmxGroup
{
public:
    enum Form { FULL, NO_STRETCH, NO_MIRROR_AND_STRETCH }; // 12, 11 and 10 channels
    explicit PositionGroup(Form form);

    // Makes the geometry follow these channels from here on. Channels that this form lacks have no effect.
    void bindGeometry(LayerGeometry &geometry);

    DmxPosition x{"Position X", "X", 0x8000};
    DmxPosition y{"Position Y", "Y", 0x8000};
    DmxScale scaleX{"Scale X", "W", 0};
    DmxScale scaleY{"Scale Y", "H", 0};
    DmxRotation rotation{"Rotation", "rot", 0x8000};
    DmxMirrorMode mirror{"Mirror/flp", "m/f", 0};
    DmxStretchMode stretch{"Stretch", "strch", 0, 0, STRETCH_MODE_COUNT - 1};
};

class MaskGroup : public DmxGroup // 5 channels, or 4
{
public:
    explicit MaskGroup(bool omitStretch = false);

    DmxInteger folder{"Mask foldr", "fld", 0};
    DmxInteger file{"Mask file", "file", 0};
    DmxSwitch inverted{"Mask inv", "inv", 0};
    DmxMirrorMode mirror{"Mask m/flp", "m/f", 0};
    DmxStretchMode stretch{"Mask strch", "strch", 0, 0, STRETCH_MODE_COUNT - 1};
};

class PhysFxGroup : public DmxGroup // 4 channels
{
public:
    PhysFxGroup();

    DmxPhysFx effect{"Phys Fx", "", 0, 0, PHYS_FX_COUNT - 1};
    DmxInteger parameter1{"Phys Fx1", "", 0};
    DmxInteger parameter2{"Phys Fx2", "", 0};
    DmxInteger parameter3{"Phys Fx3", "", 0};
};

// The corners of the output as fractions of it, y upwards.
class KeystoneGroup : public DmxGroup // 16 channels
{
public:
    KeystoneGroup();

    // The show has a personality from before there was a keystone: its channels stand in their middle.
    bool isOutOfDate() const;

    DmxFineLevel a{"Keystone A", "A", 0}; // top left
    DmxFineLevel b{"Keystone B", "B", 0xFFFF};
    DmxFineLevel c{"Keystone C", "C", 0}; // bottom left
    DmxFineLevel d{"Keystone D", "D", 0};
    DmxFineLevel e{"Keystone E", "E", 0xFFFF}; // top right
    DmxFineLevel f{"Keystone F", "F", 0xFFFF};
    DmxFineLevel x{"Keystone X", "X", 0xFFFF}; // bottom right
    DmxFineLevel y{"Keystone Y", "Y", 0};
};
