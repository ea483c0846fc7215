// Shaders made from the same files share one program.
#pragma once

class QOpenGLShaderProgram;

// A stage that doesn't compile is logged, and the program draws nothing.
QOpenGLShaderProgram *acquireShaderProgram(const char *vertexPath, const char *fragmentPath);
void releaseShaderProgram(QOpenGLShaderProgram *program); // the last user's call deletes it
