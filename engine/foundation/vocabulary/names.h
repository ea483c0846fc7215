// How the vocabulary of the engine is written down. Each word (an enumeration or a set of flags) has one
// list, X(value, constant, "name"), that makes both its constants and the names that the debug texts print.
// Files and the other consoles hold these values, so they never change.
#pragma once

#include <QString>
#include <cstdint>
#include <span>

#define VOCABULARY_CONSTANT(value, constant, ...) constant = value,
#define VOCABULARY_NAME(value, constant, name) {value, name},
// For lists whose constants are called like the names themselves.
#define VOCABULARY_OWN_NAME(value, constant) {value, #constant},

struct VocabularyName {
    uint32_t value;
    const char *name;
};

// The name of a value, or null.
const char *vocabulary_name(uint32_t value, std::span<const VocabularyName> names);

// "WORD: 0x0000002a: NAME", or "UNKNOWN" for a value without a name.
QString vocabulary_enum_text(const char *word, uint32_t value, std::span<const VocabularyName> names);

// "WORD 42: NAME". Words whose numbers people know are written in decimal.
QString vocabulary_decimal_text(const char *word, uint32_t value, std::span<const VocabularyName> names);

// "WORD: 0x00000003: HTP | LTP". `field` marks bits that hold one number together instead of a flag each.
QString vocabulary_flag_text(const char *word, uint32_t value, std::span<const VocabularyName> names,
                             uint32_t field = 0, const char *zero = "NONE");
