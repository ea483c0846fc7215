// Texts for the problems that the library check finds, by the bit in PERSON_ERROR.
#pragma once

constexpr int PERSON_ERROR_COUNT = 30;

struct PersonErrorName {
    const char *name;
    const char *code;
    const char *column; // in the report
};
extern const PersonErrorName person_error_names[PERSON_ERROR_COUNT];
