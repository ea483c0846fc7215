#pragma once
// One part of a fixture that can be selected: a lens, a beam, or the body for the whole fixture.

#include <cstdint>
#include <vector>

#include <QMatrix4x4>
#include <QVector3D>

#include "sceniva/scene/element_state.h"

// Fractions of the axes' ranges, or degrees where that is said.
struct PanTilt {
    float pan = 0, tilt = 0;
};

struct PlaneHit {
    bool hit = false;
    float x = 0, y = 0;
};

struct SelectionChange {
    bool changed = false, selected = false;
};

enum ElementKind : int { ELEMENT_LIGHT = 1, ELEMENT_BODY = 2 };

// RenderElement::selectionFlags
constexpr uint32_t ELEMENT_ACTIVE = 0x1; // selected, and not left out by the sub-selection
constexpr uint32_t ELEMENT_SELECTED = 0x2;

class RenderElement
{
public:
    uint32_t selectionFlags = 0;       // the console's selection, in the two flags above
    std::vector<uint32_t> headNumbers; // head-table indexes; the first is the element's own head
    ElementState startState;           // from which each decoding of its DMX starts
    int32_t groupOrder = 0;            // place in the selection, from 1

    virtual ~RenderElement() = default;

    virtual ElementKind elementKind() const = 0;
    // `level` passes on what the body drives for all. With `immediate` nothing moves at its own speed.
    virtual void updateFromState(const ElementState &state, FixtureLevelState &level, bool immediate) = 0;
    virtual void advance(int ms) = 0;
    // True while the element flashes visibly: advance() must then be called often.
    virtual bool strobes() const { return false; }

    // The console's pan and tilt, 0 to 1, that point the element at a place in the room. Other values mean
    // that it can't look there. Of several ways this takes the one nearest to `currentPan`, or to its default
    // direction.
    virtual PanTilt aimAt(const QVector3D &target, bool useDefault, float currentPan) const;
    virtual bool canAim() const { return false; }
    // Where the element's beam meets a plane: the way there from `point`, turned by `planeMatrix`.
    virtual PlaneHit intersectPlane(const QVector3D &point, const QVector3D &normal,
                                    const QMatrix4x4 &planeMatrix) const;

    // These three are about the whole fixture. A lens or a beam alone has the ...FirstHead calls below.
    virtual void selectHeads(bool select, bool add);
    virtual void appendHeadNumbers(std::vector<uint32_t> &list) const;
    virtual bool isSelected() const { return selectionFlags & ELEMENT_SELECTED; }

    virtual bool intensityChanged() const { return false; }
    virtual float intensity() const { return -1; } // -1 = none

    void selectFirstHead(bool select, bool add);
    void toggleFirstHead();
    void appendFirstHead(std::vector<uint32_t> &list) const;
    SelectionChange updateSelectionState(); // reads it from the patch
    bool setGroupOrder(int32_t order);      // true when it changed

protected:
    RenderElement() = default;
    RenderElement(const RenderElement &) = default;
    RenderElement &operator=(const RenderElement &) = default;

    uint32_t firstHead() const { return headNumbers.empty() ? 0 : headNumbers[0]; }
};
