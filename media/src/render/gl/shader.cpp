/*
 * Draws a mesh through a program that comes from the shared cache. buildMeshes() fills one buffer
 * with positions and another with texture coordinates, and sets how many vertices to draw;
 * render() then binds the program, pushes the matrix, calls setUniforms() and draws. OpenGL reads
 * both buffers with the same vertex index, so the two meshes need equal grids. render() draws in
 * whatever context is current, while the methods that load meshes switch to the layer's first.
 */
#include "media/src/render/gl/shader.h"

#include "media/src/base/layer_log.h"
#include "media/src/render/gl/gl_check.h"
#include "media/src/render/gl/render_context.h"
#include "media/src/render/gl/shader_program_cache.h"
#include "media/src/render/keystone/vertex_grid.h"

Shader::Shader(const LayerContext &context, const char *name, const char *vertexPath,
               const char *fragmentPath)
    : layer(LayerContext::copyNamed(context, name))
{
    initialiseOpenGL(*this, 4);
    program = acquireShaderProgram(vertexPath, fragmentPath);
    program->bind();
    matrixUniform = std::make_unique<UniformValue<QMatrix4x4>>(program, "matrix");
    glGenVertexArrays(1, &vertexArray);
    glGenBuffers(1, &positionBuffer);
    glGenBuffers(1, &textureBuffer);
    glCheckError(__FILE__, __LINE__, 190);
}

Shader::~Shader()
{
    // The buffers and the vertex array belong to the layer's context, which needn't be current
    // here.
    makeContextCurrent(layer);
    glDeleteBuffers(1, &positionBuffer);
    glDeleteBuffers(1, &textureBuffer);
    glDeleteVertexArrays(1, &vertexArray);
    releaseShaderProgram(program);
}

void Shader::render(const QMatrix4x4 &matrix, SequenceNumber)
{
    const bool drawn = isEnabled();
    if (Logger::isEnabled(LEVEL_RENDER))
        logPrintf(LEVEL_RENDER, layer.id, drawn ? "    %s rendering" : "    %s (skipping)", layer.name);
    if (!drawn)
        return;
    // The matrix and setUniforms() need the program bound, so they come between this and
    // release().
    program->bind();
    matrixUniform->value = matrix;
    matrixUniform->push();
    setUniforms();
    glBindVertexArray(vertexArray);
    glDrawArrays(primitive, 0, vertexCount);
    program->release();
    glCheckError(__FILE__, __LINE__, 200);
}

void Shader::setVertexMesh(const std::shared_ptr<VertexGrid> &mesh)
{
    vertexMesh = mesh;
    if (!textureMesh || (textureMesh->columns == mesh->columns && textureMesh->rows == mesh->rows)) {
        uploadVertexMesh();
        return;
    }
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Shader::setVertexMesh() vertex=%u, texture=%u, resizing tex", mesh->columns,
                   textureMesh->columns);
    // The -1 keeps the vertex mesh just stored. The texture mesh is made again to match its
    // columns, and both are loaded.
    buildMeshes(-1, textureAttribute, int(mesh->columns));
}

void Shader::uploadVertexMesh()
{
    makeContextCurrent(layer);
    bindPositionBuffer();
    const std::vector<float> &triangles = vertexMesh->triangles;
    // This overwrites storage that loadMesh() allocated and can't enlarge it, so the mesh has to
    // fit the last size loaded.
    glBufferSubData(GL_ARRAY_BUFFER, 0, GLsizeiptr(triangles.size() * sizeof(float)), triangles.data());
    setAttributeArray(positionAttribute, 2, 2, 0);
}

void Shader::resetVertexMesh()
{
    // A single cell, two triangles, lies flat over the whole screen.
    buildMeshes(positionAttribute, textureAttribute, 1);
}

void Shader::buildMeshes(int newPositionAttribute, int newTextureAttribute, int gridSize, unsigned extent)
{
    const float e = float(extent);
    if (newPositionAttribute != -1) {
        positionAttribute = newPositionAttribute;
        vertexMesh = std::make_shared<VertexGrid>(gridSize);
        vertexMesh->setRect(-e, -e, 2 * e, 2 * e);
    }
    textureAttribute = newTextureAttribute;
    textureMesh = std::make_unique<VertexGrid>(gridSize);
    // With an extent of 3 the positions run from -3 to 3 and the texture from -1 to 2, so the
    // screen's -1 to 1 still gets 0 to 1.
    textureMesh->setRect(0.5f - e / 2, 0.5f - e / 2, e, e);

    makeContextCurrent(layer);
    glBindVertexArray(vertexArray);
    loadMesh(positionBuffer, *vertexMesh, positionAttribute);
    loadMesh(textureBuffer, *textureMesh, textureAttribute);
    // Each cell is two triangles of three vertices: a grid of 8 x 8 draws 384.
    setDrawArrays(int(vertexMesh->columns * vertexMesh->rows * 6), GL_TRIANGLES);
    glCheckError(__FILE__, __LINE__, 210);
}

void Shader::loadMesh(GLuint buffer, const VertexGrid &mesh, int attribute)
{
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(mesh.triangles.size() * sizeof(float)), mesh.triangles.data(),
                 GL_DYNAMIC_DRAW);
    // The attribute remembers the buffer bound at this moment, and the bound vertex array stores
    // that, so both must be bound before.
    setAttributeArray(attribute, 2, 2, 0);
}

void Shader::bindPositionBuffer()
{
    glBindVertexArray(vertexArray);
    glBindBuffer(GL_ARRAY_BUFFER, positionBuffer);
}

void Shader::setAttributeArray(int attribute, int components, int strideFloats, int offsetFloats)
{
    glEnableVertexAttribArray(GLuint(attribute));
    // Stride and offset are counted in floats here and in bytes by OpenGL: a stride of 2 becomes
    // 8.
    glVertexAttribPointer(GLuint(attribute), components, GL_FLOAT, GL_FALSE,
                          GLsizei(strideFloats * sizeof(float)),
                          reinterpret_cast<const void *>(offsetFloats * sizeof(float)));
}

void Shader::setDrawArrays(int count, GLenum newPrimitive)
{
    // buildMeshes() sets these too, so other values have to be set after it.
    vertexCount = count;
    primitive = newPrimitive;
}
