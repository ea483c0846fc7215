/*
 * Keeps the list of symbols that a gizmo works on. Adding and removing build a new list and hand
 * it to setTargets, which alone replaces the stored one, reports dropped symbols to targetLeft and
 * ends with updateFromScene.
 */
#include "sceniva/plot/gismos/gismo.h"

#include <unordered_set>

#include "sceniva/plot/scene/scene.h"

namespace Plot
{

Gismo::Gismo(QObject *parent) : QObject(parent)
{
    setZValue(1);
}

Scene *Gismo::plotScene() const
{
    return qobject_cast<Scene *>(scene());
}

void Gismo::setTargets(const std::vector<PlotObjectSymbol *> &wanted)
{
    // Kept symbols stay in their old order and new ones follow, each once: {A, B} with {C, B, C}
    // wanted gives {B, C}.
    std::unordered_set<PlotObjectSymbol *> missing(wanted.begin(), wanted.end());
    std::vector<PlotObjectSymbol *> next;
    for (PlotObjectSymbol *symbol : symbols) {
        if (missing.erase(symbol))
            next.push_back(symbol);
        else
            targetLeft(*symbol);
    }
    for (PlotObjectSymbol *symbol : wanted)
        if (missing.erase(symbol))
            next.push_back(symbol);
    symbols = std::move(next);
    updateFromScene();
}

void Gismo::addTarget(PlotObjectSymbol *symbol)
{
    std::vector<PlotObjectSymbol *> wanted = symbols;
    wanted.push_back(symbol);
    setTargets(wanted);
}

void Gismo::removeTarget(PlotObjectSymbol *symbol)
{
    std::vector<PlotObjectSymbol *> wanted = symbols;
    std::erase(wanted, symbol);
    setTargets(wanted);
}

} // namespace Plot
