// A keystone that several shaders draw through.
#pragma once

#include "media/src/render/keystone/keystone_mesh.h"
#include "media/src/render/keystone/mesh_user.h"

#include <QList>

class SharedKeystoneMesh : public KeystoneMesh
{
public:
    void setKeystone(float a, float b, float c, float d, float e, float f, float g, float h) override
    {
        KeystoneMesh::setKeystone(a, b, c, d, e, f, g, h);
        for (MeshUser *listener : listeners)
            listener->uploadVertexMesh();
    }

    // Listeners aren't owned. Remove them in reverse order of adding.
    void addListener(MeshUser *listener) { listeners.append(listener); }
    void removeLastListener()
    {
        if (!listeners.isEmpty())
            listeners.removeLast();
    }

private:
    QList<MeshUser *> listeners;
};
