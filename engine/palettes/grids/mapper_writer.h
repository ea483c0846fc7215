#pragma once
// The parts of a project file of the LED mapper.

#include <QString>
#include <cstdio>
#include <functional>

struct HeadRecord;

// In fractions of the mapping's area.
struct VideoArea {
    double x, y; // of the centre
    double width, height;
    double rotation;
    bool placed = true; // false: the head goes to a corner, whatever the centre says
};

// `write_contents` writes the fixture library and the mapping. Tells the user how it went.
int mapper_write_project(const QString &path, const std::function<void(FILE *)> &write_contents);
void mapper_begin_mapping(FILE *file); // "</Mapping>" ends it
void mapper_write_head(FILE *file, const HeadRecord &head, const QString &description, const VideoArea &area);
