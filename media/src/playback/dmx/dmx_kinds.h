// What the levels of a layer's parameters mean.
#pragma once

#include "media/src/playback/dmx/dmx_parameter.h"
#include "media/src/playback/layer/play_mode.h"
#include "media/src/base/transition_types.h"
#include "media/src/render/layer/layer_effects.h"
#include "media/src/render/layer/placement_modes.h"
#include "media/src/render/motion/scroll_direction.h"
#include "media/src/base/loop_mode.h"

#include <limits>

// A value from `first` to `first` + `range`. The middle level gives exactly the middle, although 128 isn't
// the half of 255.
template <typename RawType, int first, int range, int decimals> struct LinearKind {
    using Raw = RawType;
    using Value = float;
    static constexpr unsigned channels = sizeof(Raw);
    static constexpr Raw middle = 1U << (channels * 8 - 1);

    static float value(Raw level)
    {
        if (level == middle)
            return first + range / 2.0f;
        return float(level) / float(std::numeric_limits<Raw>::max()) * range + first;
    }
    static QString text(float value) { return QString::number(double(value), 'f', decimals); }
};

template <typename RawType, typename ValueType, unsigned channelCount> struct NumberKind {
    using Raw = RawType;
    using Value = ValueType;
    static constexpr unsigned channels = channelCount;

    static Value value(Raw level) { return Value(level); }
    static QString text(Value value) { return QString::number(value); }
};

// A choice of a list in which each has a name.
template <auto fromValue, auto nameOf> struct ChoiceKind {
    using Raw = uint8_t;
    using Value = decltype(fromValue(Raw()));
    static constexpr unsigned channels = 1;

    static Value value(Raw level) { return fromValue(level); }
    static QString text(Value value) { return QString::fromUtf8(nameOf(value)); }
};

struct SwitchKind : NumberKind<uint8_t, bool, 1> {
    static bool value(uint8_t level) { return level != 0; }
};

// The scale of a picture: up to its own size in the lower half of the levels, then up to ten times that.
struct ScaleKind {
    using Raw = uint16_t;
    using Value = float;
    static constexpr unsigned channels = 2;

    static float value(uint16_t level);
    static QString text(float value) { return QString::number(double(value), 'f', 0); }
};

struct RotationKind : LinearKind<uint16_t, -180, 360, 3> {
    static QString text(float value) { return LinearKind::text(value) + QChar(0xB0); }
};

// A time with whole seconds on the first channel, and 1/255 of a second on the second.
struct SecondsKind {
    using Raw = uint16_t;
    using Value = float;
    static constexpr unsigned channels = 2;

    static float value(uint16_t level) { return float(level >> 8) + float(level & 0xFF) / 255; }
    static QString text(float value) { return QString::number(double(value), 'f', 1); }
};

// The width of a border on each side: up to a quarter of the layer's size.
struct BorderKind {
    using Raw = uint8_t;
    using Value = float;
    static constexpr unsigned channels = 1;

    static float value(uint8_t level) { return float(level) / 255 * 0.25f; }
    static QString text(float value) { return QString::number(double(value), 'f', 3); }
};

struct QuickPlayModeKind {
    using Raw = uint8_t;
    using Value = PlayMode;
    static constexpr unsigned channels = 1;

    static PlayMode value(uint8_t level) { return quickPlayModeFromValue(level); }
    static QString text(PlayMode mode) { return QString::number(int(mode)); }
};

using DmxLevel = DmxParameter<LinearKind<uint8_t, 0, 1, 3>>;
using DmxAudioPan = DmxLevel;
using DmxAudioGain = DmxParameter<LinearKind<uint8_t, 0, 10, 3>>;
using DmxSpeed = DmxParameter<LinearKind<uint16_t, -5, 10, 3>>;
using DmxTime = DmxParameter<LinearKind<uint16_t, 0, 10, 3>>;
using DmxFineLevel = DmxParameter<LinearKind<uint16_t, 0, 1, 5>>;
using DmxPosition = DmxParameter<LinearKind<uint16_t, -1, 2, 5>>;
using DmxScrollSpeed = DmxParameter<LinearKind<uint16_t, -100, 655, 2>>;
using DmxScale = DmxParameter<ScaleKind>;
using DmxRotation = DmxParameter<RotationKind>;
using DmxSeconds = DmxParameter<SecondsKind>;
using DmxBorder = DmxParameter<BorderKind>;

using DmxInteger = DmxParameter<NumberKind<uint8_t, int, 1>>;
using DmxFrame = DmxParameter<NumberKind<uint32_t, uint32_t, 3>>;
using DmxSwitch = DmxParameter<SwitchKind>;

using DmxColourEffect = DmxParameter<ChoiceKind<colourEffectFromValue, colourEffectName>>;
using DmxBlendMode = DmxParameter<ChoiceKind<blendModeFromValue, blendModeName>>;
using DmxPhysFx = DmxParameter<ChoiceKind<physFxFromValue, physFxName>>;
using DmxMirrorMode = DmxParameter<ChoiceKind<mirrorModeFromValue, mirrorModeName>>;
using DmxStretchMode = DmxParameter<ChoiceKind<stretchModeFromValue, stretchModeName>>;
using DmxPlayMode = DmxParameter<ChoiceKind<playModeFromValue, playModeName>>;
using DmxQuickPlayMode = DmxParameter<QuickPlayModeKind>;
using DmxTransitionType = DmxParameter<ChoiceKind<transitionTypeFromValue, transitionTypeName>>;
using DmxDirection = DmxParameter<ChoiceKind<directionFromValue, directionName>>;
using DmxLoopMode = DmxParameter<ChoiceKind<toLoopMode, loopModeName>>;
