#include "media/src/playback/layer/clip_change.h"

#include <algorithm>
#include <cstdlib>

ClipChange::ClipChange(Group &group) : group(group)
{
    group.push_back(this);
}

ClipChange::~ClipChange()
{
    std::erase(group, this);
}

ClipChange::State ClipChange::state() const
{
    if (shownClip.choice == nextClip.choice && shownClip.isLit() == nextClip.isLit())
        return SHOWN;
    if (!nextClip.isFilm() || (!nextClip.isLit() && (isPresent() || nextClip.stage == Clip::PLAYS)))
        return LEAVING;
    return nextClip.stage == Clip::PLAYS ? COMING : OPENING;
}

const Clip &ClipChange::played() const
{
    return nextClip.stage == Clip::PLAYS ? nextClip : shownClip;
}

float ClipChange::playedLevel() const
{
    // A clip that goes dark is still seen, and a clip that is being lit needs its picture first.
    return shownClip.choice == nextClip.choice ? std::max(shownClip.level, nextClip.level) : played().level;
}

// ---- What the operator does ------------------------------------------------------------------------------

void ClipChange::choose(const Clip &file, Time now)
{
    const State before = state();
    const int choice = nextClip.choice + 1;
    nextClip.file = file.file;
    nextClip.number = file.number;
    nextClip.start = file.start;
    nextClip.end = file.end;
    nextClip.mode = file.mode;
    nextClip.speed = file.speed;
    nextClip.choice = choice;
    nextClip.stage = Clip::CHOSEN;
    nextClip.media = -1;
    chosen = now;
    noteLeaving(before, now);
}

void ClipChange::setLevel(float level, Time now)
{
    const State before = state();
    const bool is_same = shownClip.choice == nextClip.choice;
    if (!nextClip.isLit() && level > 0) {
        chosen = now; // the clip may have been chosen long ago, in the dark
        successor = nullptr;
    }
    nextClip.level = nextClip.volume = level;
    // A level never lights a clip that another one is about to follow, nor a clip whose picture is an old
    // one. A clip that goes dark may have to wait.
    const bool is_seen = shownClip.isLit() || (is_same && (isDrawn || !shownClip.isFilm()));
    const bool counts = is_same || !isOfThisCue(now);
    if (counts && (level > 0 ? is_seen : !isPresent()))
        shownClip.level = shownClip.volume = level;
    noteLeaving(before, now);
}

void ClipChange::leaveWith(const ClipChange &other)
{
    nextClip.level = nextClip.volume = 0;
    successor = &other;
}

void ClipChange::noteLeaving(State before, Time now)
{
    if (state() == LEAVING && before != LEAVING)
        leaving = now;
}

// ---- What becomes of the next clip -----------------------------------------------------------------------

void ClipChange::chooseAgain()
{
    nextClip.choice++;
    nextClip.stage = Clip::CHOSEN;
}

void ClipChange::opened(bool isOpen, Time now)
{
    const State before = state();
    nextClip.stage = isOpen ? Clip::OPEN : Clip::ENDED;
    noteLeaving(before, now);
}

void ClipChange::begin(int64_t media)
{
    nextClip.stage = Clip::PLAYS;
    nextClip.media = media;
    if (!nextClip.isLit())
        show();
}

void ClipChange::show()
{
    isDrawn = isDrawn && shownClip.media == nextClip.media;
    shownClip = nextClip;
    arrives = false;
}

void ClipChange::end(Time now)
{
    const State before = state();
    nextClip.stage = Clip::ENDED;
    if (shownClip.choice == nextClip.choice)
        show();
    noteLeaving(before, now);
}

void ClipChange::endShown()
{
    shownClip.stage = Clip::ENDED;
    if (shownClip.choice == nextClip.choice)
        nextClip.stage = Clip::ENDED;
}

void ClipChange::reset()
{
    const int choice = nextClip.choice + 1;
    nextClip = {};
    nextClip.choice = choice;
    show();
    isDrawn = false;
    successor = nullptr;
}

// ---- What is due -----------------------------------------------------------------------------------------

// A clip with pictures leaves while a frame is drawn, and its sound ends when that frame is on the screen. A
// clip with sound alone leaves after the frame, since a large photo takes long to draw.
ClipChange::Step ClipChange::due(Time now, bool isDrawing) const
{
    const State now_is = state();
    if (now_is == OPENING && nextClip.stage == Clip::OPEN && !waitsToBegin(now))
        return BEGIN;
    const bool is_its_time = isDrawn ? isDrawing || now - leaving >= NEXT_FRAME : !isDrawing;
    return now_is == LEAVING && is_its_time && !waitsToLeave(now) ? LEAVE : NONE;
}

bool ClipChange::waitsToBegin(Time now) const
{
    return now - chosen < TO_BEGIN && std::any_of(group.begin(), group.end(), [&](const ClipChange *other) {
               return std::abs(other->chosen - chosen) <= SAME_CUE && other->state() == OPENING &&
                      other->nextClip.stage == Clip::CHOSEN;
           });
}

bool ClipChange::waitsToLeave(Time now) const
{
    if (successor)
        return successor->comes();
    if (now - leaving >= TO_LEAVE || (!isPresent() && !nextClip.isSound()))
        return false;

    // A file that doesn't open may take a while to fail, so then the time of the choice counts.
    const Time cue = nextClip.stage == Clip::ENDED ? chosen : leaving;
    // Layers of later cues count as well: a later cue may replace this one before it has a picture.
    const auto any_since = [&](auto is_so) {
        return std::any_of(group.begin(), group.end(), [&](const ClipChange *other) {
            return other->chosen >= cue - SAME_CUE && is_so(*other);
        });
    };
    if (any_since([](const ClipChange &other) { return other.arrives; }))
        return false;
    return now - leaving < LEVELS_ARE_THERE ||
           any_since([&](const ClipChange &other) { return other.comes() || other.mayBeFilled(now); });
}

// True while the next clip is on its way to be seen.
bool ClipChange::comes() const
{
    return !arrives && nextClip.isLit() && (state() == OPENING || state() == COMING);
}

// The cue may have set only the folder yet: the file comes with the next levels.
bool ClipChange::mayBeFilled(Time now) const
{
    return nextClip.isLit() && nextClip.file.isEmpty() && now - chosen < SAME_CUE;
}

void ClipChange::leave()
{
    successor = nullptr;
    if (nextClip.isFilm() && nextClip.stage != Clip::PLAYS) {
        shownClip.level = shownClip.volume = 0;
        return;
    }
    if (nextClip.isSound() && nextClip.stage == Clip::CHOSEN)
        nextClip.stage = Clip::PLAYS;
    show();
}
