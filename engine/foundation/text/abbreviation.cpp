/*
 * Shortens a name rule by rule, using up the milder cuts before the harsher ones and stopping as
 * soon as the text fits.
 */
#include "engine/foundation/text/abbreviation.h"

#include <QRegularExpression>

const QStringList abbreviation_rules = {
    R"((\s+([a-z])) -> $A)",
    R"((\s+))",
    R"(([\-_]))",
    "[^0-9](0)0*[1-9]",
    "([aA]nd) -> &",
    "([tT]o) -> 2",
    "([Ff]or) -> 4",
    "([aeiou])",
    "[a-z]([a-z])[a-z]",
    "([a-z])[^a-z$]",
    "([A-Z])",
    "([0-9])",
    ".(.)",
};

QString abbreviate_name(const QString &name, int maximum_length)
{
    QString result = name;
    for (const QString &rule : abbreviation_rules) {
        const QStringList parts = rule.split(" -> ");
        const QRegularExpression pattern(parts[0]);
        // A rule without an arrow has no second part, so its first group is simply removed.
        const QString replacement = parts.value(1);
        // One match is replaced at a time, searching from the start again. At limit 10, "Moving
        // head spot" becomes "MovingHeadSpot", then loses o, i, e and a: "MvngHdSpot". A new rule
        // must shorten the text or stop matching, or this loop would not end.
        while (result.size() > maximum_length) {
            const QRegularExpressionMatch match = pattern.match(result);
            if (!match.hasMatch())
                break;
            result.replace(match.capturedStart(1), match.capturedLength(1),
                           replacement == "$A" ? match.captured(2).toUpper() : replacement);
        }
    }
    return result;
}
