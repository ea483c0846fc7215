#pragma once
// What a project file of the LED mapper says, as far as grids need it.

#include <QString>
#include <optional>
#include <vector>

class QIODevice;

struct MapperFixture {
    QString manufacturer;
    QString product;
    QString mode;
};

// One fixture in the mapping. Lengths are fractions of the mapping's area.
struct MapperElement {
    QString fixture;
    QString mode;
    float x = 0, y = 0; // of the centre
    float width = 0, height = 0;
    float rotation = 0; // degrees
    int universe = -1;  // its Art-Net port address, -1 = none
    int channel = 0;
};

struct MapperProject {
    int columns = 100;
    int rows = 100;
    std::vector<MapperFixture> fixtures;
    std::vector<MapperElement> elements;
};

// Nothing for a file that is damaged or cut short, or whose measures are no numbers.
std::optional<MapperProject> mapper_project_read(QIODevice &file);
