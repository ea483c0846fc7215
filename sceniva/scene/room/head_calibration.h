#pragma once
// Puts moving heads where they really hang. Four markers lie on the stage at the corners of the object "Cal
// Markers", and four position palettes point every head at one of them each.

#include <array>
#include <cstdint>

#include <QStringList>
#include <QVector3D>

// The place that a beam hit, and the head's 16-bit values for it. Pan is negated: the solver counts the other
// way.
struct CalibrationSighting {
    QVector3D corner;
    uint16_t pan = 0, tilt = 0;
};
using CalibrationSightings = std::array<CalibrationSighting, 4>; // going round the rectangle

// Takes the selected heads, or else all, and adds a line of counts to the report. `details` gets a line for
// each head. False without usable markers: then `details` says so, and nothing else is changed.
bool vis_calibrate_heads(QString &report, QStringList *details = nullptr);

// Moves one head's item, and adds to the log how that went.
void vis_calibrate_head(uint32_t item_id, const CalibrationSightings &sightings, QString &log);
