// The library check: finds the mistakes that people make in fixture files, and reports on a whole library.
#pragma once

#include <cstdint>

struct Personality;

int pers_check(Personality *personality); // sets the personality's error bits (PERSON_ERROR)
const char *pers_error_name(uint32_t bits);
const char *pers_error_codes(uint32_t bits); // valid until the next call on this thread
void pers_library_reports();
int headidx_fixture_count();
