/*
 * Places a line mesh, or the three axis meshes, with a model matrix and draws it in dashes that
 * run from a point computed in window pixels. The public functions differ in the set of uniforms
 * that they pass down, which has to belong to the program the caller has in use. The active flags
 * are not read here, so the caller decides what is drawn.
 */
#include "sceniva/render/focus_lines.h"

#include "sceniva/render/mesh/mesh_store.h"
#include "sceniva/render/shaders/shader_programs.h"
#include "sceniva/render/textures/texture_store.h"

#include <QOpenGLFunctions_3_3_Core>
#include <QVector4D>

namespace Vis
{

namespace
{

using Gl = QOpenGLFunctions_3_3_Core;

// Uniform calls act on the program in use, so the hidden and the visible form each need their own
// set.
struct LineForm {
    UniformSlot initXY, offset, mvp;
    int ShaderPrograms::*textured;
};

const LineForm HIDDEN_LINES{UNIFORM_LINE_INIT_XY, UNIFORM_LINE_OFFSET, UNIFORM_LINE_MVP,
                            &ShaderPrograms::lineTextured};
const LineForm VISIBLE_LINES{UNIFORM_WIRE_LINE_INIT_XY, UNIFORM_WIRE_LINE_OFFSET, UNIFORM_WIRE_LINE_MVP,
                             &ShaderPrograms::wireLineTextured};

// The dashes run away from this point of the window. It lies on the line, half its length before its start,
// so that they run along it.
QVector2D dashAnchor(const QMatrix4x4 &mvp, const QVector3D &axis, QSize viewSize)
{
    const QVector4D clip = mvp * QVector4D(-axis, 1);
    if (clip.w() < 0.001f) { // beside or behind the camera: there is no such point
        // The null vector is the lower left corner of the window, so the dashes run from there.
        return {};
    }
    // From clip space to pixels, with y upwards: clip x 1, y 0 and w 2 in a view of 800 by 600
    // give (600, 300).
    return {(clip.x() / clip.w() + 1) / 2 * float(viewSize.width()),
            (clip.y() / clip.w() + 1) / 2 * float(viewSize.height())};
}

void setPlace(Gl *gl, const FocusLineSetup &setup, const LineForm &form, const QMatrix4x4 &model,
              const QVector3D &axis = {1, 0, 0})
{
    const QMatrix4x4 mvp = setup.vpMatrix * model;
    const QVector2D anchor = dashAnchor(mvp, axis, setup.viewSize);
    gl->glUniform2f(setup.programs.uniform(form.initXY), anchor.x(), anchor.y());
    gl->glUniformMatrix4fv(setup.programs.uniform(form.mvp), 1, GL_FALSE, mvp.constData());
}

void drawLines(Gl *gl, const MeshRange &range)
{
    gl->glDrawElements(GL_LINES, GLsizei(range.indexCount), GL_UNSIGNED_INT,
                       reinterpret_cast<const void *>(range.indexOffset));
}

void drawCross(Gl *gl, const FocusLineSetup &setup, const LineForm &form, const QMatrix4x4 &model)
{
    gl->glUniform1i(setup.programs.*form.textured, 1);
    // Another unit may be active, such as 4 with the depth texture, and the bind below would
    // replace its texture.
    gl->glActiveTexture(GL_TEXTURE0);
    for (int i = 0; i < 3; i++) {
        QVector3D axis;
        axis[i] = 1;
        setPlace(gl, setup, form, model, axis);
        gl->glBindTexture(GL_TEXTURE_2D,
                          setup.textures.texture(setup.meshes.axisLines[size_t(i)].textureId, gl));
        drawLines(gl, setup.meshes.axisLines[size_t(i)]);
    }
    // The value stays with the program, so a plain line drawn next would still be textured.
    gl->glUniform1i(setup.programs.*form.textured, 0);
}

void drawFocus(Gl *gl, const FocusLineSetup &setup, const LineForm &form, const FocusLine &line)
{
    QMatrix4x4 model;
    model.translate(line.position);
    gl->glLineWidth(1);
    gl->glUniform1f(setup.programs.uniform(form.offset), setup.offset);
    // A cross gets the position alone; the turns and the length below are for lines.
    if (!line.isLine) {
        drawCross(gl, setup, form, model);
        return;
    }
    // The mesh is scaled first, then turned by yRot, then by zRot. With length 5, yRot 0 and zRot
    // 90, the model point (1, 0, 0) lands 5 along y from the position.
    model.rotate(line.zRot, 0, 0, 1);
    model.rotate(line.yRot, 0, 1, 0);
    model.scale(line.length, 1, 1);
    setPlace(gl, setup, form, model);
    drawLines(gl, setup.meshes.line);
}

void drawRectangle(Gl *gl, const FocusLineSetup &setup, const LineForm &form,
                   const CalibrationRectangle &rectangle)
{
    QMatrix4x4 frame;
    frame.translate(rectangle.position);
    frame.rotate(rectangle.yRot, 0, 1, 0);
    frame.rotate(rectangle.xRot, 1, 0, 0);
    frame.rotate(rectangle.zRot, 0, 0, 1);

    // Each edge starts where the one before it ends, so that the dashes run around.
    struct Edge {
        float x, z, turn, length;
    };
    const float width = rectangle.width, length = rectangle.length;
    // With width 4 and length 2, turn 0 runs from (-2, -1) to (2, -1) in x and z, turn -90 goes on
    // to (2, 1), turn 180 to (-2, 1), and turn 90 closes the loop.
    const Edge edges[] = {
        {0, -length / 2, 0, width},
        {0, length / 2, 180, width},
        {width / 2, 0, -90, length},
        {-width / 2, 0, 90, length},
    };
    gl->glLineWidth(1);
    gl->glUniform1f(setup.programs.uniform(form.offset), setup.offset);
    for (const Edge &edge : edges) {
        QMatrix4x4 model = frame;
        model.translate(edge.x, 0, edge.z);
        model.rotate(edge.turn, 0, 1, 0);
        model.scale(edge.length, 1, 1);
        setPlace(gl, setup, form, model);
        drawLines(gl, setup.meshes.line);
    }
}

} // namespace

void drawFocusLine(Gl *gl, const FocusLineSetup &setup, const FocusLine &line)
{
    drawFocus(gl, setup, HIDDEN_LINES, line);
}

void drawFocusLineWire(Gl *gl, const FocusLineSetup &setup, const FocusLine &line)
{
    drawFocus(gl, setup, VISIBLE_LINES, line);
}

void drawCalibrationRectangle(Gl *gl, const FocusLineSetup &setup, const CalibrationRectangle &rectangle)
{
    drawRectangle(gl, setup, HIDDEN_LINES, rectangle);
}

void drawCalibrationRectangleWire(Gl *gl, const FocusLineSetup &setup, const CalibrationRectangle &rectangle)
{
    drawRectangle(gl, setup, VISIBLE_LINES, rectangle);
}

} // namespace Vis
