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
        CHOSEN, // its file isn't open yet
        OPEN,   // and could play
        PLAYS,
        ENDED, // by a fault, or it didn't open
    };

    bool isSound() const { return isAudioOnlyFile(file); }
    bool isFilm() const { return !file.isEmpty() && !isSound() && stage != ENDED; } // or a still
    bool isLit() const { return level > 0; }
    bool loops() const { return mode == PlayMode::LOOP || mode == PlayMode::LOOP_RESTART_UP; }
    float soundSpeed() const { return mode == PlayMode::PAUSE ? 0 : speed; }

    // The file.
    int choice = 0; // counts: the same file may be chosen again
    QString file;   // none: the layer is empty
    int number = 0; // in its folder: the hour of its timecode
    int start = 0;
    int end = -1; // below 0: the file's own
    PlayMode mode = PlayMode::ONCE;
    float speed = 1;
    Stage stage = CHOSEN;
    int64_t media = -1; // its pictures bear this number

    // How it looks and sounds.
    float level = 0;
    float volume = 0; // the level, or in a transition its own
    float gain = 1;
    float pan = 0.5;
    std::shared_ptr<ClipMask> mask;
    float maskLevel = 1;
    bool maskInverted = false;
    ClipColour colour;
    ClipEffect movement;
    int blend = 0;
    int mirror = 0;
    int place = 0; // counts the layer's moves: another number than the newest stands where it was
};
