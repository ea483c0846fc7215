/*
 * Keeps the live values of the renderer's tunable constants, with a fixed table row of default and
 * texts for each. An enum value is the index both into its table and into the object's array, so
 * the orders must agree. Setters store a value and emit a signal, and the resets go through the
 * setters with the table's default. An object built while none is registered becomes the one that
 * instance() and currentValue() use; with none registered, currentValue() answers from the table.
 */
#include "sceniva/render/render_config.h"

#include <QVariant>

namespace Vis
{

namespace
{

// Row order must follow ConfigFloat, because configRow() indexes by the enum's number. The numbers
// in a row are default, minimum, maximum and step: Beam Max Distance starts at 1500, with 1 to
// 5000 in steps of 100. A row with a define name is written into shader text by
// shaderReplacements(), so a new value reaches the shaders only when they are compiled again; rows
// with nullptr are skipped there.
const ConfigFloatRow FLOAT_ROWS[] = {
    {"Beam Attenuation Factor", 1100, 1, 9999, 10, nullptr,
     "Affects how far the beam travels before it has faded to 0"},
    {"Beam Brightness Factor", 40, 0.1f, 999, 1, nullptr,
     "Multiplied by the user Beam Brightness level, controlling how bright beams are before they are summed "
     "and tone-mapped"},
    {"Beam Direction Constant", 1, 0.001f, 99, 0.1f, "BEAM_DIRECTION_CONSTANT", ""},
    {"Beam Direction Factor", 0.5f, 0.001f, 99, 0.05f, "BEAM_DIRECTION_FACTOR", ""},
    {"Beam Max Distance", 1500, 1, 5000, 100, "BEAM_MAX_DISTANCE",
     "Any beams beyond this distance will be invisible.  This is emulating the"
     "attenuating effect of smoke and haze, causing things further away to be darker"},
    {"Beam Shadow Bias Factor", 1.0002f, 1, 2, 0.0005f, "BEAM_SHADOW_BIAS_FACTOR", ""},
    {"MultiElement Constant", 0.8f, 0.001f, 2, 0.05f, nullptr,
     "Affects brightness of individual elements in multi element fixtures, also affect single element "
     "fixtures."},
    {"MultiElement Factor", 10, 0.001f, 999, 0.5f, nullptr,
     "Affects brightness of individual elements in multi element fixtures, also affect single element "
     "fixtures."},
    {"Beam Noise Constant", 0.2f, 0.025f, 10, 0.05f, "BEAM_NOISE_CONSTANT", ""},
    {"Beam Noise Factor", 0.6f, 0.05f, 10, 0.05f, "BEAM_NOISE_FACTOR", ""},
    {"Beam Noise Size", 128, 1, 1024, 32, "BEAM_NOISE_SIZE", ""},
    {"Beam Samples", 12, 1, 64, 1, nullptr,
     "How many samples are taken inside the beam.  More is slower, but better quality."},
    {"Beam Texture Size Scale", 0.75f, 0.1f, 1, 0.05f, nullptr,
     "Scale factor of the texture on which beams are rendered. 1 makes it the same resolution as the scene."},
    {"Beam Tonemap Constant", 0.4f, 0.001f, 10, 0.01f, "TONEMAP_CONSTANT",
     "Affects how beams are HDR tone mapped."},
    {"FocusLine Mark Size", 12, 1, 50, 1, "FOCUSLINE_MARK_SIZE", ""},
    {"FocusLine Speed", 70, 1, 500, 10, "FOCUSLINE_SPEED", ""},
    {"Beams per glFinish", 1, 1, 9999, 10, nullptr, "How many beams to render before calling glFinish."},
    {"Lens Blur Iterations", 2, 1, 10, 1, nullptr, ""},
    {"Lens Blur Merge Factor", 1.5f, 0.5f, 5, 0.1f, "LENSBLUR_MERGE_FACTOR", ""},
    {"Noise Speed", 16, 1, 999, 0.5f, nullptr, "Controls how fast random noise changes"},
    {"Projection Brightness", 150, 1, 999, 5, "PROJECTION_BRIGHTNESS",
     "Controls how bright the projected gobos are, is multiplied by the user Beam Brightness."},
    {"Projection Direction Constant", 0.2f, 0.01f, 10, 0.05f, "PROJECTION_DIRECTION_CONSTANT", ""},
    {"Projection Direction Factor", 1, 0.01f, 10, 0.1f, "PROJECTION_DIRECTION_FACTOR", ""},
    {"Projection Shadow Bias Factor", 0.0007f, 0.00001f, 1, 0.0001f, "PROJECTION_SHADOW_BIAS_FACTOR",
     "Prevents projections from shining through objects when lights are shining accross them. Setting too "
     "high may cause other problems such as peter panning."},
    {"Wall Thickness", 0.1f, 0.01f, 1, 0.05f, nullptr,
     "Thickness of surrounding walls.  Thicker walls may reduce shadow acne and other issues."},
};
// Catches a row added without its enum value, or the reverse, but not two rows that changed
// places.
static_assert(std::size(FLOAT_ROWS) == size_t(ConfigFloat::Count));

const ConfigBoolRow BOOL_ROWS[] = {
    {"Render Lens Blur", true, ""},
    {"Render Beams", true, ""},
    {"Render Depths First", true, "Render depths before rendering scene."},
    {"Render Lenses", true, ""},
    {"Render Objects", true, ""},
    {"Render Projections", true, ""},
    {"Render Room Sides", true, ""},
    {"Render Selection Blur", true, ""},
    {"Show Depth Map", false, ""},
    {"Show Normal Map", false, "Show normal map.  Used for debugging object vertices."},
};
static_assert(std::size(BOOL_ROWS) == size_t(ConfigBool::Count));

// Refers to the registered object without owning it. Constructor and destructor change it by
// compare-and-exchange, so a second object neither replaces the first nor clears it.
std::atomic<RenderConfig *> theConfig{nullptr};

} // namespace

// The index is not checked, so c must be below Count.
const ConfigFloatRow &configRow(ConfigFloat c)
{
    return FLOAT_ROWS[size_t(c)];
}

const ConfigBoolRow &configRow(ConfigBool b)
{
    return BOOL_ROWS[size_t(b)];
}

RenderConfig::RenderConfig()
{
    // Queued connections look argument types up by name, so both spellings are registered, with
    // and without the namespace.
    for (const char *name : {"ConfigFloat", "Vis::ConfigFloat"}) {
        qRegisterMetaType<ConfigFloat>(name);
    }
    for (const char *name : {"ConfigBool", "Vis::ConfigBool"}) {
        qRegisterMetaType<ConfigBool>(name);
    }
    // The arrays have no initialiser, so they are filled before the object is registered and other
    // code can find it.
    resetAll();
    RenderConfig *none = nullptr;
    theConfig.compare_exchange_strong(none, this);
}

RenderConfig::~RenderConfig()
{
    // Only the registered object clears the pointer; for another one the exchange fails and
    // changes nothing.
    RenderConfig *me = this;
    theConfig.compare_exchange_strong(me, nullptr);
}

RenderConfig *RenderConfig::instance()
{
    return theConfig;
}

float RenderConfig::currentValue(ConfigFloat c)
{
    // The pointer is read once, so the null test and the call use the same value.
    const RenderConfig *config = theConfig;
    return config ? config->value(c) : configRow(c).defaultValue;
}

void RenderConfig::resetAll()
{
    for (size_t c = 0; c < floats.size(); c++) {
        resetFloat(ConfigFloat(c));
    }
    for (size_t b = 0; b < bools.size(); b++) {
        resetBool(ConfigBool(b));
    }
}

void RenderConfig::setFloatValue(ConfigFloat c, float value)
{
    // Stored before the signal, so a directly connected receiver that calls value() already gets
    // the new number.
    floats[size_t(c)] = value;
    emit floatValueChanged(c, value);
}

void RenderConfig::setBoolValue(ConfigBool b, bool value)
{
    bools[size_t(b)] = value;
    emit boolValueChanged(b, value);
}

void RenderConfig::setFloatValueProp(double value)
{
    // sender() is null when this is called as a plain function; the -1 then fails the range test
    // and nothing is set.
    const int row = sender() ? sender()->property("configFloat").toInt() : -1;
    if (row >= 0 && row < int(ConfigFloat::Count)) {
        setFloatValue(ConfigFloat(row), float(value));
    }
}

void RenderConfig::setBoolValueProp(bool value)
{
    const int row = sender() ? sender()->property("configBool").toInt() : -1;
    if (row >= 0 && row < int(ConfigBool::Count)) {
        setBoolValue(ConfigBool(row), value);
    }
}

void RenderConfig::resetFloat(ConfigFloat c)
{
    setFloatValue(c, configRow(c).defaultValue);
}

void RenderConfig::resetBool(ConfigBool b)
{
    setBoolValue(b, configRow(b).defaultValue);
}

} // namespace Vis
