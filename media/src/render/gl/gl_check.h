// Reports of OpenGL. They are logged and never stop the drawing.
#pragma once

#include <QtGui/qopengl.h>

class QAbstractOpenGLFunctions;

// Empties OpenGL's queue of errors into the log and returns GL_NO_ERROR, or the error at which it gave up.
// The check id stands in the log and belongs to one call alone; the source line is for whoever debugs.
GLenum glCheckError(const char *sourceFile, int line, unsigned checkId);
GLenum glCheckErrorWarn(const char *sourceFile, int line, unsigned checkId);
const char *glErrorName(GLenum code);

// Whether the current context is lost: it then reports errors without end.
bool glContextBroken();

// Ends the program when the driver lacks what all drawing needs. The number tells the log which class asked.
void initialiseOpenGL(QAbstractOpenGLFunctions &functions, int number);
