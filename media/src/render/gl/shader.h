// The base of everything that the media server draws: a program, and the mesh that it is drawn through.
#pragma once

#include "media/src/base/layer_context.h"
#include "media/src/render/gl/enableable.h"
#include "media/src/render/keystone/mesh_user.h"
#include "media/src/render/gl/renderable.h"
#include "media/src/render/gl/uniform_value.h"

#include <QObject>
#include <QOpenGLFunctions_3_2_Core>
#include <memory>

class Shader : public QObject,
               public virtual Enableable,
               public virtual Renderable,
               public MeshUser,
               protected QOpenGLFunctions_3_2_Core
{
    Q_OBJECT
    Q_INTERFACES(Renderable)

public:
    ~Shader() override;

    // Draws nothing while it is disabled, as it is at first.
    void render(const QMatrix4x4 &matrix, SequenceNumber sequence) override;
    virtual void setUniforms() = 0; // also binds the textures

    void setEnabled(bool on) override { enabled = on; }
    bool isEnabled() const override { return enabled; }

    void setVertexMesh(const std::shared_ptr<VertexGrid> &mesh) override;
    void uploadVertexMesh() override;
    void resetVertexMesh() override;

protected:
    // Needs the layer's OpenGL context to be current. The program stays bound, so that the derived class can
    // look up its uniforms; that releases it.
    Shader(const LayerContext &context, const char *name, const char *vertexPath, const char *fragmentPath);

    // Both meshes of gridSize x gridSize cells, `extent` times as wide and high as the screen. The texture
    // still lies exactly on the screen. Without a position attribute the vertex mesh stays as it is.
    void buildMeshes(int newPositionAttribute, int newTextureAttribute, int gridSize, unsigned extent = 1);
    // Tells where the attribute stands in the bound buffer.
    void setAttributeArray(int attribute, int components, int strideFloats, int offsetFloats);
    void setDrawArrays(int count, GLenum newPrimitive);
    void bindPositionBuffer();

    LayerContext layer;
    QOpenGLShaderProgram *program;

private:
    void loadMesh(GLuint buffer, const VertexGrid &mesh, int attribute);

    std::unique_ptr<UniformValue<QMatrix4x4>> matrixUniform;
    GLuint vertexArray = 0;
    GLuint positionBuffer = 0;
    GLuint textureBuffer = 0;
    bool enabled = false;
    std::shared_ptr<VertexGrid> vertexMesh;
    std::unique_ptr<VertexGrid> textureMesh;
    int positionAttribute = -1;
    int textureAttribute = -1;
    int vertexCount = 0;
    GLenum primitive = GL_TRIANGLES;
};
