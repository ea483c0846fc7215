#pragma once
// A gizmo: handles on the items selected in design mode that move or turn them. It only asks the console; the
// plot follows when the answer has come.

#include <vector>

#include <QGraphicsPathItem>
#include <QObject>

class PlotObjectSymbol;

namespace Plot
{

class Scene;

class Gismo : public QObject, public QGraphicsPathItem
{
    Q_OBJECT

public:
    explicit Gismo(QObject *parent);

    const std::vector<PlotObjectSymbol *> &targets() const { return symbols; } // in the order that they came
    void setTargets(const std::vector<PlotObjectSymbol *> &wanted);
    void addTarget(PlotObjectSymbol *symbol);
    void removeTarget(PlotObjectSymbol *symbol);

    virtual void updateFromScene() = 0; // after a target or the view changed

protected:
    Scene *plotScene() const;
    virtual void targetLeft(PlotObjectSymbol &) {}

private:
    std::vector<PlotObjectSymbol *> symbols;
};

} // namespace Plot
