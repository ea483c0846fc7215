// How a layer gets from one clip to the next. It knows no decoder, no window and no clock: those bring news.
//
// There are two clips: the one that is shown, and the one that comes next. In the state SHOWN both are the
// same. What is set together with a choice is for the next clip, and counts from its first picture. All else
// counts at once.
//
//         a film is chosen             its file is open              its first picture
//   SHOWN ----------------> OPENING --------------------> COMING --------------------> SHOWN
//
//         the layer goes dark, or no picture follows: the           it goes
//   any   next clip is empty, has only sound or doesn't open        (OPENING, when a film was chosen
//   state ---------------------------------------------> LEAVING -------------------> SHOWN    in the dark)
//
// Layers of one cue do this together. Else pictures of two cues would be mixed, or the stage be black for as
// long as a file takes to open. So a clip whose file is open waits for the others' files, and one that leaves
// waits for another layer's first picture: waits() is the whole rule.
//
// A layer that is lit again while it leaves goes on where it was. In the dark no picture is awaited: a clip is
// SHOWN as soon as it plays, and COMING once more when the layer is lit.
#pragma once

#include "media/src/playback/layer/clip.h"

#include <vector>

class ClipChange
{
public:
    enum State {
        SHOWN,   // the clip that was chosen last
        OPENING, // the next clip's file is awaited. The shown one plays on
        COMING,  // the next clip's first picture is. The shown one's last picture stands
        LEAVING, // the shown clip plays on until another layer of the cue has its first picture
    };
    enum Step { NONE, BEGIN, LEAVE };
    using Time = int64_t; // ms of any clock
    using Stage = std::vector<ClipChange *>;

    static constexpr Time LEVELS_ARE_THERE = 5; // all layers get theirs in a row
    static constexpr Time SAME_CUE = 45;        // folder and file may change in two frames of DMX
    static constexpr Time LONGEST_WAIT = 100;

    explicit ClipChange(Stage &stage); // the layers that are seen together, to which it adds itself
    ~ClipChange();
    ClipChange(const ClipChange &) = delete;

    State state() const;
    bool isOpen() const { return nextClip.stage == Clip::OPEN; }
    const Clip &shown() const { return shownClip; }
    const Clip &next() const { return nextClip; }
    const Clip &played() const; // the one of them whose pictures are asked for,
    float playedLevel() const;  // at this level

    // What the operator does.
    void choose(const Clip &file, Time now); // of which only the file counts
    void setLevel(float level, Time now);
    template <typename Value> void set(Value Clip::*setting, const Value &value, Time now)
    {
        if (state() == SHOWN || !isOfThisCue(now))
            shownClip.*setting = value;
        nextClip.*setting = value;
    }
    // How the file is played that was chosen last.
    template <typename Value> void setFile(Value Clip::*setting, const Value &value)
    {
        if (shownClip.choice == nextClip.choice)
            shownClip.*setting = value;
        nextClip.*setting = value;
    }
    void leaveWith(const ClipChange &other); // however long that one's first picture takes

    // What becomes of the next clip.
    void chooseAgain(); // its file, which had ended
    void opened(bool isOpen, Time now);
    void begin(int64_t media);
    void show(); // with its first picture
    void end(Time now);
    void endShown(); // a sound file
    void reset();

    // What is due. Ask all layers before one of them does it.
    Step due(Time now, bool isDrawing) const;
    void leave();

    bool isDrawn = false; // the shown clip's picture, on the screen
    bool arrives = false; // the next clip's first picture, with the frame that is drawn now

private:
    bool waits(Time now) const;
    bool comes() const;
    bool mayBeFilled(Time now) const;
    bool isPresent() const { return shownClip.isLit() && shownClip.stage == Clip::PLAYS; }
    bool isOfThisCue(Time now) const { return now - chosen <= SAME_CUE; }
    void noteLeaving(State before, Time now);

    Stage &stage;
    Clip shownClip;
    Clip nextClip;
    Time chosen = -LONGEST_WAIT;          // the next clip, or when it was lit
    Time leaving = 0;                     // since then
    const ClipChange *successor = nullptr; // of a layer that leaves with it alone
};
