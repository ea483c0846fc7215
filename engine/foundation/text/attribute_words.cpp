/*
 * Holds the word tables for attribute names, and the functions that recase, shorten and look up
 * text with them. Replacement runs down a list of pairs, each pair working on the result of those
 * before it, so the order of a table is part of its meaning. The lookups share one search in which
 * the first matching pair wins, and they compare the whole text, not parts of it.
 */
#include "engine/foundation/text/attribute_words.h"

#include <QRegularExpression>
#include <algorithm>

// Compared with whole words, so a longer form needs an entry of its own: "RGB" does not cover
// "RGBW".
const QVector<QString> attrib_caps_tokens = {
    "CMY", "HSI", "RGB", "RGBA", "RGBAW", "RGBV", "RGBW", "RGBAV", "RGBWV", "RGBAWV", "CTC",
    "CTO", "P/T", "B/O", "O/W",  "I/P",   "O/P",  "BPM",  "P/B",   "T/C",   "A/B",    "PreFX",
    "XY",  "TL",  "TR",  "BL",   "BR",    "XYZ",  "AB",   "XOR",   "TC",    "FX"};

// clang-format off
const TextReplacements attrib_word_abbrevs = {
    {"And", "&"}, {"Pan/Tilt", "P/T"}, {"Blackout", "B/O"},
    {"Background", "Bkgd"}, {"Foreground", "Fgd"}, {"Position", "Pos"},
    {"Rotation", "Rot"}, {"Input", "I/P"}, {"Output", "O/P"},
    {"Pre-FX", "PreFX"}, {"Colour", "Col"}, {"Color", "Col"},
    {"Random", "Rnd"}, {"Strobe", "Strb"}, {"Temperature", "Temp"},
    {"Green", "Grn"}, {"Overwrite", "O/W"}, {"LED Macro / ", ""},
    {"Built-in ", ""}, {"Advance", "Adv"}, {"Group", "Grp"},
    {"Custom", "Cstm"}, {"Previous", "Prev"}, {"Next", "Nxt"},
    {"Prev", "Prv"}, {" - Macro", ""}, {"Effect", "FX"},
    {"Custom", "Cstm"}, {"Hold", "Hld"}, {"Stop", "Stp"},
    {"Loop", "Lp"}, {"Closed", "Clsd"}, {"Video", "Vid"},
    {"Parameter", "Param"}, {"Param", "Prm"}, {"Control", "Ctl"},
    {"Pixel", "Pxl"}, {"Visual", "Vis"}, {"Intensity", "Int"},
    {"Sound", "Snd"}, {"Playback", "P/B"}, {"Time Code", "T/C"},
    {"Point", "Pt"}, {"Start", "St"}, {"Boost", "Bst"},
    {"Invert", "Inv"}, {"Brightness", "Bright"}, {"Saturation", "Sat"},
    {"Lightness", "Light"}, {"Cropping", "Crop"}, {"Setup", "S/up"},
    {"Tolerance", "Tol"}, {"Blending", "Blend"}, {"Select", "Sel"},
    {"Transition", "Trans"}, {"Aspect", "Asp"}, {"Ignore", "Ign"},
    {"Speed", "Spd"}, {"Shape", "Shp"}, {"Mask", "Msk"},
    {"Softness", "Sftn"}, {"Band", "Bnd"}, {"Backward", "Bkwd"},
    {"Forward", "Fwd"}, {"Boost", "Bst"}, {"Shutter", "Shut"},
    {"Open", "Opn"}, {"Closed", "Clsd"}, {"Behavior", "Behav"},
    {"Scale", "Scl"}, {"Index", "Idx"}, {"Idx", "Ix"},
    {"Ix", ""}, {"Top Left", "TL"}, {"Top Right", "TR"},
    {"Bottom Left", "BL"}, {"Bottom Right", "BR"}, {"Pose ", ""},
    {"Offset", "Off"}, {"Preset", "Pre"}, {"ForegroundDimmer", "Fgd Dimmer"},
    {"BackgroundDimmer", "Bkgd Dimmer"},
};
// clang-format on

const TextReplacements attrib_name_fixes = {
    {"Intensity Intensity", "Intensity"},
    {"Pre-FX Pose Scale X & Y", "PreFX Scale XY"},
    {"Pre-FX Pose Position X Pixels", "PreFX Pos X"},
    {"Pre-FX Pose Position Y Pixels", "PreFX Pos Y"},
    {"Visual Intensity 0 Behavior", "Visual Intensity"},
};

