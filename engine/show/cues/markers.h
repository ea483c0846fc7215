/*
 * Describes a marker set: markers kept by a 16-bit key, with a name, a colour and two flags. A set
 * belongs either to a cue stack or to an audio item, and the constructor used decides which.
 */
#pragma once
// Marker sets: points in time that belong to a cue stack or to an audio item.

#include <QColor>
#include <QMap>
#include <QString>
#include <QUuid>
#include <cstdint>

constexpr int MARKER_SET_MAX = 1499; // ids 1 to 1499, slot 0 empty

struct Marker {
    int type = 0; // 0 to 4
    uint32_t time = 0;
    uint32_t value2 = 0;
    QColor colour = Qt::white;
    QString name;
    QColor colour2 = Qt::black;
    bool flag = true;
    float value = 0;
    uint32_t index = 0;
};

class MarkerSet
{
public:
    explicit MarkerSet(int cueStack) : m_stackSet(true), m_cueStack(cueStack) {}
    explicit MarkerSet(const QUuid &audio) : m_audio(audio) {}

    // Tells which owner is valid: for an audio set cueStack() is 0, and for a cue stack set
    // audioId() is a null id.
    bool isCueStackSet() const { return m_stackSet; }
    int cueStack() const { return m_cueStack; }
    QUuid audioId() const { return m_audio; }
    int id() const { return m_id; }
    void setId(int id) { m_id = id; }
    QString name() const { return m_name; }
    void setName(const QString &name) { m_name = name; }
    // A set without a name shows its id, which is 0 until setId is called.
    QString displayName() const { return m_name.isEmpty() ? QString::number(m_id) : m_name; }
    QColor colour() const { return m_colour; }
    void setColour(const QColor &colour) { m_colour = colour; }
    bool flagA() const { return m_flagA; }
    void setFlagA(bool on) { m_flagA = on; }
    bool flagB() const { return m_flagB; }
    void setFlagB(bool on) { m_flagB = on; }

    int markerCount() const { return m_markers.size(); }
    // Refers to the set's own map, so it must not outlive the set, and later changes show through
    // it.
    const QMap<uint16_t, Marker> &markers() const { return m_markers; }
    // Replaces a marker that has the same key.
    void setMarker(uint16_t key, const Marker &marker) { m_markers.insert(key, marker); }
    void clearMarkers() { m_markers.clear(); }
    // Type 2 also gives the markers of type 1.
    QMap<uint16_t, Marker> markersOfType(int type) const;
    int countMarkersOfType(int type) const;

    uint32_t change_count = 1;
    uint32_t sync_state = 0;

private:
    // Has no setter; it is true only through the cue stack constructor.
    bool m_stackSet = false;
    int m_cueStack = 0;
    QUuid m_audio;
    int m_id = 0;
    QString m_name;
    QColor m_colour = Qt::white;
    bool m_flagA = false;
    bool m_flagB = false;
    QMap<uint16_t, Marker> m_markers;
};

extern MarkerSet *marker_set_table[MARKER_SET_MAX + 1];

int marker_set_drop(int id);
