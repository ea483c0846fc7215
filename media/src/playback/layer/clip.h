// A clip: what a layer plays, and how that looks and sounds.
#pragma once

#include "media/src/playback/layer/play_mode.h"
#include "media/src/playback/sound/audio_files.h"

#include <QImage>
#include <QString>
#include <array>
#include <cstdint>
#include <memory>

// An effect with the numbers that shape it.
struct ClipEffect {
    bool operator==(const ClipEffect &) const = default;

    int effect = 0;
    std::array<int, 3> parameters = {};
};

struct ClipColour {
    bool operator==(const ClipColour &) const = default;

    ClipEffect effect;
    float red = 1;
    float green = 1;
    float blue = 1;
};

struct ClipMask {
    QImage image; // null: there is none
    bool isRead = false;
};

struct Clip {
    enum Stage {
        CHOSEN, // the clip's file isn't open yet
        OPEN,   // the file is open, and could play
        PLAYS,
        ENDED, // by a fault, or the file didn't open
    };

    bool isSound() const { return isAudioOnlyFile(file); }
    bool isFilm() const { return !file.isEmpty() && !isSound() && stage != ENDED; } // true for photos, too
    bool isLit() const { return level > 0; }
    bool loops() const { return mode == PlayMode::LOOP || mode == PlayMode::LOOP_RESTART_UP; }
    float soundSpeed() const { return mode == PlayMode::PAUSE ? 0 : speed; }

    // The file.
    int choice = 0; // counts the choices, since the same file may be chosen again
    QString file;   // empty: the layer shows nothing
    int number = 0; // the file's number in its folder, and the hour of its timecode
    int start = 0;
    int end = -1; // below 0: the file's own end
    PlayMode mode = PlayMode::ONCE;
    float speed = 1;
    Stage stage = CHOSEN;
    int64_t media = -1; // the clip's pictures have this mediaSequence

    // How the clip looks and sounds.
    float level = 0;
    float volume = 0; // the same as `level`, except in a transition
    float gain = 1;
    float pan = 0.5;
    std::shared_ptr<ClipMask> mask;
    float maskLevel = 1;
    bool maskInverted = false;
    ClipColour colour;
    ClipEffect movement;
    int blend = 0;
    int mirror = 0;
    int place = 0; // counts the layer's moves. A clip with an older number stays where it was
};
