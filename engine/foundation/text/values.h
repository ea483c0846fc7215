#pragma once
// Levels as people type and read them.

// A typed value of an attribute as a level of 16 bits. `current` is the level now.
int parse_attribute_value(int head, int attribute, const char *text, int current);
