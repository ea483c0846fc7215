// The numbers of fixture types and of their modes.
#include <algorithm>

#include <QRegularExpression>

#include "engine/show/heads/queries.h"

// Gives out an id one above the highest loaded, 2 when the list is empty, and finds a mode's
// number in the RDM data or, failing that, in the mode text.
int pers_next_free_id()
{
    int highest = 1;
    for (const Personality *personality = personalities; personality; personality = personality->next)
        highest = std::max<int>(highest, personality->id);
    return highest + 1;
}

// "Mode 12 (Extended)" gives 12, "16ch M3" gives 3.
int mode_number_from_text(const char *text)
{
    static const QRegularExpression patterns[] = {QRegularExpression("mode ?([0-9]+)"),
                                                  QRegularExpression("m ?([0-9]+)")};
    const QString lower = QString::fromUtf8(text).toLower();
    // The order matters: "M2 Mode 5" gives 5, because the whole text is searched for the longer
    // word before a bare m counts.
    for (const QRegularExpression &pattern : patterns) {
        const QRegularExpressionMatch match = pattern.match(lower);
        if (match.hasMatch())
            return match.captured(1).toInt();
    }
    return 0;
}

int mode_number_of_text(const char *mode)
{
    return mode && mode[0] ? mode_number_from_text(mode) : 0;
}

int pers_mode_number(const Personality *personality)
{
    if (!personality)
        return 0;
    // An RDM number of 4 wins over the text "Mode 12"; 0 counts as unset and lets the text decide.
    return personality->rdm_personality ? personality->rdm_personality
                                        : mode_number_of_text(personality->mode);
}
