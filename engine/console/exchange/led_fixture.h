// A personality as an outside LED pixel-mapping tool wants it described.
#pragma once

#include <cstdio>

struct Personality;

// Writes one "LEDFixture" element. 0 when the fixture can't be mapped; a CSV line in the report says why.
int pers_export_led_fixture(FILE *xml, const Personality *personality, FILE *report = nullptr);
