/*
 * Supplies the two palettes behind PlotStyle: a dark one that reacts to state, hover and
 * selection, and one for paper that ignores them and returns fixed greys, black and white. Callers
 * get a style from forTheme and own it. Neither class holds data, so an answer depends on the
 * arguments alone. The frame pen is made in the base class from whichever frame colour the
 * concrete style returns.
 */
#include "sceniva/plot/plot_style.h"

#include "sceniva/plot/geometry.h"
#include "sceniva/scene/render_element.h"

namespace
{

QColor grey(int level)
{
    return {level, level, level};
}

class ScreenPlotStyle : public PlotStyle
{
public:
    QColor backgroundColour() const override { return Qt::black; }
    QColor datumColour() const override { return grey(100); }
    QColor frameColour() const override { return grey(40); }
    QColor figureColour() const override { return grey(140); }
    QColor locusColour() const override { return grey(80); }

    QFont frameFont(QFont base) const override
    {
        base.setPixelSize(8);
        base.setStyle(QFont::StyleNormal);
        return base;
    }

    QColor elementColour(uint32_t stateFlags, bool hovered, bool highlighted, bool selected) const override
    {
        // The first match wins: an element that is both active and selected is red, not orange,
        // and these flags outrank Qt's selection and the highlight.
        if (stateFlags & ELEMENT_ACTIVE)
            return {255, 0, 0};
        if (stateFlags & ELEMENT_SELECTED)
            return {255, 160, 0};
        // objectColour takes its three bools in another order than this method, and the compiler
        // wouldn't notice a swap.
        if (selected || highlighted)
            return objectColour(highlighted, selected, hovered);
        return grey(hovered ? 250 : 170);
    }

    QColor objectColour(bool highlighted, bool selected, bool hovered) const override
    {
        if (selected)
            return hovered ? QColor(80, 240, 255) : QColor(0, 160, 255);
        if (highlighted)
            return hovered ? QColor(80, 80, 255) : QColor(40, 40, 240);
        return grey(hovered ? 190 : 140);
    }

    QColor labelColour(uint32_t stateFlags, Plot::DisplayMode mode) const override
    {
        return Plot::showsOrder(mode) && stateFlags & ELEMENT_SELECTED ? Qt::cyan : Qt::white;
    }
};

class PrintPlotStyle : public PlotStyle
{
public:
    QColor backgroundColour() const override { return Qt::white; }
    QColor datumColour() const override { return grey(150); }
    QColor frameColour() const override { return grey(140); }
    QColor figureColour() const override { return Qt::black; }
    QColor locusColour() const override { return Qt::black; }
    QColor elementColour(uint32_t, bool, bool, bool) const override { return grey(60); }
    QColor objectColour(bool, bool, bool) const override { return grey(140); }
    QColor labelColour(uint32_t, Plot::DisplayMode) const override { return Qt::black; }

    QFont frameFont(QFont base) const override
    {
        base.setPointSize(6);
        base.setStyle(QFont::StyleNormal);
        return base;
    }
};

} // namespace

std::unique_ptr<PlotStyle> PlotStyle::forTheme(Plot::ThemeType theme)
{
    // Any theme but the screen's gets the paper style, so a new theme needs its own test here.
    if (theme == Plot::THEME_SCREEN)
        return std::make_unique<ScreenPlotStyle>();
    return std::make_unique<PrintPlotStyle>();
}

QPen PlotStyle::framePen() const
{
    return Plot::hairline(frameColour());
}
