/*
 * Prints a version in decimal, followed by the name its list gives that number.
 */
#include "engine/foundation/vocabulary/format_versions.h"

namespace
{

constexpr VocabularyName fv_names[] = {FV_LIST(VOCABULARY_OWN_NAME)};

} // namespace

QString debug_text_fv(int32_t version)
{
    return QString::number(version) + ": " + vocabulary_name(version, fv_names);
}
