/*
 * Keeps one entry of controllers for each personality, by file stem, and one gamut solver for each
 * distinct set of emitters. Looking up a personality creates its entry at once, but its
 * controllers are built only when all solvers it needs are there; missing ones are requested by
 * signal from the worker. When a solver comes back, receiveSolver goes through the loaded
 * personalities and builds those that were waiting. Builds and updates start a timer that
 * announces them together. The free functions at the end guard the single instance and answer with
 * an empty entry or false when there is none.
 */
#include "engine/personality/controllers/head_controllers.h"

#include <QCryptographicHash>
#include <QPointer>
#include <algorithm>
#include <cstring>
#include <set>

#include "engine/foundation/host/host.h"
#include "engine/personality/controllers/emitter_controllers.h"
#include "engine/show/edits/show_state.h"
#include "engine/show/heads/personality.h"

namespace
{

constexpr int CHANGE_DELAY_MS = 100;
constexpr int COLOUR_WINDOW = 46;

// Becomes null by itself when the object is deleted, so the functions below go back to their empty
// answers after the teardown.
QPointer<HeadControllers> instance;

const ControllersEntry &empty_entry()
{
    static const ControllersEntry entry;
    return entry;
}

// Depends on the emitters' values and order alone, not on the personality, so fixtures with the
// same emitters share a solver. Values count to six significant digits; smaller differences give
// the same key.
QByteArray emitter_key(const std::vector<EmitterChannel> &emitters)
{
    QCryptographicHash hash(QCryptographicHash::Md5);
    for (const EmitterChannel &emitter : emitters)
        for (float value : {emitter.x, emitter.y, emitter.luminosity})
            hash.addData(QByteArray::number(double(value), 'g', 6));
    return hash.result();
}

// Passes on the same three values that emitter_key hashes. A further value used here must go into
// the key too, or different emitters would share one solver.
GamutEmittersPtr emitters_for_solver(const std::vector<EmitterChannel> &emitters)
{
    std::vector<XyYColour> result;
    for (const EmitterChannel &emitter : emitters)
        result.push_back({emitter.x, emitter.y, emitter.luminosity});
    return std::make_shared<const std::vector<XyYColour>>(std::move(result));
}

// True for an empty map as well: a personality without mixed emitters has nothing to wait for and
// is built straight away.
bool all_arrived(const SolverMap &solvers)
{
    return std::all_of(solvers.begin(), solvers.end(), [](const auto &s) { return s.second != nullptr; });
}

} // namespace

HeadControllers::HeadControllers()
{
    // Queued connections look up argument types by name, so the names must be spelt as in the
    // signal and slot declarations.
    qRegisterMetaType<GamutEmittersPtr>("HeadControllers::EmittersPtr");
    qRegisterMetaType<CIEGamutSolver::Ptr>("CIEGamutSolver::Ptr");
    changeTimer.setSingleShot(true);
    connect(&changeTimer, &QTimer::timeout, this, &HeadControllers::signalControllersChanged);
}

std::map<int, QByteArray> HeadControllers::emitterKeys(const ElementColourMap &elements)
{
    std::map<int, QByteArray> keys;
    for (const auto &[element, colour] : elements) {
        // Elements without emitter channels get no key, and so never hold up a build by waiting
        // for a solver.
        const std::vector<EmitterChannel> emitters = element_emitter_channels(colour);
        if (!emitters.empty())
            keys[element] = emitter_key(emitters);
    }
    return keys;
}

SolverMap HeadControllers::solversFor(const Personality &personality)
{
    const ElementColourMap elements = pers_element_colour_setup(personality);
    SolverMap result;
    for (const auto &[element, key] : emitterKeys(elements)) {
        // The null entry added here marks the solver as requested. Later calls find it and don't
        // ask again, even while it is still null, so a request must not be emitted before the
        // worker is connected.
        const auto [solver, added] = solvers.try_emplace(key);
        if (added)
            emit requestSolver(key,
                               emitters_for_solver(element_emitter_channels(elements.at(uint16_t(element)))),
                               personality.file_stem);
        result[element] = solver->second;
    }
    return result;
}

void HeadControllers::buildControllers(const Personality &personality, ControllersEntry &entry,
                                       const SolverMap &elementSolvers)
{
    entry.rebuildControllers(personality, elementSolvers, rgbSpaces);
    // Starting a running timer restarts it: builds at 0 and 60 ms lead to one notice at 160 ms.
    changeTimer.start(CHANGE_DELAY_MS);
}

HeadControllers::EntryMap::iterator HeadControllers::entryFor(const Personality &personality)
{
    const char *stem = personality.file_stem;
    const auto known = controllers.find(stem);
    if (known != controllers.end())
        return known;
    // The entry goes in even if solvers are missing, so callers have something to refer to;
    // receiveSolver fills this same object later.
    const auto added = controllers.emplace(stem, std::make_shared<ControllersEntry>(personality)).first;
    const SolverMap elementSolvers = solversFor(personality);
    if (all_arrived(elementSolvers))
        buildControllers(personality, *added->second, elementSolvers);
    return added;
}

