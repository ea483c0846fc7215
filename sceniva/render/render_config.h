// The constants of the 3D renderer that can be tuned while it runs. Without such an
// object the defaults hold.
#pragma once

#include <QObject>
#include <array>
#include <atomic>

namespace Vis
{

enum class ConfigFloat {
    BeamAttenuationFactor,
    BeamBrightnessFactor,
    BeamDirectionConstant,
    BeamDirectionFactor,
    BeamMaxDistance,
    BeamShadowBiasFactor,
    MultiElementConstant,
    MultiElementFactor,
    BeamNoiseConstant,
    BeamNoiseFactor,
    BeamNoiseSize,
    BeamSamples,
    BeamTextureSizeScale,
    BeamTonemapConstant,
    FocusLineMarkSize,
    FocusLineSpeed,
    BeamsPerGlFinish,
    LensBlurIterations,
    LensBlurMergeFactor,
    NoiseSpeed,
    ProjectionBrightness,
    ProjectionDirectionConstant,
    ProjectionDirectionFactor,
    ProjectionShadowBiasFactor,
    WallThickness,
    Count,
};

enum class ConfigBool {
    RenderLensBlur,
    RenderBeams,
    RenderDepthsFirst,
    RenderLenses,
    RenderObjects,
    RenderProjections,
    RenderRoomSides,
    RenderSelectionBlur,
    ShowDepthMap,
    ShowNormalMap,
    Count,
};

struct ConfigFloatRow {
    const char *displayName;
    float defaultValue;
    float minimum, maximum, step; // a hint for editors; setters take any value
    const char *defineName;       // its name in shader texts, or null
    const char *help;
};

struct ConfigBoolRow {
    const char *displayName;
    bool defaultValue;
    const char *help;
};

const ConfigFloatRow &configRow(ConfigFloat c);
const ConfigBoolRow &configRow(ConfigBool b);
inline QString configHelp(ConfigFloat c)
{
    return QString::fromLatin1(configRow(c).help);
}
inline QString configHelp(ConfigBool b)
{
    return QString::fromLatin1(configRow(b).help);
}

class RenderConfig : public QObject
{
    Q_OBJECT

public:
    RenderConfig(); // with the defaults; the first one is the process's
    ~RenderConfig() override;

    static RenderConfig *instance();          // null: there is none
    static float currentValue(ConfigFloat c); // of the instance, else the default

    float value(ConfigFloat c) const { return floats[size_t(c)]; }
    bool value(ConfigBool b) const { return bools[size_t(b)]; }

signals:
    void floatValueChanged(Vis::ConfigFloat c, float value);
    void boolValueChanged(Vis::ConfigBool b, bool value);

    // Each setter emits its signal, also when nothing changed.
public slots:
    void resetAll();
    void setFloatValue(Vis::ConfigFloat c, float value);
    void setBoolValue(Vis::ConfigBool b, bool value);
    void setFloatValueProp(double value); // of an editing widget, which has its row in "configFloat"
    void setBoolValueProp(bool value);    // or in "configBool"
    void resetFloat(Vis::ConfigFloat c);
    void resetBool(Vis::ConfigBool b);

private:
    // The render thread reads these values.
    std::array<std::atomic<float>, size_t(ConfigFloat::Count)> floats;
    std::array<std::atomic<bool>, size_t(ConfigBool::Count)> bools;
};

} // namespace Vis

Q_DECLARE_METATYPE(Vis::ConfigFloat)
Q_DECLARE_METATYPE(Vis::ConfigBool)
