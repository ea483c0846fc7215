/*
 * Keeps a list of the living engines and, once a pass, turns each enabled engine's last picture
 * into levels and sends them. A pass first reads the grids that are waited for, then lets each
 * engine check for conflicts, size its buffer, fill it and send, and at last darkens the universes
 * that no engine uses any more. The setters store values and mark the buffer as outdated, so their
 * effect comes with a later pass. The lock of the list is taken before the lock of an engine and
 * is held throughout the sending.
 */
#include "media/src/capture/output/dmx_output_engine.h"

#include "engine/foundation/host/logger.h"
#include "engine/show/settings/universes.h"
#include "media/src/capture/output/dmx_outputs.h"
#include "media/src/capture/output/pixel_run.h"

#include <algorithm>

namespace ScreenCapture
{

static std::mutex registry_mutex;
static std::vector<DMXOutputEngine *> registry;
static std::atomic<uint64_t> last_ticket;

DMXOutputEngine::DMXOutputEngine(QObject *parent) : QObject(parent)
{
    // Without a ticket of its own, each new engine would have ticket 0, and a grid loaded for one
    // would be given to the others too.
    request.ticket = ++last_ticket;
    const std::lock_guard guard(registry_mutex);
    registry.push_back(this);
}

DMXOutputEngine::~DMXOutputEngine()
{
    // Waits for a running pass, which holds this lock while it uses the engines.
    const std::lock_guard guard(registry_mutex);
    std::erase(registry, this);
}

// ---- Settings --------------------------------------------------------------------------------------------

DmxSettings DMXOutputEngine::settings() const
{
    const std::lock_guard guard(mutex);
    return current;
}

void DMXOutputEngine::setSettings(const DmxSettings &wanted)
{
    // The type is clamped first, since the range of universes depends on it: a start at 0 stays 0
    // for Art-Net but becomes 1 for sACN.
    const OutputType type = std::clamp(wanted.outputType, OUTPUT_ARTNET, OUTPUT_DRAVIK);
    const UniverseRange range = startUniverses(type);
    const std::lock_guard guard(mutex);
    current = {type,
               std::clamp(wanted.startUniverse, range.first, range.last),
               wanted.advanced,
               std::clamp(wanted.width, 0, MAX_PIXELS_ACROSS),
               std::clamp(wanted.height, 0, MAX_PIXELS_ACROSS),
               std::clamp(wanted.startAddress, 0, UNIVERSE_SLOTS),
               std::clamp(wanted.spacing, 0, MAX_SPACING)};
    bufferDirty = true;
}

QString DMXOutputEngine::pixelLayout() const
{
    const std::lock_guard guard(mutex);
    return layout;
}

bool DMXOutputEngine::setPixelLayout(const QString &letters)
{
    if (!isPixelLayout(letters))
        return false;
    const std::lock_guard guard(mutex);
    layout = letters.toLatin1();
    bufferDirty = true;
    return true;
}

QString DMXOutputEngine::showFile() const
{
    const std::lock_guard guard(mutex);
    return request.showFile;
}

int DMXOutputEngine::gridNumber() const
{
    const std::lock_guard guard(mutex);
    return request.gridNumber;
}

void DMXOutputEngine::setShowFile(const QString &path, int number)
{
    const std::lock_guard guard(mutex);
    // With the new ticket, a load that is still under way for the old request passes this engine
    // by. The empty grid makes the next pass ask again if the engine is enabled and advanced.
    request = {path, number, ++last_ticket};
    grid.reset();
    bufferDirty = true;
}

int DMXOutputEngine::columns() const
{
    const std::lock_guard guard(mutex);
    return !current.advanced ? current.width : grid ? grid->columns : 0;
}

int DMXOutputEngine::rows() const
{
    const std::lock_guard guard(mutex);
    return !current.advanced ? current.height : grid ? grid->rows : 0;
}

int DMXOutputEngine::pixelCount() const
{
    const std::lock_guard guard(mutex);
    // The mutex is recursive, so columns() and rows() can lock it again; the outer lock makes both
    // see the same settings.
    return columns() * rows();
}

int DMXOutputEngine::pixelAddress(int x, int y) const
{
    const std::lock_guard guard(mutex);
    // With start address 1, width 10 and spacing 3, pixel (2, 1) has 12 pixels before it and
    // starts at 1 + 12 * 3 = 37.
    return current.advanced ? 0 : current.startAddress + (x + y * current.width) * current.spacing;
}

int DMXOutputEngine::requiredUniverses() const
{
    const std::lock_guard guard(mutex);
    if (current.outputType == OUTPUT_DRAVIK)
        return 1;
    if (current.advanced)
        return grid ? std::min(grid->universes, UNIVERSE_LIMIT) : 0;
    return runUniverses(current, layout.size());
}

bool DMXOutputEngine::canTransmit() const
{
    const std::lock_guard guard(mutex);
    return !current.advanced || !grid || grid->error.isEmpty();
}

QString DMXOutputEngine::message() const
{
    const std::lock_guard guard(mutex);
    return statusText;
}

void DMXOutputEngine::updatePixmap(const QPixmap &p, const QRect &)
{
    const QSize size(columns(), rows());
    // Scaling is done before the lock is taken, so it doesn't hold up a pass. If the settings
    // change in between, the picture may have the wrong size, and outputStep() sends nothing until
    // a fitting one comes.
    QImage scaled = p.toImage().scaled(size).convertToFormat(QImage::Format_RGB32);
    const std::lock_guard guard(mutex);
    frame.swap(scaled);
}

// ---- The grid --------------------------------------------------------------------------------------------

void DMXOutputEngine::loadShowfile()
{
    std::unique_lock guard(mutex);
    if (!current.advanced)
        return;
    const GridRequest wanted = request;
    guard.unlock();
    loadGrid(wanted);
}

void DMXOutputEngine::loadGrid(const GridRequest &wanted)
{
    const ShowGrid loaded = readShowGrid(wanted.showFile, wanted.gridNumber);
    const std::lock_guard listGuard(registry_mutex);
    for (DMXOutputEngine *engine : registry) {
        const std::lock_guard guard(engine->mutex);
        // A failed load is stored as well, with its error, so that it isn't tried again in each
        // pass.
        if (engine->request.ticket == wanted.ticket) {
            engine->grid = loaded;
            engine->bufferDirty = true;
        }
    }
}

std::vector<DMXOutputEngine::GridRequest> DMXOutputEngine::waitingRequests()
{
    std::vector<GridRequest> requests;
    const std::lock_guard listGuard(registry_mutex);
    for (const DMXOutputEngine *engine : registry) {
        const std::lock_guard guard(engine->mutex);
        if (engine->enabled && engine->current.advanced && !engine->grid)
            requests.push_back(engine->request);
    }
    return requests;
}

// ---- Output ----------------------------------------------------------------------------------------------

void DMXOutputEngine::outputAll()
{
    for (const GridRequest &wanted : waitingRequests())
        loadGrid(wanted);
    // Taken after the loads, which are slow. Held to the end, it lets hasConflict() and the lambda
    // below go through the list.
    const std::lock_guard listGuard(registry_mutex);
    for (DMXOutputEngine *engine : registry) {
        const std::lock_guard guard(engine->mutex);
        engine->outputStep();
    }
    darkenUniverses([](OutputType type, int universe) {
        return std::ranges::any_of(registry,
                                   [=](const auto *engine) { return engine->uses(type, universe); });
    });
}

void DMXOutputEngine::outputStep()
{
    if (!enabled)
        return setStatus(false, tr("Not transmitting"));
    if (isBlocked() || !updateBufferSize() || frame.size() != QSize(columns(), rows()))
        return;
    sample();
    reportSent(sendUniverses(current.outputType, current.startUniverse, buffer));
}

// True when nothing can be sent; the user is told why.
bool DMXOutputEngine::isBlocked()
{
    constexpr const char *openErrors[] = {QT_TR_NOOP("Could not open Art-Net socket"),
                                          QT_TR_NOOP("Could not open ACN socket"),
                                          QT_TR_NOOP("Dravik not connected")}; // in the order of OutputType
    if (current.advanced && !grid)
        return true; // the next pass reads the grid
    if (!canTransmit())
        setStatus(true, grid->error);
    else if (hasConflict())
        setStatus(
            true,
            current.outputType == OUTPUT_DRAVIK
                ? tr("More than one screen using Dravik")
                : tr("Universe conflict with another screen (uses %1 universes)").arg(requiredUniverses()));
    else if (pixelCount() == 0)
        setStatus(true, tr("Grid size set to 0"));
    else if (!openOutput(current.outputType))
        setStatus(true, tr(openErrors[current.outputType]));
    else
        return false;
    return true;
}

bool DMXOutputEngine::hasConflict()
{
    return std::ranges::any_of(registry, [this](const DMXOutputEngine *other) {
        return other != this && other->enabled && overlaps(*other);
    });
}

// True when two engines send the same universe. Only the pass over all engines holds the locks of two, so
// their order doesn't matter.
bool DMXOutputEngine::overlaps(const DMXOutputEngine &other) const
{
    const std::lock_guard guard(other.mutex);
    const int mine = current.startUniverse, theirs = other.current.startUniverse;
    // Compares ranges without their ends: 2 universes from 1 and 1 universe from 2 share universe
    // 2, but 2 from 1 and 1 from 3 don't overlap. An engine that needs 0 universes has no
    // conflict.
    return other.current.outputType == current.outputType &&
           std::max(mine, theirs) < std::min(mine + requiredUniverses(), theirs + other.requiredUniverses());
}

// Whether this engine's output needs the universe. It keeps its universes while it waits for its grid, or for
// the end of a conflict.
bool DMXOutputEngine::uses(OutputType type, int universe) const
{
    const std::lock_guard guard(mutex);
    // The number of universes is unknown until the grid is read, so until then every universe from
    // the start on counts as needed.
    const bool waits = current.advanced && !grid;
    return enabled && current.outputType == type && universe >= current.startUniverse &&
           (waits || universe < current.startUniverse + requiredUniverses());
}

bool DMXOutputEngine::updateBufferSize()
{
    // The flag is cleared even if the memory runs out: the buffer then stays empty, and nothing is
    // sent until a change marks it as outdated again.
    if (std::exchange(bufferDirty, false)) {
        universes = requiredUniverses();
        buffer.clear();
        try {
            buffer.resize(size_t(std::min(universes, UNIVERSE_LIMIT) * UNIVERSE_SLOTS));
        } catch (const std::bad_alloc &) {
            log_printf(LEVEL_ERROR, "malloc() failed in updateBufferSize(). DMX sending halted.");
            setStatus(true, tr("Not enough memory"));
        }
    }
    return !buffer.empty();
}

void DMXOutputEngine::sample()
{
    const float master = float(intensity) / FULL_INTENSITY;
    if (current.advanced)
        grid->write(frame, master, buffer);
    else
        writeRun(current, layout, frame, master, buffer);
}

void DMXOutputEngine::reportSent(int sentUniverses)
{
    // For a run of pixels `universes` isn't cut to the limit: of 6 universes from 60 on, 60 to 63
    // are sent, so the text says 4.
    if (sentUniverses != universes)
        setStatus(false, tr("Transmitting (limited to %1 universes)").arg(sentUniverses));
    else if (universes == 1)
        setStatus(false, tr("Transmitting"));
    else
        setStatus(false, tr("Transmitting (%1 universes)").arg(universes));
}

void DMXOutputEngine::setStatus(bool error, const QString &text)
{
    // Passes come many times a second, so a text is announced when it differs from the last one. A
    // slot that is called directly runs under the engine's lock.
    if (std::exchange(statusText, text) != text)
        emit messageChanged(error, text);
}

} // namespace ScreenCapture