const ControllersEntry &HeadControllers::controllersFor(const Personality &personality)
{
    return *entryFor(personality)->second;
}

// The holder keeps the entry alive after updateAll or updateController has replaced it in the map,
// but then has the old one. A reference from controllersFor would dangle.
std::shared_ptr<const ControllersEntry> HeadControllers::sharedEntryFor(const Personality &personality)
{
    return entryFor(personality)->second;
}

void HeadControllers::updateAll()
{
    bool changed = false;
    std::set<QByteArray> loaded;
    for (const Personality *person = personalities; person; person = person->next) {
        loaded.insert(person->file_stem);
        const auto entry = entryFor(*person);
        if (entry->second->personChangeCount == int32_t(person->change_count))
            continue;
        // The iterator is invalid from here on; entryFor finds no entry and makes a new one from
        // the current personality.
        controllers.erase(entry);
        entryFor(*person);
        changed = true;
    }
    // The erasing has to run whether or not something changed before, which |= ensures and ||
    // would not. Solvers are left in place, so a personality that is loaded again finds them.
    changed |= std::erase_if(controllers, [&](const auto &entry) { return !loaded.count(entry.first); }) > 0;
    if (!changed)
        return;
    emit controllersChanged();
    engine_refresh_flags |= REFRESH_ITEMS;
    host_refresh_window(COLOUR_WINDOW);
}

void HeadControllers::updateController(const Personality *person)
{
    controllers.erase(person->file_stem);
    entryFor(*person);
    // entryFor starts the timer only if it could build. The old entry is gone in either case, so
    // the change is announced even while solvers are on their way.
    changeTimer.start(CHANGE_DELAY_MS);
}

void HeadControllers::receiveSolver(QByteArray key, CIEGamutSolver::Ptr solver)
{
    host_trace("Colour Science: Receive solver");
    solvers[key] = solver;
    for (const Personality *person = personalities; person; person = person->next) {
        const auto entry = controllers.find(person->file_stem);
        // Entries that already have colour controllers are left alone.
        if (entry == controllers.end() || !entry->second->colourControllers.empty())
            continue;
        const SolverMap elementSolvers = solversFor(*person);
        // One solver may not be enough: a personality with two different emitter sets stays as it
        // is when the first arrives and is built with the second.
        if (all_arrived(elementSolvers))
            buildControllers(*person, *entry->second, elementSolvers);
    }
}

void HeadControllers::signalControllersChanged()
{
    emit controllersChanged();
    engine_refresh_flags |= REFRESH_ITEMS;
}

// ---- The program's instance ------------------------------------------------------------------------------

void head_controllers_create()
{
    static QPointer<GamutWorker> worker;
    if (!instance) {
        instance = new HeadControllers;
        // Runs from the event loop, after the connections below are made. Called directly, it
        // would emit its requests with nobody listening, and solversFor wouldn't repeat them.
        QTimer::singleShot(0, instance, &HeadControllers::updateAll);
    }
    // The worker is remembered across calls, so an instance created after a teardown can be
    // connected to one started earlier.
    if (GamutWorker *started = gamut_thread_start())
        worker = started;
    if (!worker)
        return;
    // The instance or the worker may be there since an earlier call, and connected already.
    QObject::connect(instance, &HeadControllers::requestSolver, worker, &GamutWorker::createSolver,
                     Qt::ConnectionType(Qt::AutoConnection | Qt::UniqueConnection));
    // The connection type is settled when the signal is emitted: with the worker in another thread
    // the solver is queued, and receiveSolver runs in the instance's thread. The maps have no lock
    // and rely on that.
    QObject::connect(worker, &GamutWorker::solverCreated, instance, &HeadControllers::receiveSolver,
                     Qt::ConnectionType(Qt::AutoConnection | Qt::UniqueConnection));
}

HeadControllers *head_controllers_instance()
{
    return instance;
}

void head_states_teardown()
{
    delete instance;
}

const ControllersEntry &head_controllers_for(const Personality *personality)
{
    // Both branches are lvalues of the same type, so no temporary is made and the reference stays
    // usable after the return. A personality seen for the first time gets its entry here.
    return instance && personality ? instance->controllersFor(*personality) : empty_entry();
}

void head_controllers_update(const Personality *personality)
{
    if (instance && personality)
        instance->updateController(personality);
}

// Only looks and creates nothing. True doesn't mean that the colours are ready: the entry may
// still be waiting for solvers.
bool head_controllers_has(const Personality *personality)
{
    return instance && personality && instance->controllers.count(personality->file_stem);
}

bool head_controllers_cover_all()
{
    if (!instance)
        return false;
    for (const Personality *person = personalities; person; person = person->next)
        if (!head_controllers_has(person))
            return false;
    // Also reached when no personality is loaded, as long as there is an instance.
    return true;
}
