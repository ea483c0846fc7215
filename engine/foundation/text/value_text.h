// What the functions that show a value as text have in common.
#pragma once

// Each of them writes into a buffer of this size, unless it is given another.
constexpr int VALUE_TEXT_SIZE = 64;

// Returns the number of characters written.
int value_text_printf(char *buffer, const char *format, ...) __attribute__((format(printf, 2, 3)));
