// How a layer gets from one clip to the next. ClipChange knows no decoder, window or clock: those bring news.
//
// There are two clips: the one that is shown, and the one that comes next. What is set together with a choice
// is for the next clip, and counts from its first picture. All else counts at once. The state says what the
// layer waits for:
//
//   from       to         when
//   any        OPENING    a film is chosen. A sound file that is heard ends
//   OPENING    COMING     its file is open, and so are those of the cue's other layers
//   COMING     SHOWN      its first picture is there: now both clips are the same
//   any        LEAVING    the layer goes dark, or no picture follows: the next clip is empty, has only sound
//                         or doesn't open
//   LEAVING    SHOWN      another layer of the cue has its first picture, or none comes
//   LEAVING    as before  the layer is lit again
//
// In the dark no picture is awaited: a film that is chosen there goes from OPENING to SHOWN. So does one
// whose file still opens when the layer goes dark, from LEAVING to OPENING first. When the layer is lit, its
// film is COMING once more.
//
// Layers of one cue change together. Else pictures of two cues would be mixed, or the stage be black for as
// long as a file takes to open. waitsToBegin() and waitsToLeave() are the whole rule for that.
#pragma once

#include "media/src/playback/layer/clip.h"

#include <vector>

class ClipChange
{
public:
    enum State {
        SHOWN,   // waits for nothing: the clip that was chosen last is there
        OPENING, // waits for the next clip's file. The shown clip plays on
        // Waits for the next clip's first picture. The shown clip's last picture stays, its sound goes on.
        COMING,
        LEAVING, // waits for another layer's first picture. The shown clip plays on
    };
    enum Step { NONE, BEGIN, LEAVE };
    using Time = int64_t; // ms of any clock
    using Group = std::vector<ClipChange *>;

    static constexpr Time LEVELS_ARE_THERE = 5; // all layers get their levels in a row
    static constexpr Time SAME_CUE = 45;        // folder and file may change in two frames of DMX
    static constexpr Time NEXT_FRAME = 100;     // a frame is drawn by then, unless nobody sees the window
    // The longest that a cue's layers wait for one another:
    static constexpr Time TO_BEGIN = 100; // layers whose file is open wait for the others' files
    // Layers that leave wait for another layer's picture. A photo of 24 megapixels takes 0.6 s.
    static constexpr Time TO_LEAVE = 1000;

    explicit ClipChange(Group &group); // the layers that are seen together, to which it adds itself
    ~ClipChange();
    ClipChange(const ClipChange &) = delete;

    State state() const;
    bool isOpen() const { return nextClip.stage == Clip::OPEN; }
    const Clip &shown() const { return shownClip; }
    const Clip &next() const { return nextClip; }
    const Clip &played() const; // the clip whose pictures the decoder is asked for
    float playedLevel() const;  // the level with which played()'s pictures are requested

    // What the operator does.
    void choose(const Clip &file, Time now); // takes the path, range, mode and speed of `file`
    void setLevel(float level, Time now);
    template <typename Value> void set(Value Clip::*setting, const Value &value, Time now)
    {
        if (state() == SHOWN || !isOfThisCue(now))
            shownClip.*setting = value;
        nextClip.*setting = value;
    }
    // Changes a setting of the file that was chosen last, such as its speed. This takes effect at once.
    template <typename Value> void setFile(Value Clip::*setting, const Value &value)
    {
        if (shownClip.choice == nextClip.choice)
            shownClip.*setting = value;
        nextClip.*setting = value;
    }
    // Keeps the shown clip until the other layer's first picture is there, however long that takes.
    void leaveWith(const ClipChange &other);

    // What becomes of the next clip.
    void chooseAgain(); // the next clip's file had ended, and is opened again
    void opened(bool isOpen, Time now);
    void begin(int64_t media);
    void show(); // the next clip becomes the shown one, with its first picture
    void end(Time now);
    void endShown(); // the shown clip is a sound file that has ended
    void reset();

    // The step that is due. Ask all layers before one of them takes its step.
    Step due(Time now, bool isDrawing) const;
    void leave();

    bool isDrawn = false; // the shown clip's picture is on the screen
    bool arrives = false; // the next clip's first picture comes with the frame that is drawn now

private:
    bool waitsToBegin(Time now) const;
    bool waitsToLeave(Time now) const;
    bool comes() const;
    bool mayBeFilled(Time now) const;
    bool isPresent() const { return shownClip.isLit() && shownClip.stage == Clip::PLAYS; }
    bool isOfThisCue(Time now) const { return now - chosen <= SAME_CUE; }
    void noteLeaving(State before, Time now);

    Group &group;
    Clip shownClip;
    Clip nextClip;
    Time chosen = -TO_LEAVE;               // when the next clip was chosen, or lit
    Time leaving = 0;                      // since when the layer is LEAVING
    const ClipChange *successor = nullptr; // leaveWith: only this layer's picture is awaited
};
