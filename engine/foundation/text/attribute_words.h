// The words that attribute names are made of, and how long names from other systems are tidied and shortened.
#pragma once

#include "engine/foundation/files/text_files.h"

#include <QStringList>
#include <QVector>

extern const QVector<QString> attrib_caps_tokens;  // not written in title case
extern const TextReplacements attrib_word_abbrevs; // in order: a short form may be shortened again
extern const TextReplacements attrib_name_fixes;   // whole names
extern const QString attrib_maker_name;
extern const QString attrib_media_product_name;

// Pieces of regular expressions for the names of ranges.
extern const QStringList range_words_low;
extern const QStringList range_words_mid;
extern const QStringList range_words_high;
extern const QStringList range_words_random;
extern const QStringList range_words_dim;
extern const QStringList range_words_pan_tilt;
extern const QStringList range_words_blackout;

QString attrib_title_case(const QString &text, const QVector<QString> &tokens); // the tokens stay as written
bool attrib_tokens_contain(const QVector<QString> &tokens, const QString &text,
                           Qt::CaseSensitivity sensitivity);

// These two ignore case. The second stops once the text is shorter than the limit.
QString attrib_apply_pairs(const QString &text, const TextReplacements &pairs, bool whole_words);
QString attrib_shorten_by_pairs(const QString &text, int limit, const TextReplacements &pairs,
                                bool whole_words);

bool attrib_pairs_contain(const TextReplacements &pairs, const QString &text,
                          Qt::CaseSensitivity sensitivity);
QString attrib_pairs_value(const TextReplacements &pairs, const QString &text,
                           Qt::CaseSensitivity sensitivity);
QString attrib_fix_name(const QString &text, const TextReplacements &pairs);
