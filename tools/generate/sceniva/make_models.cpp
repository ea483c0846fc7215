// Builds the 3D models that come with Sceniva: furniture, people and a camera.
//
//   QT_QPA_PLATFORM=offscreen build/release/bin/make_models . [sheet.png]
//
// Writes them into resources/models. The sheet shows them all: from the front and the back, as lines, and as
// the plot draws them.

#include "sceniva/scene/models/model_file.h"
#include "tools/generate/sceniva/model_art/drums.h"
#include "tools/generate/sceniva/model_art/guitars.h"
#include "tools/generate/sceniva/model_art/keyboards.h"
#include "tools/generate/sceniva/model_art/people.h"
#include "tools/generate/sceniva/model_art/picture.h"
#include "tools/generate/sceniva/model_art/stage_gear.h"

#include <QDir>
#include <QGuiApplication>
#include <cstdio>

// Goes through a table of built-in models, builds each one with its maker function and writes it
// into the models folder. An entry gives the file name without its suffix, the name and height
// handed to finish(), and the maker. Every file is loaded again right after writing, and the first
// that fails ends the program with 1, so the models after it are not written. With a second
// argument each model also adds a row of pictures to one sheet, saved at the end.
struct BuiltInModel {
    const char *file;
    const char *name;
    double height; // the room asks for these
    ModelMaker (*make)();
};

static const BuiltInModel models[] = {
    {"Camera", "Camera", 0.4, camera},
    {"FurnitureAmp", "Guitar Amp", 0.8, guitar_amp},
    {"FurnitureBass", "Guitar (Bass)", 1.16, bass_guitar},
    {"FurnitureBoomMicStand", "Microphone (Boom)", 1.0, boom_microphone},
    {"FurnitureDrumkit", "Drumkit", 1.25, drum_kit},
    {"FurnitureGrandPiano", "Grand Piano", 2.0, grand_piano},
    {"FurnitureGuitar", "Guitar (Acoustic)", 1.0, acoustic_guitar},
    {"FurnitureKeyboard", "Keyboard", 1.0, keyboard},
    {"FurnitureLecturn", "Lecturn", 1.2, lectern},
    {"FurnitureRK620", "Tolvane RK620", 0.3, lighting_console},
    {"FurnitureStraightMicStand", "Microphone (Straight)", 1.5, straight_microphone},
    {"FurnitureTurntable", "Turntable", 0.05, turntable},
    {"PeopleManSitting", "Man Sitting", 1.3, man_sitting},
    {"PeopleManStanding", "Man Standing", 1.7, man_standing},
    {"PeopleWomanSitting", "Woman Sitting", 1.3, woman_sitting},
    {"PeopleWomanStanding", "Woman Standing", 1.7, woman_standing},
};

int main(int argc, char **argv)
{
    QGuiApplication app(argc, argv);
    if (argc < 2) {
        fprintf(stderr, "make_models FOLDER_OF_THE_SOURCES [sheet.png]\n");
        return 1;
    }
    constexpr int cell = 360;
    // One row for each of the 16 models, so 5760 pixels high, and one column for each picture.
    QImage sheet(picture_count * cell, int(std::size(models)) * cell, QImage::Format_RGB32);
    QPainter painter(&sheet);
    // The argument is the top folder of the sources, not the models folder itself.
    const QDir folder(QString(argv[1]) + "/resources/models");
    folder.mkpath(".");
    int row = 0;
    for (const BuiltInModel &entry : models) {
        const ModelData model = entry.make().finish(entry.name, entry.height);
        const QString path = folder.filePath(QString(entry.file) + ".vmo");
        ModelFile::write(model, path, cipher_default_salt);
        // Proves the write by reading back: the file has to load and to hold the same triangle
        // indices.
        const ModelDataPtr written = loadModel(path);
        if (!written || written->triangleIndices != model.triangleIndices) {
            fprintf(stderr, "%s can't be written\n", qPrintable(path));
            return 1;
        }
        printf("%-26s %5zu triangles\n", entry.file, model.triangleIndices.size() / 3);
        // `row` counts only here, so it moves on with each model painted.
        if (argc > 2)
            painter.drawImage(0, cell * row++, sheet_row(model, cell));
    }
    painter.end();
    return argc < 3 || sheet.save(argv[2]) ? 0 : 1;
}
