// Cues that change several layers are seen and heard as one. Their clips begin with the same frame. What goes
// dark or silent goes with it, and a file that has only sound begins with it. Else pictures of both cues
// would be mixed, or none be there, for as long as a file takes to open.
#include "media/src/playback/layer/media_layer.h"

#include <algorithm>
#include <iterator>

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
    std::copy_if(all_layers.begin(), all_layers.end(), std::back_inserter(next),
                 [](const MediaLayer *one) { return one->opening && one->ready && !one->awaitsOthers(); });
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
    going = reason;
    sinceGoing.start();
    QTimer::singleShot(LEVELS_ARE_THERE, Qt::PreciseTimer, this, [this] {
        if (going != Going::NOT && others() == Others::NONE)
            go();
    });
    QTimer::singleShot(LONGEST_STAY, Qt::PreciseTimer, this, [this] { // also when nothing is drawn
        if (going != Going::NOT && sinceGoing.elapsed() >= LONGEST_STAY)
            go();
    });
}

void MediaLayer::goBeforeFrame()
{
    if (going == Going::NOT)
        return;
    const Others what = others();
    if (what == Others::CHANGE)
        go(timeToScreen());
    else if (what == Others::NONE && sinceGoing.hasExpired(LEVELS_ARE_THERE))
        go();
}

void MediaLayer::followIntensity()
{
    const bool is_lit = intensity > 0;
    if (going == Going::NOT) {
        if (!is_lit && isSeenOrHeard())
            goWithOthers(Going::DARK);
    } else if (is_lit ? going == Going::DARK || pending.isFilm() : sinceGoing.hasExpired(SAME_CUE)) {
        go(); // lit up again, or to be dark whatever opens
    }
}

// What the layers do that have got another clip in this cue.
MediaLayer::Others MediaLayer::others() const
{
    Others result = Others::NONE;
    for (const MediaLayer *other : all_layers) {
        if (other == this || other->intensity == 0 || !other->pending.isFilm() ||
            !are_of_one_cue(sinceGoing, other->sinceChoice))
            continue;
        if (other->awaitsPicture() && !other->changesNow())
            return Others::STAY;
        result = Others::CHANGE;
    }
    return result;
}

bool MediaLayer::changesNow() const
{
    return nextFrame && nextFrame->isVisible() && nextFrame->mediaSequence != uploadedClip &&
           isDue(*nextFrame);
}

// `untilShown`: the time to the others' pictures.
void MediaLayer::go(Pts_us untilShown)
{
    if (std::exchange(going, Going::NOT) == Going::FOR_ANOTHER)
        takeChoice(untilShown);
    else
        setSound();
    if (held)
        return;
    renderer->setImageIntensity(intensity);
    updatePlacement();
    emit pictureReleased();
}
