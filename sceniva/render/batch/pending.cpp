// The least of what isn't built yet: no item has a batch, no media server a picture. Whoever builds one takes
// it out of here.
#include "sceniva/render/batch/batch_factory.h"
#include "sceniva/render/batch/media_server_previews.h"

#include <qopengl.h>

std::unique_ptr<RenderBatch> createRenderBatch(const RenderObject &, MeshStore &, FixtureMeshCache &,
                                               BodyMeshCache &, ObjectUniformBlock &)
{
    return nullptr;
}

std::unique_ptr<RenderBatch> createHiddenModelBatch(const RenderObject &, ObjectUniformBlock &)
{
    return nullptr;
}

MediaServerPreviews::MediaServerPreviews() : placeholderFormat(GL_RGBA) {}
MediaServerPreviews::~MediaServerPreviews() = default;
void MediaServerPreviews::request(uint32_t) {}
void MediaServerPreviews::createRequested() {}
void MediaServerPreviews::refresh(QOpenGLFunctions_3_3_Core *) {}
uint32_t MediaServerPreviews::texture(uint32_t)
{
    return 0;
}
void MediaServerPreviews::releaseAll(QOpenGLFunctions_3_3_Core *) {}