const QString attrib_maker_name = "Tolvane";
const QString attrib_media_product_name = "MediaMaster";

// The brackets capture. A larger expression built from these pieces gains groups, which shifts the
// numbers of any that follow.
const QStringList range_words_low = {"min", "s(low)?", "close(d)?", "lo(w)?", "small"};
const QStringList range_words_mid = {"mid", "med", "cent(re|er)"};
const QStringList range_words_high = {"max", "f(ast)?", "open", "hi(gh)?", "big"};
const QStringList range_words_random = {"ran", "rndm", "random"};
const QStringList range_words_dim = {"dim", "dimmer"};
const QStringList range_words_pan_tilt = {"P/T", "Pan/Tilt"};
const QStringList range_words_blackout = {"B/O", "Blackout"};

bool attrib_tokens_contain(const QVector<QString> &tokens, const QString &text,
                           Qt::CaseSensitivity sensitivity)
{
    // The whole text must equal a token; containing one is not enough.
    return std::any_of(tokens.begin(), tokens.end(),
                       [&](const QString &token) { return token.compare(text, sensitivity) == 0; });
}

QString attrib_title_case(const QString &text, const QVector<QString> &tokens)
{
    QStringList words = text.split(' ');
    // Only spaces separate words, so "PAN/TILT" becomes "Pan/tilt". A token is recognised in any
    // case but left as it came: "PAN rgb" gives "Pan rgb", not "Pan RGB". Double spaces survive,
    // because the empty words between them are kept and joined again.
    for (QString &word : words)
        if (!attrib_tokens_contain(tokens, word, Qt::CaseInsensitive))
            word = word.left(1).toUpper() + word.mid(1).toLower();
    return words.join(' ');
}

QString attrib_shorten_by_pairs(const QString &text, int limit, const TextReplacements &pairs,
                                bool whole_words)
{
    QString result = text;
    // Pairs chain downwards: "Previous" becomes "Prev", and a later pair makes that "Prv". Moving
    // the later pair above the earlier one would leave "Prev" when whole words are matched.
    for (const auto &[word, short_form] : pairs) {
        // Tested before each pair, so a text exactly as long as the limit is shortened further:
        // with limit 8, "Previous" becomes "Prev" and the work stops there. The result can still
        // be too long when the pairs run out.
        if (result.size() < limit)
            break;
        // Without whole_words, "Restart" becomes "ReSt" through the pair for "Start"; with it, the
        // word is left alone. Escaping makes punctuation in a word literal. A word that begins or
        // ends with a space matches here only if a letter, digit or underscore stands next to that
        // space.
        if (whole_words)
            result.replace(QRegularExpression("\\b" + QRegularExpression::escape(word) + "\\b",
                                              QRegularExpression::CaseInsensitiveOption),
                           short_form);
        else
            result.replace(word, short_form, Qt::CaseInsensitive);
    }
    return result;
}

QString attrib_apply_pairs(const QString &text, const TextReplacements &pairs, bool whole_words)
{
    // No text is shorter than 0, so the limit does not stop the run and each pair gets its turn.
    return attrib_shorten_by_pairs(text, 0, pairs, whole_words);
}

static const QString *second_of_pair(const TextReplacements &pairs, const QString &text,
                                     Qt::CaseSensitivity sensitivity)
{
    // The loop must bind by reference, because the address of the second text is handed out. That
    // pointer is good only as long as the list lives and is not changed.
    for (const auto &pair : pairs)
        if (pair.first.compare(text, sensitivity) == 0)
            return &pair.second;
    // Null means that no pair matched, which keeps this apart from a pair whose second text is
    // empty.
    return nullptr;
}

bool attrib_pairs_contain(const TextReplacements &pairs, const QString &text, Qt::CaseSensitivity sensitivity)
{
    // A pair that maps to an empty text counts as present.
    return second_of_pair(pairs, text, sensitivity) != nullptr;
}

QString attrib_pairs_value(const TextReplacements &pairs, const QString &text,
                           Qt::CaseSensitivity sensitivity)
{
    const QString *value = second_of_pair(pairs, text, sensitivity);
    // An empty result can mean a missing pair or a pair with an empty second text;
    // attrib_pairs_contain tells them apart.
    return value ? *value : QString();
}

QString attrib_fix_name(const QString &text, const TextReplacements &pairs)
{
    // Only a complete name is put right: "intensity intensity" becomes "Intensity", while
    // "Intensity Intensity 2" comes back unchanged.
    const QString *fixed = second_of_pair(pairs, text, Qt::CaseInsensitive);
    return fixed ? *fixed : text;
}
