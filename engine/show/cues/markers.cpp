/*
 * Holds the table of marker sets and picks the markers of one type out of a set.
 */
#include "engine/show/cues/markers.h"

#include <algorithm>

MarkerSet *marker_set_table[MARKER_SET_MAX + 1];

QMap<uint16_t, Marker> MarkerSet::markersOfType(int type) const
{
    QMap<uint16_t, Marker> found;
    for (auto marker = m_markers.begin(); marker != m_markers.end(); ++marker)
        if (marker->type == type || (type == 2 && marker->type == 1))
            found.insert(marker.key(), *marker);
    return found;
}

// Compares the type exactly, so type 2 doesn't include type 1 here as it does in markersOfType.
int MarkerSet::countMarkersOfType(int type) const
{
    return int(std::count_if(m_markers.begin(), m_markers.end(),
                             [type](const Marker &marker) { return marker.type == type; }));
}
