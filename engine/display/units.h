// Lengths and weights in the units that the user has chosen. The engine keeps metres and kilograms.
#pragma once

#include "engine/foundation/text/value_text.h"

#include <cstdint>

constexpr uint16_t UNITS_IMPERIAL = 1; // of show_units: feet, inches and pounds
constexpr double METRES_PER_FOOT = 0.3048;

int length_text(char *buffer, float metres);
float length_from_text(const char *text); // 3'4 and 3/4 are feet and inches with any units

// Replaces the text in the buffer: an empty field stays empty. Returns the number shown.
float weight_text(char *buffer, float kilograms);
float weight_from_text(const char *text);

float length_unit_factor(const char *text); // how many of the unit that it names make a metre
