#pragma once
// Makes the symbols of items: the outline of the side that faces the viewer, and the cells of fixtures.

class PlotObjectSymbol;
class PlotProjection;
class RenderObject;

bool canBePlotted(const RenderObject &item); // its place, angles and sizes are numbers that can be drawn

// The caller adds it to a scene.
PlotObjectSymbol *createPlotSymbol(const RenderObject &item, const PlotProjection &projection);
// Gives a symbol a new outline and new cells, after its item has turned or got its model.
void redrawPlotSymbol(PlotObjectSymbol &symbol, const RenderObject &item, const PlotProjection &projection);
