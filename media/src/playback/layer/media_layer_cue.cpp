// Cues that change several layers are seen and heard as one. Their clips begin with the same frame. What goes
// dark or silent goes with it, and a file that has only sound begins with it. Else pictures of both cues
// would be mixed, or none be there, for as long as a file takes to open.
#include "media/src/playback/layer/media_layer.h"

#include <algorithm>
#include <iterator>
#include <utility>

static constexpr int LEVELS_ARE_THERE = 5; // ms. All layers get theirs in a row
static constexpr int SAME_CUE = 45;        // folder and file may change in two frames of DMX
static constexpr int LONGEST_WAIT = 100;   // for the others' files: a slow one is late alone
static constexpr int LONGEST_STAY = 500;   // a slow disk doesn't hold up the dark

static std::vector<MediaLayer *> all_layers;

void MediaLayer::joinCues()
{
    all_layers.push_back(this);
}

void MediaLayer::leaveCues()
{
    std::erase(all_layers, this);
}

static bool are_of_one_cue(const QElapsedTimer &one, const QElapsedTimer &other)
{
    return other.isValid() && std::abs(one.msecsTo(other)) <= SAME_CUE;
}

// For all layers at once: decoders go on while they are drawn, one after the other.
void MediaLayer::chooseFrames(SequenceNumber sequence)
{
    if (sequence == nextSequence)
        return;
    for (MediaLayer *one : all_layers) {
        one->nextFrame = one->frameQueue.frameFor(sequence);
        one->nextSequence = sequence;
    }
    goTogether(true);
}

// ---- Coming ----------------------------------------------------------------------------------------------

bool MediaLayer::awaitsOthers() const
{
    return !sinceChoice.hasExpired(LONGEST_WAIT) &&
           std::any_of(all_layers.begin(), all_layers.end(), [this](const MediaLayer *other) {
               return other->opening && !other->ready && are_of_one_cue(sinceChoice, other->sinceChoice);
           });
}

void MediaLayer::beginWithOthers()
{
    std::vector<MediaLayer *> next;
    std::copy_if(all_layers.begin(), all_layers.end(), std::back_inserter(next), [](const MediaLayer *one) {
        return one->opening && one->ready && one->going == Going::NOT && !one->awaitsOthers();
    });
    // The clock may have asked one layer for the next frame already, and not the other.
    const SequenceNumber first = next.size() > 1 ? onScreen + 2 : 0;
    for (MediaLayer *one : next)
        one->begin(first);
    if (opening && ready)
        QTimer::singleShot(LONGEST_WAIT, this, &MediaLayer::beginWithOthers);
}

// ---- Going -----------------------------------------------------------------------------------------------

bool MediaLayer::isSeenOrHeard() const
{
    return (isShowing && shownIntensity > 0) || openMode == MediaMode::AUDIO;
}

void MediaLayer::goWithOthers(Going reason)
{
    held = false;
    going = reason;
    sinceGoing.start();
    for (const int time : {LEVELS_ARE_THERE, SAME_CUE, LONGEST_STAY}) // also when nothing is drawn
        QTimer::singleShot(time + 1, Qt::PreciseTimer, this, [] { goTogether(false); });
}

// A picture goes when a frame is drawn, and its sound when that is on the screen.
void MediaLayer::goTogether(bool isDrawn)
{
    std::vector<std::pair<MediaLayer *, Others>> gone;
    for (MediaLayer *one : all_layers) {
        if (one->going == Going::NOT)
            continue;
        gone.emplace_back(one, one->others());
        if (gone.back().second == Others::NONE && !one->sinceGoing.hasExpired(LEVELS_ARE_THERE))
            return;
    }
    for (const auto &[one, what] : gone) {
        const bool awaits_frame = one->isShowing && !isDrawn && !one->sinceGoing.hasExpired(LONGEST_STAY);
        if (what != Others::STAY && !awaits_frame)
            one->go(what == Others::CHANGE || one->isShowing ? one->timeToScreen() : 0);
    }
}

void MediaLayer::followIntensity()
{
    if (intensity == 0) {
        if (going == Going::NOT && (held || isSeenOrHeard()))
            goWithOthers(Going::DARK);
    } else if (going == Going::DARK || (going == Going::FOR_ANOTHER && pending.isFilm())) {
        go(); // lit up again
    }
}

// What the lit layers do: one may still be without its next picture, whose cue may be an earlier one.
MediaLayer::Others MediaLayer::others() const
{
    if (sinceGoing.hasExpired(LONGEST_STAY))
        return Others::NONE;
    Others result = Others::NONE;
    bool may_come = false; // the folder is there, and the file comes with the next levels
    for (const MediaLayer *one : all_layers) {
        if (one->intensity == 0)
            continue;
        may_come |= one->pending.path.isEmpty() && !one->sinceChoice.hasExpired(SAME_CUE);
        if (one == this || !one->pending.isFilm())
            continue;
        const bool awaits = one->comes();
        if (awaits && !one->changesNow())
            return Others::STAY;
        if (awaits || are_of_one_cue(sinceGoing, one->sinceChoice))
            result = Others::CHANGE;
    }
    return result == Others::NONE && may_come ? Others::STAY : result;
}

bool MediaLayer::comes() const
{
    return (awaitsPicture() && !sinceChoice.hasExpired(LONGEST_STAY)) ||
           (comesToLight() && !sinceChoice.hasExpired(LONGEST_WAIT));
}

// Pictures that were asked for in the dark aren't shown.
bool MediaLayer::comesToLight() const
{
    return intensity > 0 && clip != NO_CLIP && !isShowing;
}

bool MediaLayer::changesNow() const
{
    return nextFrame && nextFrame->isVisible() && isDue(*nextFrame) &&
           (nextFrame->mediaSequence != uploadedClip || comesToLight());
}

// `untilShown`: the time to the frame that it goes with.
void MediaLayer::go(Pts_us untilShown)
{
    const Going reason = std::exchange(going, Going::NOT);
    if (reason == Going::FOR_ANOTHER)
        takeChoice(untilShown);
    else if (reason == Going::FOR_NOTHING)
        giveUp();
    if (!held)
        followSettings();
    if (opening && ready)
        beginWithOthers();
}
