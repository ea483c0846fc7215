#pragma once
// Mistakes in a fixture's colour and framing set-up. They go to the log, and the set-up goes on with less.

struct Personality;

void pers_error_report(const Personality &personality, const char *format, ...)
    __attribute__((format(printf, 2, 3)));
void pers_element_error_report(const Personality &personality, int element, const char *format, ...)
    __attribute__((format(printf, 3, 4)));
