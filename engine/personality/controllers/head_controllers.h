#pragma once
// The colour and framing controllers of every loaded personality. Sceniva keeps them; in a program that never
// calls head_controllers_create all of this answers empty. One thread only: the one that runs the engine.
//
//   const ControllersEntry &controllers = head_controllers_for(head->personality);
//   XyYColour colour = controllers_element_read_colour(
//       controllers, element, [&](int channel) { return levels[channel]; }, int(head->head_start));
//
// Elements that mix emitters get their colours a moment after the personality was loaded: their solvers are
// built on a thread of their own. controllersChanged and REFRESH_ITEMS tell when they are there.

#include <QByteArray>
#include <QObject>
#include <QTimer>
#include <map>
#include <memory>

#include "engine/colour/gamut_worker.h"
#include "engine/personality/controllers/controllers_entry.h"
#include "engine/personality/controllers/element_colour.h"

struct Personality;

// Orders file stems, also those that aren't in a QByteArray yet: looking one up allocates nothing.
struct StemLess {
    using is_transparent = void;
    template <class A, class B> bool operator()(const A &a, const B &b) const { return qstrcmp(a, b) < 0; }
};

class HeadControllers : public QObject
{
    Q_OBJECT

public:
    using EmittersPtr = GamutEmittersPtr;
    using EntryMap = std::map<QByteArray, std::shared_ptr<ControllersEntry>, StemLess>; // by file stem

    HeadControllers();

    void updateAll(); // brings the entries in line with the loaded personalities
    EntryMap::iterator entryFor(const Personality &personality);
    const ControllersEntry &controllersFor(const Personality &personality);
    std::shared_ptr<const ControllersEntry> sharedEntryFor(const Personality &personality);
    SolverMap solversFor(const Personality &personality); // also asks for solvers that are missing
    static std::map<int, QByteArray> emitterKeys(const ElementColourMap &elements);

    EntryMap controllers;
    std::map<QByteArray, CIEGamutSolver::Ptr> solvers; // null while the solver is being built
    RgbSpaceCache rgbSpaces;

signals:
    void requestSolver(QByteArray key, HeadControllers::EmittersPtr emitters, QByteArray personName);
    void controllersChanged();

public slots:
    void receiveSolver(QByteArray key, CIEGamutSolver::Ptr solver);
    void updateController(const Personality *person);

private slots:
    void signalControllersChanged();

private:
    void buildControllers(const Personality &personality, ControllersEntry &entry,
                          const SolverMap &elementSolvers);

    QTimer changeTimer; // gathers the changes of a moment into one notice
};

// Call it once the show and its personalities are loaded. It also starts the thread that builds the solvers:
// see gamut_worker.h for its end.
void head_controllers_create();
HeadControllers *head_controllers_instance(); // null without one
void head_states_teardown();                  // the head states go with it

// Valid until a personality is read or updated. To keep them longer, copy the controllers' pointers.
const ControllersEntry &head_controllers_for(const Personality *personality);
void head_controllers_update(const Personality *personality); // call this after reading or replacing one
bool head_controllers_has(const Personality *personality);
bool head_controllers_cover_all(); // every loaded personality has an entry
