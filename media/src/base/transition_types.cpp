/*
 * Translates numbers into names, transitions and intensities with two constant tables. A
 * transition is known by its place in the list of names, so a name put in the middle shifts the
 * numbers behind it. The list and TRANSITION_TYPE_COUNT have to grow together: too many names
 * don't compile, while too few leave null pointers at the end. The three functions check their
 * input before they use it as an index, and have a fallback for what is out of range.
 */
#include "media/src/base/transition_types.h"

// clang-format off
static constexpr const char *TRANSITION_TYPES[TRANSITION_TYPE_COUNT] = {
    "Dissolve", "WipeDown", "WipeLeft", "WipeRight", "WipeUp", "Angular", "Bounce", "BowTieHorizontal",
    "BowTieVertical", "Burn", "ButterflyWaveScrawler", "Circle", "CircleCrop", "CircleOpen", "ColorPhase",
    "ColourDistance", "CrazyParametricFun", "CrossHatch", "CrossWarp", "CrossZoom", "Cube", "Directional",
    "DirectionalWarp", "DirectionalWipe", "Displacement", "DoomScreenTransition", "Doorway", "Dreamy",
    "DreamyZoom", "FadeColor", "FadeGrayScale", "FilmBurn", "FlyEye", "GlitchDisplace", "GlitchMemories",
    "GridFlip", "Heart", "Hexagonalize", "InvertedPageCurl", "Kaleidoscope", "LinearBlur", "Luma",
    "LuminanceMelt", "Morph", "Mosaic", "MultiplyBlend", "Perlin", "PinWheel", "Pixelize",
    "PolarFunction", "PolkaDotsCurtain", "Radial", "RandomSquares", "Ripple", "RotateScaleFade",
    "SimpleZoom", "SquaresWire", "Squeeze", "StereoViewer", "Swap", "Swirl", "TVStatic",
    "UndulatingBurnOut", "WaterDrop", "Wind", "WindowBlinds", "WindowSlice", "ZoomInCircles",
};

