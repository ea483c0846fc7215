// A plot on the screen, of whatever show the test has made.
#pragma once

#include <gmock/gmock.h>

#include "engine/foundation/tables/engine_size.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/placement.h"
#include "engine/show/programmer/selection.h"
#include "engine/showfile/show_file.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_element_symbol.h"
#include "sceniva/plot/symbols/plot_label_item.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"
#include "sceniva/plot/view.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/room/room.h"
#include "tests/support/sample_show.h"
#include "tests/support/sceniva/plot_mouse.h"

namespace Plot
{

using testing::ElementsAre;

MATCHER_P2(IsAt, x, y, "")
{
    *result_listener << "is at " << arg.x() << ", " << arg.y();
    return std::hypot(arg.x() - x, arg.y() - y) < 2e-3;
}

MATCHER_P(Covers, rect, "")
{
    *result_listener << "covers " << arg.x() << ", " << arg.y() << ", " << arg.width() << " by "
                     << arg.height();
    return (arg.topLeft() - rect.topLeft()).manhattanLength() < 0.02 &&
           (arg.bottomRight() - rect.bottomRight()).manhattanLength() < 0.02;
}

struct ShownPlot {
    static constexpr qreal SCALE = 40; // pixels a metre, with the datum in the middle

    ShownPlot()
    {
        vis_set_dmx_buffer(dmx.data());
        scene.setTheme(THEME_SCREEN);
        scene.setTransformText(false);
        scene.setFrameWidth(10);
        scene.setSelectMode(SELECT_HEADS, false);
        view.resize(900, 900);
        view.show();
    }

    // An engine tick's work for the room. The view keeps one scale, so that metres are whole pixels.
    void tick(uint32_t refresh = 0)
    {
        engine_refresh_flags |= refresh;
        vis_poll_rooms();
        fixScale();
    }

    void fixScale()
    {
        view.setSceneRect(-10, -10, 20, 20);
        view.setTransform(QTransform::fromScale(SCALE, SCALE));
        scene.centreTextLabels();
    }

    static StageItem &head(uint32_t number) { return *item_find_for_head_number(number); }
    PlotObjectSymbol &symbol(const StageItem &item) const { return *scene.symbolOf(item.id); }
    QPointF placeOf(uint32_t number) const { return symbol(head(number)).pos(); }

    QString labelOf(uint32_t number) const
    {
        const PlotLabelItem *label = symbol(head(number)).label;
        return label && label->isVisible() ? label->text() : QString();
    }

    std::vector<uint32_t> selectedHeads()
    {
        tick();
        std::vector<uint32_t> numbers;
        for (const HeadRecord *record = selected_heads; record; record = record->next_selected)
            if (record->head_offset == 0 && !(record->state & STATE_VDIM_RECORD))
                numbers.push_back(record->head_number);
        return numbers;
    }

    std::vector<uint8_t> dmx = std::vector<uint8_t>(size_t(channel_count));
    Scene scene{vis_room(0)};
    View view{&scene};
    PlotMouse mouse{view};
};

// The sample show without a console. Spots 101 to 106 hang on a truss 6 m up, from right to left at x = 5 to
// -5. Bar 301 lies on the floor at z = 4; all else is out of the way.
class PlotTest : public testing::Test, SampleShow, protected ShownPlot
{
protected:
    PlotTest()
    {
        for (StageItem *item = stage_items; item; item = item->next)
            item_set_transform(item, -9, 0, -9, 0, 0, 0);
        item_set_transform(&truss, 0, 6, 0, 0, 0, 0);
        for (uint32_t i = 0; i < 6; ++i) {
            item_set_transform(&head(101 + i), 5 - 2 * float(i), 6, 0, 0, 0, 0);
            head(101 + i).parent_id = int32_t(truss.id);
        }
        item_set_transform(&head(301), 0, 0, 4, 0, 0, 0);
        sel_clear_all();
        tick(REFRESH_ITEMS);
    }

    static StageItem &add(int category, uint32_t code, const QVector3D &place, const ItemSize &size)
    {
        StageItem *item = item_find(item_add_object(category, code, "Thing"));
        item->code = code;
        item->width = size.width;
        item->height = size.height;
        item->length = size.length;
        item_set_transform(item, place.x(), place.y(), place.z(), 0, 0, 0);
        return *item;
    }

    StageItem &truss = *stage_items;
};

} // namespace Plot
