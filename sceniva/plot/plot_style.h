#pragma once
// The colours and fonts of a plot: one set for the screen, one for paper.

#include <memory>

#include <QColor>
#include <QFont>
#include <QPen>

#include "sceniva/plot/vocabulary.h"

// `stateFlags` are an element's selectionFlags; `selected` is Qt's selection in design mode.
class PlotStyle
{
public:
    static std::unique_ptr<PlotStyle> forTheme(Plot::ThemeType theme);
    virtual ~PlotStyle() = default;

    virtual QColor backgroundColour() const = 0;
    virtual QColor datumColour() const = 0;
    virtual QColor frameColour() const = 0;
    virtual QColor figureColour() const = 0; // in the frame
    virtual QColor locusColour() const = 0;
    virtual QFont frameFont(QFont base) const = 0;
    virtual QColor elementColour(uint32_t stateFlags, bool hovered, bool highlighted,
                                 bool selected) const = 0;
    virtual QColor objectColour(bool highlighted, bool selected, bool hovered) const = 0;
    virtual QColor labelColour(uint32_t stateFlags, Plot::DisplayMode mode) const = 0;
    QPen framePen() const;
};