// The header's extern declaration makes this const array visible to other files. The values rise
// from 0 to 1 and bulge above a straight line: level 128 gives 0.650980, while 128 / 255 is about
// 0.502.
const float dmxLevelCurve[256] = {
    0.000000f, 0.003922f, 0.007843f, 0.011765f, 0.015686f, 0.019608f, 0.023529f, 0.027451f, 0.031373f,
    0.035294f, 0.039216f, 0.045098f, 0.050980f, 0.054902f, 0.058824f, 0.062745f, 0.066667f, 0.070588f,
    0.074510f, 0.080392f, 0.086275f, 0.090196f, 0.094118f, 0.098039f, 0.103922f, 0.109804f, 0.113725f,
    0.117647f, 0.123529f, 0.129412f, 0.133333f, 0.137255f, 0.143137f, 0.149020f, 0.152941f, 0.156863f,
    0.162745f, 0.168627f, 0.174510f, 0.180392f, 0.184314f, 0.190196f, 0.196078f, 0.200000f, 0.205882f,
    0.211765f, 0.217647f, 0.223529f, 0.227451f, 0.233333f, 0.239216f, 0.245098f, 0.250980f, 0.256863f,
    0.262745f, 0.268627f, 0.274510f, 0.280392f, 0.286275f, 0.292157f, 0.298039f, 0.303922f, 0.309804f,
    0.313725f, 0.319608f, 0.325490f, 0.331373f, 0.337255f, 0.343137f, 0.349020f, 0.354902f, 0.362745f,
    0.368627f, 0.374510f, 0.380392f, 0.386275f, 0.392157f, 0.396078f, 0.401961f, 0.409804f, 0.415686f,
    0.419608f, 0.425490f, 0.431373f, 0.437255f, 0.443137f, 0.447059f, 0.452941f, 0.458824f, 0.462745f,
    0.468627f, 0.476471f, 0.482353f, 0.486275f, 0.492157f, 0.500000f, 0.505882f, 0.509804f, 0.513725f,
    0.517647f, 0.523529f, 0.529412f, 0.533333f, 0.537255f, 0.541176f, 0.547059f, 0.552941f, 0.556863f,
    0.562745f, 0.568627f, 0.570588f, 0.574510f, 0.580392f, 0.584314f, 0.590196f, 0.596078f, 0.600000f,
    0.603922f, 0.607843f, 0.611765f, 0.615686f, 0.619608f, 0.625490f, 0.631373f, 0.633333f, 0.637255f,
    0.643137f, 0.647059f, 0.650980f, 0.654902f, 0.658824f, 0.662745f, 0.666667f, 0.670588f, 0.674510f,
    0.678431f, 0.682353f, 0.686275f, 0.690196f, 0.692157f, 0.696078f, 0.701961f, 0.703922f, 0.707843f,
    0.713725f, 0.715686f, 0.717647f, 0.721569f, 0.725490f, 0.727451f, 0.731373f, 0.737255f, 0.739216f,
    0.741176f, 0.745098f, 0.749020f, 0.750980f, 0.754902f, 0.760784f, 0.762745f, 0.764706f, 0.768627f,
    0.772549f, 0.774510f, 0.776471f, 0.780392f, 0.784314f, 0.788235f, 0.790196f, 0.792157f, 0.796078f,
    0.800000f, 0.801961f, 0.803922f, 0.807843f, 0.811765f, 0.813725f, 0.815686f, 0.819608f, 0.821569f,
    0.823529f, 0.827451f, 0.831373f, 0.833333f, 0.835294f, 0.839216f, 0.843137f, 0.845098f, 0.847059f,
    0.849020f, 0.850980f, 0.854902f, 0.858824f, 0.860784f, 0.862745f, 0.864706f, 0.866667f, 0.870588f,
    0.872549f, 0.874510f, 0.878431f, 0.880392f, 0.882353f, 0.886275f, 0.888235f, 0.890196f, 0.892157f,
    0.894118f, 0.898039f, 0.901961f, 0.903922f, 0.905882f, 0.907843f, 0.909804f, 0.911765f, 0.913725f,
    0.915686f, 0.917647f, 0.921569f, 0.925490f, 0.927451f, 0.929412f, 0.931373f, 0.933333f, 0.935294f,
    0.937255f, 0.939216f, 0.941176f, 0.943137f, 0.945098f, 0.947059f, 0.949020f, 0.952941f, 0.956863f,
    0.958824f, 0.960784f, 0.962745f, 0.964706f, 0.966667f, 0.968627f, 0.970588f, 0.972549f, 0.974510f,
    0.976471f, 0.978431f, 0.980392f, 0.982353f, 0.984314f, 0.986275f, 0.988235f, 0.990196f, 0.992157f,
    0.994118f, 0.996078f, 0.998039f, 1.000000f,
};
// clang-format on

const char *transitionTypeName(const int &type)
{
    // The cast makes negative numbers huge, so one comparison covers both ends: -1 becomes
    // 4294967295 and gets the fallback text, 67 gets the last name.
    return unsigned(type) < TRANSITION_TYPE_COUNT ? TRANSITION_TYPES[type] : "<unknown mode>";
}

int transitionTypeFromValue(unsigned value)
{
    // The higher bytes go before the check: 300 becomes 44, which is a type, while 100 stays 100
    // and falls back to type 0.
    const uint8_t type = uint8_t(value);
    return type < TRANSITION_TYPE_COUNT ? type : 0;
}

float dmxLevelToFloat(unsigned level)
{
    // The check comes first because 255 - level is unsigned and would wrap round to a huge index.
    // Level 0 gives 1 - 1 = 0 and level 255 gives 1 - 0 = 1. Level 128 reads entry 127 and gives 1
    // - 0.647059 = 0.352941.
    return level > 255 ? 0 : 1 - dmxLevelCurve[255 - level];
}
