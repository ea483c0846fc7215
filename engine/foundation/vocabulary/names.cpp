/*
 * Turns numeric values into debug text by searching tables of values and names. The enum and
 * decimal forms look for one exact match, while the flag form walks the whole table and joins the
 * names that apply.
 */
#include "engine/foundation/vocabulary/names.h"

namespace
{

QString text_head(const char *word, uint32_t value)
{
    return QString("%1: 0x%2:").arg(QLatin1String(word)).arg(value, 8, 16, QLatin1Char('0'));
}

} // namespace

const char *vocabulary_name(uint32_t value, std::span<const VocabularyName> names)
{
    // The search is linear and the first match wins, so of two entries with one value the later is
    // not found.
    for (const VocabularyName &entry : names)
        if (entry.value == value)
            return entry.name;
    return nullptr;
}

QString vocabulary_enum_text(const char *word, uint32_t value, std::span<const VocabularyName> names)
{
    const char *name = vocabulary_name(value, names);
    return text_head(word, value) + ' ' + (name ? name : "UNKNOWN");
}

QString vocabulary_decimal_text(const char *word, uint32_t value, std::span<const VocabularyName> names)
{
    const char *name = vocabulary_name(value, names);
    return QString("%1 %2: ").arg(QLatin1String(word)).arg(value) + (name ? name : " UNKNOWN");
}

QString vocabulary_flag_text(const char *word, uint32_t value, std::span<const VocabularyName> names,
                             uint32_t field, const char *zero)
{
    QString text = text_head(word, value);
    if (value == 0)
        return text + ' ' + zero;
    const char *separator = " ";
    for (const VocabularyName &entry : names) {
        const bool in_field = (entry.value & field) != 0;
        // Bits inside the field are compared as one number: with field 0x3 and value 0x3, an entry
        // of 0x1 is skipped and 0x3 is printed. Outside it, one shared bit is enough. Bits without
        // a name show only in the hexadecimal number.
        if (in_field ? (value & field) != entry.value : (value & entry.value) == 0)
            continue;
        text += QLatin1String(separator) + QLatin1String(entry.name);
        separator = " | ";
    }
    return text;
}
