#pragma once

#include "sceniva/render/batch/render_batch.h"

// A form that shows an image or what a media server sends.
class ImageRenderBatch : public RenderBatch
{
public:
    MeshRange pictureRange;
    uint32_t mediaServer = 0; // 1 to 50; 0: none
    bool isPreview = false;
    QString imageName;

    ImageRenderBatch(ObjectUniformBlock &blocks, uint32_t itemId);
    std::unique_ptr<RenderBatch> clone() const override;
    void setMediaServer(uint32_t server);

    void updateFrame(ObjectUniformBlock &blocks, const RenderObject &item) override;
    void imageTexture(TextureStore &textures, MediaServerPreviews &previews) override;
    void draw(const BatchDrawing &drawing) override;
};
