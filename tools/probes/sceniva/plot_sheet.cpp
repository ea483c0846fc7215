// Draws the plot's symbol of every kind of item and every fixture body, from above, the front and the side:
//
//   QT_QPA_PLATFORM=offscreen plot_sheet data/user sheet.png
#include <QApplication>
#include <QPainter>
#include <clocale>

#include "engine/foundation/tables/engine_size.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/catalogue.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"
#include "engine/show/settings/setup.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/room/room.h"
#include "tests/support/sceniva/installation.h"
#include "tests/support/sceniva/loaded_models.h"

namespace
{

// Fills a show with fixtures and stage items and draws each item of the room three times on one
// sheet. patchFixtures and addObjects enter them in the engine's tables, after main has set the
// universes and defaults. main then polls the rooms and waits for the models before it works out
// the size of the sheet, as the number of rows depends on the items in the room. drawTile fits one
// symbol into one tile.
constexpr int TILE = 124, TILES_IN_ROW = 15, CAPTION = 16;
constexpr float APART = 50; // metres between items, so that a tile shows only its own

void patchFixtures()
{
    int channel = 1, number = 1;
    const auto patch = [&](const QString &name) {
        Personality *type = pers_load_file(qPrintable("show/heads/Generic_" + name + ".hed"));
        if (type && patch_place_head(channel, type, number++))
            qstrncpy(head_table[channel].name, qPrintable(name), HEAD_NAME_SIZE);
        // Gives the entry of the channel just used and moves on to the next universe: 1, 513,
        // 1025. It moves on even when the fixture could not be patched, so the caller has to
        // reckon with an entry without a personality. The 18 fixtures fit into the 32 universes
        // that main sets.
        return &head_table[std::exchange(channel, channel + 512)];
    };
    for (const char *name :
         {"Moving Spot_31ch", "Moving Wash_CMY 17ch", "Moving Beam_15ch", "Ring Wash_3 rings 20ch",
          "Scanner_11ch", "Multi Tilt Bar_5 heads 23ch", "LED Bar_8 cells 26ch", "LED Matrix_6x6 110ch",
          "LED Par_RGB 3ch", "Pixel String_20 cells 60ch", "Profile", "Fresnel", "Blinder 4"})
        patch(name);
    if (Personality *led = patch("Moving LED Wash_RGBW 14ch")->personality)
        led->body.shape = SHAPE_LED;             // no shipped fixture has this body
    for (const uint16_t body : {18, 21, 22, 23}) // the lanterns that a head can choose
        patch("Par64")->layout_word_2 = body;
    rebuildDmxMap();
}

void addObjects()
{
    const auto add = [](int category, uint32_t code, const char *name) {
        StageItem *item = item_find(item_add_object(category, code, name));
        item->code = code;
        return item;
    };
    add(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS, "Truss")->length = 3;
    add(ITEM_PIPE, ITEM_CODE_PIPE, "Pipe")->length = 1;
    // A quarter, a half and a full circle; only the half is pitched, so that the sheet has a
    // sloping one too.
    for (const float arc : {90, 180, 360}) {
        StageItem *truss = add(ITEM_TRUSS, ITEM_CODE_CURVED_TRUSS, "Curved truss");
        truss->param_1 = arc;
        truss->length = 4;
        truss->pitch = arc == 180 ? 40 : 0;
    }
    for (const ItemCatalogueEntry &form : item_members(ITEM_FORM))
        add(ITEM_FORM, form.value, form.name)->width = 1;
    StageItem *drape = add(ITEM_DRAPE, 0, "Drape");
    drape->width = drape->height = 1.4f;
    drape->length = 0.1f;
    add(ITEM_FURNITURE, ITEM_CODE_DRUMKIT, "Drums");
    add(ITEM_PEOPLE, ITEM_CODE_MAN_STANDING, "Man");
    add(ITEM_CAMERA, 0, "Camera");
    // Runs once everything is added. Moving along all three axes keeps the items apart from
    // whichever side the plot looks: item 3 lies at 150, 150, 150.
    for (StageItem *item = stage_items; item; item = item->next)
        item->x = item->y = item->z = APART * float(item->id);
}

void drawTile(QPainter &painter, Plot::Scene &scene, const RenderObject &item, const QRect &tile)
{
    const QRectF bounds = scene.symbolOf(item.id)->sceneBoundingRect();
    // A square around the symbol with some margin: one of 2 by 0.5 is shown in a square of 2.4.
    // Each symbol gets its own scale, so sizes can't be compared between tiles.
    const qreal side = 1.2 * std::max(bounds.width(), bounds.height());
    QRectF shown(0, 0, side, side);
    shown.moveCenter(bounds.center());
    scene.render(&painter, tile, shown);
    painter.setPen(QColor(50, 50, 50));
    painter.drawRect(tile);
}

} // namespace

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    setlocale(LC_ALL, "C");
    if (argc != 3) {
        fprintf(stderr, "plot_sheet DATA SHEET.png\n");
        return 2;
    }
    // Made absolute before the working directory changes below, so that the sheet lands where the
    // user meant.
    const QString file = QFileInfo(argv[2]).absoluteFilePath();
    const Installation installation(QDir(argv[1]).absolutePath());
    QDir::setCurrent("data");
    engine_set_universes(32);
    prog_memory_init();
    show_set_defaults();
    // Comes after the defaults, so that they can't replace it, and before the first fixture is
    // patched.
    option_visualiser = VISUALISER_AUTO_INSERT;
    patchFixtures();
    addObjects();
    // All levels are 0. The buffer is declared before the scene and so outlives it.
    std::vector<uint8_t> dmx(static_cast<size_t>(channel_count));
    vis_set_dmx_buffer(dmx.data());

    Plot::Scene scene(vis_room(0));
    scene.setTheme(Plot::THEME_SCREEN);
    scene.setDisplayMode(Plot::DISPLAY_ORDER); // which labels nothing
    vis_poll_rooms();
    waitForModels(*scene.room());

    // A row is 16 + 3 * 124 = 388 pixels high. The division rounds up: 30 items take 2 rows and 31
    // take 3. It needs at least one item.
    const int rowHeight = CAPTION + 3 * TILE, rows = int(scene.room()->items.size() - 1) / TILES_IN_ROW + 1;
    QImage sheet(TILES_IN_ROW * TILE, rows * rowHeight, QImage::Format_RGB32);
    sheet.fill(Qt::black);
    QPainter painter(&sheet);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const auto elevation : {Plot::ELEVATION_PLAN, Plot::ELEVATION_FRONT, Plot::ELEVATION_SIDE}) {
        scene.setElevation(elevation);
        int place = 0;
        // The items come in the same order each time, so the three views of one stand below each
        // other.
        for (const auto &[id, item] : scene.room()->items) {
            // The top left of the first tile, below the caption: place 17 is column 2 of row 1, at
            // 248, 388 + 16 = 404.
            const QPoint corner(place % TILES_IN_ROW * TILE, place / TILES_IN_ROW * rowHeight + CAPTION);
            painter.setPen(Qt::yellow);
            painter.drawText(corner + QPoint(2, -3), item->name);
            // The elevation's value chooses the tile below the caption, so the three values must
            // be 0, 1 and 2.
            drawTile(painter, scene, *item, {corner + QPoint(0, elevation * TILE), QSize(TILE, TILE)});
            ++place;
        }
    }
    return sheet.save(file) ? 0 : 1;
}
