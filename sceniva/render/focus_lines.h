// Lines with moving dashes over the room: where heads are being focused, and the rectangle that fixture
// positions are calibrated with.
#pragma once

#include <QMatrix4x4>
#include <QSize>
#include <QVector3D>

class MeshStore;
class QOpenGLFunctions_3_3_Core;
class ShaderPrograms;
class TextureStore;

namespace Vis
{

// Both are members of the frame's RenderData.
struct FocusLine {
    bool active = false;
    QVector3D position;
    float yRot = 0; // degrees
    float zRot = 0;
    float length = 5;
    bool isLine = true; // else a cross of the three axes
};

struct CalibrationRectangle {
    bool active = false;
    QVector3D position;
    float xRot = 0; // degrees
    float yRot = 0;
    float zRot = 0;
    float width = 5;  // along its own x
    float length = 5; // along its own z
};

// Resources of the renderer. The program of the form has to be in use, and the vertex array bound.
struct FocusLineSetup {
    const ShaderPrograms &programs;
    TextureStore &textures;
    const MeshStore &meshes;
    QMatrix4x4 vpMatrix;
    QSize viewSize;
    float offset; // grows with time; the dashes follow it
};

// Hidden behind objects, with PROGRAM_LINE and the depth texture on unit 4.
void drawFocusLine(QOpenGLFunctions_3_3_Core *gl, const FocusLineSetup &setup, const FocusLine &line);
void drawCalibrationRectangle(QOpenGLFunctions_3_3_Core *gl, const FocusLineSetup &setup,
                              const CalibrationRectangle &rectangle);

// Always visible, with PROGRAM_WIRE_LINE.
void drawFocusLineWire(QOpenGLFunctions_3_3_Core *gl, const FocusLineSetup &setup, const FocusLine &line);
void drawCalibrationRectangleWire(QOpenGLFunctions_3_3_Core *gl, const FocusLineSetup &setup,
                                  const CalibrationRectangle &rectangle);

} // namespace Vis
