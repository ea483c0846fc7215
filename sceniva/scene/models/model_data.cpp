/*
 * Picks an outline by projection number; the empty path is static, so the returned reference stays
 * valid.
 */
#include "sceniva/scene/models/model_data.h"

const QPainterPath &outlinePath(const ModelData &model, int projection)
{
    static const QPainterPath none;
    switch (projection) {
    case 0:
        return model.planOutline;
    case 1:
        return model.sideOutline;
    case 2:
        return model.frontOutline;
    default:
        return none;
    }
}
