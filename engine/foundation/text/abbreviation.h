// Shortens any name so that a person can still guess it: "Moving head spot" becomes "MvngHdSpot".
#pragma once

#include <QStringList>

// "pattern" or "pattern -> replacement", mildest first. The pattern's first group is what is replaced; "$A"
// stands for its second group in capitals.
extern const QStringList abbreviation_rules;

QString abbreviate_name(const QString &name, int maximum_length); // one character always stays
