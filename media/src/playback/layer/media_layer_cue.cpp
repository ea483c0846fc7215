// Cues that change several layers are seen as one: their clips begin with the same frame, and a layer that goes
// dark leaves with it. Else pictures of both cues would be mixed for as long as one file takes longer to open
// than another.
#include "media/src/playback/layer/media_layer.h"

#include <algorithm>
#include <iterator>

static constexpr int SAME_CUE = 20;       // ms. All layers get their levels in a row
static constexpr int LONGEST_WAIT = 100;  // for the others' files: a slow one is late alone
static constexpr int LONGEST_LEAVE = 500; // a slow disk doesn't hold up the dark

static std::vector<MediaLayer *> all_layers;

void MediaLayer::joinCues()
{
    all_layers.push_back(this);
}

void MediaLayer::leaveCues()
{
    std::erase(all_layers, this);
}

// ---- Beginning -------------------------------------------------------------------------------------------

bool MediaLayer::awaitsOthers() const
{
    return !sinceChoice.hasExpired(LONGEST_WAIT) &&
           std::any_of(all_layers.begin(), all_layers.end(), [this](const MediaLayer *other) {
               return other->opening && !other->ready &&
                      std::abs(other->sinceChoice.msecsTo(sinceChoice)) <= SAME_CUE;
           });
}

void MediaLayer::beginWithOthers()
{
    std::vector<MediaLayer *> next;
    std::copy_if(all_layers.begin(), all_layers.end(), std::back_inserter(next), [](const MediaLayer *one) {
        return one->opening && one->ready && !one->awaitsOthers();
    });
    // The clock may have asked one layer for the next frame already, and not the other.
    const SequenceNumber first = next.size() > 1 ? onScreen + 2 : 0;
    for (MediaLayer *one : next)
        one->begin(first);
    if (opening && ready)
        QTimer::singleShot(LONGEST_WAIT, this, &MediaLayer::beginWithOthers);
}

// ---- Leaving ---------------------------------------------------------------------------------------------

bool MediaLayer::goesWithOthers() const
{
    return isShowing && shownIntensity > 0 && !held &&
           std::any_of(all_layers.begin(), all_layers.end(), [](const MediaLayer *other) {
               return other->held && !other->sinceChoice.hasExpired(SAME_CUE);
           });
}

bool MediaLayer::othersStay(SequenceNumber sequence)
{
    return std::any_of(all_layers.begin(), all_layers.end(), [=](MediaLayer *other) {
        return other->held && !other->sinceChoice.hasExpired(LONGEST_LEAVE) && !other->changesAt(sequence);
    });
}

bool MediaLayer::changesAt(SequenceNumber sequence)
{
    const std::optional<Frame> frame = frameQueue.frameFor(sequence);
    return frame && frame->mediaSequence != uploadedClip && isDue(*frame, sequence);
}

void MediaLayer::leave()
{
    leaving = false;
    if (pending.path.isEmpty())
        empty();
    renderer->setImageIntensity(intensity);
    updatePlacement();
    emit pictureReleased();
}
