/*
 * Checks the shared configuration: defaults that can be read without an instance, a signal for
 * each value on reset, and values set by an editor widget. A queued signal arrives only in
 * processEvents, so the counts are read after it.
 */
#include <gtest/gtest.h>

#include "sceniva/render/render_config.h"

#include <QCoreApplication>
#include <QDoubleSpinBox>
#include <vector>

using namespace Vis;

TEST(RenderConfig, TellsEachChange)
{
    EXPECT_EQ(RenderConfig::instance(), nullptr);
    EXPECT_EQ(RenderConfig::currentValue(ConfigFloat::BeamTextureSizeScale), 0.75f);

    RenderConfig config;
    EXPECT_EQ(RenderConfig::instance(), &config);
    // Queued, as the render thread gets them.
    std::vector<std::pair<ConfigFloat, float>> floats;
    int bools = 0;
    QObject::connect(
        &config, &RenderConfig::floatValueChanged, &config,
        [&](ConfigFloat c, float value) { floats.emplace_back(c, value); }, Qt::QueuedConnection);
    QObject::connect(
        &config, &RenderConfig::boolValueChanged, &config, [&](ConfigBool, bool) { bools++; },
        Qt::QueuedConnection);
    config.resetAll();
    QCoreApplication::processEvents();
    ASSERT_EQ(floats.size(), 25u);
    EXPECT_EQ(bools, 10);
    // They come in a fixed order, with this value at place 12.
    EXPECT_EQ(floats[12], std::pair(ConfigFloat::BeamTextureSizeScale, 0.75f));

    floats.clear();
    QDoubleSpinBox editor;
    // The slot finds out which value is meant from this property of its sender.
    editor.setProperty("configFloat", 17);
    QObject::connect(&editor, QOverload<double>::of(&QDoubleSpinBox::valueChanged), &config,
                     &RenderConfig::setFloatValueProp);
    editor.setValue(2.5);
    // The value itself changes at once; only the signal waits in the queue.
    EXPECT_EQ(RenderConfig::currentValue(ConfigFloat::LensBlurIterations), 2.5f);
    // Called directly there is no sender, so this 9 must neither change a value nor send a signal.
    config.setFloatValueProp(9); // nobody sent it
    QCoreApplication::processEvents();
    ASSERT_EQ(floats.size(), 1u);
    EXPECT_EQ(floats[0], std::pair(ConfigFloat::LensBlurIterations, 2.5f));
}
