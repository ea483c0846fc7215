/*
 * Checks the Settings object against the globals it shares with the engine, mainly
 * setup_vis_settings and vis_projection. A reset takes the values from the show's setup, and the
 * setters write them back unless told not to. Further tests cover the conversion of stored render
 * options, the return from a DMX camera and the signal for the connection state. The fixture sets
 * the defaults of the show before it asks for the settings.
 */
#include "sceniva/scene/engine/settings.h"

#include <gtest/gtest.h>

#include "engine/comms/comms.h"
#include "engine/comms/home.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "tests/support/patch.h"

using namespace Vis;

class SettingsTest : public testing::Test
{
protected:
    SettingsTest()
    {
        show_set_defaults();
        settings = vis_settings();
    }

    EmptyPatch patch;
    std::shared_ptr<Settings> settings;
};

TEST_F(SettingsTest, StartsFromTheShowAndWritesBack)
{
    setup_vis_settings.beam_brightness = 0.25f;
    setup_vis_settings.focus_base_type = FOCUS_BASE_CURRENT;
    // The setup was changed behind the object's back, so its values are old until this call. It
    // also asks the engine to refresh the items.
    vis_settings_reset();
    EXPECT_EQ(settings->beamBrightness(), 0.25f);
    EXPECT_EQ(settings->focusBaseType(), FOCUS_BASE_CURRENT);
    EXPECT_TRUE(engine_refresh_flags & REFRESH_ITEMS);

    settings->setRoomBrightness(0.75f);
    settings->setPlotOptions(Plot::ShowDimensionsGrid);
    EXPECT_EQ(setup_vis_settings.room_brightness, 0.75f);
    EXPECT_EQ(setup_vis_settings.plot_options, uint32_t(Plot::ShowDimensionsGrid));
    // With false as the second argument the value stays in the object and the setup keeps 0.75.
    settings->setRoomBrightness(0.1f, false);
    EXPECT_EQ(setup_vis_settings.room_brightness, 0.75f);
}

TEST_F(SettingsTest, RenderOptionsHaveTheirNewForm)
{
    // Stored values may have an older form, which is converted on the way: 2 becomes 12 even when
    // no option is given. Turning off HideMultiElementBeams takes 4 out of 12 and leaves 8. Option
    // 9 is 8 + 1, and as a stored 1 holds only part of it, turning it off changes nothing.
    const struct {
        uint32_t stored;
        RenderOption option;
        bool on;
        uint32_t expected;
    } cases[] = {
        {0, HideDetailBeams, true, 12}, {12, HideMultiElementBeams, false, 8},
        {2, RenderOption(0), true, 12}, {1, RenderOption(0), false, 1},
        {1, RenderOption(9), false, 1},                             // not all of them are set
        {1024, UseOpenGl3, false, 0},   {0, NoUserModels, true, 0}, // above the low half
    };
    for (const auto &c : cases) {
        setup_vis_settings.render_options = c.stored;
        settings->setRenderOption(c.option, c.on);
        EXPECT_EQ(setup_vis_settings.render_options, c.expected)
            << c.stored << ' ' << c.option << ' ' << c.on;
    }

    setup_vis_settings.render_options = 0x20001;
    // The second argument is a mask. Only the low 16 bits are replaced, so the 1 goes, 12 comes in
    // and 0x20000 stays: 0x2000c.
    settings->setRenderOptions(HideDetailBeams, RenderOptions(0xffff));
    EXPECT_EQ(uint32_t(settings->renderOptions()), 0x2000cu);
}

TEST_F(SettingsTest, FocusBaseTypeTogglesBack)
{
    // A number that is no known type gives the default.
    settings->setFocusBaseType(FocusBaseType(5));
    EXPECT_EQ(settings->focusBaseType(), FOCUS_BASE_DEFAULT);
    settings->setFocusBaseType(FOCUS_BASE_PALETTE);
    settings->toggleFocusBaseType();
    EXPECT_EQ(settings->focusBaseType(), FOCUS_BASE_PROGRAMMER);
    settings->toggleFocusBaseType();
    EXPECT_EQ(settings->focusBaseType(), FOCUS_BASE_PALETTE);
}

TEST_F(SettingsTest, DmxCameraGivesTheViewBack)
{
    settings->setProjection(PROJECTION_SIDE);
    settings->DMXCameraOn(PROJECTION_DMX_PERSPECTIVE);
    // Going from one DMX camera to another must not overwrite the projection to return to, or
    // switching it off would end in a DMX view instead of the side view.
    settings->DMXCameraOn(PROJECTION_DMX_ORTHOGRAPHIC);
    EXPECT_EQ(vis_projection, uint32_t(PROJECTION_DMX_ORTHOGRAPHIC));
    settings->DMXCameraOff();
    EXPECT_EQ(settings->projection(), PROJECTION_SIDE);
    EXPECT_EQ(vis_projection, uint32_t(PROJECTION_SIDE));
    EXPECT_FALSE(settings->isDMXCameraEnabled());
}

// The next tick takes it from the engine again.
TEST_F(SettingsTest, ANewShowIsSeenInPerspectiveUnlessAConsoleSaysOtherwise)
{
    settings->setProjection(PROJECTION_TOP);
    // Any address but 0 means that the show comes from a console, and then a reset leaves the
    // projection alone.
    show_data_sync_ip = 0x0500004d;
    settings->reset();
    EXPECT_EQ(vis_projection, uint32_t(PROJECTION_TOP));
    show_data_sync_ip = 0;
    settings->reset();
    EXPECT_EQ(vis_projection, uint32_t(PROJECTION_PERSPECTIVE));
}

TEST_F(SettingsTest, TellsEachOpenedShow)
{
    std::vector<QString> shown;
    QObject::connect(
        settings.get(), &Settings::connectionStateChanged,
        [&](ConnectionState state, const QString &info) { shown.push_back(QString::number(state) + info); });
    settings->checkConnectionState();
    net_sync_stopped = 1;
    for (const char *name : {"a.shw", "a.shw", "b.shw"}) {
        snprintf(show_file_name, sizeof show_file_name, "%s", name);
        settings->checkConnectionState();
    }
    net_sync_stopped = 0;
    comms_target_ip = 0x0500004d;
    settings->checkConnectionState();
    settings->checkConnectionState();
    EXPECT_EQ(shown, (std::vector<QString>{"0", "4a.shw", "4b.shw", "177.0.0.5"}));
}

TEST_F(SettingsTest, BriskoHasNoSources)
{
    settings->setIsBrisko(true);
    EXPECT_FALSE(settings->showSourceMenu());
    settings->setIsBrisko(false);
    EXPECT_TRUE(settings->showSourceMenu());
}
