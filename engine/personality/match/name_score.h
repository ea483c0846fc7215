// How much the name that another program gives a fixture resembles one of the library. Keys are made by
// name_match_key; raw names are as they were written.
#pragma once

#include <string>
#include <vector>

// A row of "manufacturer_exceptions.csv". Both are keys. The score also takes them as pieces of names.
struct ManufacturerException {
    char outside[50];
    char library[50];
};
extern std::vector<ManufacturerException> manufacturer_exceptions;
void manufacturer_exceptions_load(); // reads the file unless that was done already

std::string headmap_key(const char *text); // null counts as empty

// 1000 for the same name; can be negative. Without raw names, numbers such as a wattage don't count.
int headmap_score(const char *a, const char *b, const char *raw_a = nullptr, const char *raw_b = nullptr);

// Whether the manufacturer of an index entry has any fixture that such a name could mean.
int headmap_plausible(int position, const char *manufacturer_key, const char *name_key, const char *raw_name,
                      int channels);
