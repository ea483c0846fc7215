/*
 * Draws a form and then, over part of it, an image file or the preview of a media server.
 * imageTexture only asks for the picture; draw looks its texture up each time and can find none.
 * Once a media server is set, its preview takes the place of the image.
 */
#include "sceniva/render/batch/image_render_batch.h"

#include "sceniva/render/batch/media_server_previews.h"
#include "sceniva/render/textures/texture_store.h"

#include <QOpenGLFunctions_3_3_Core>

ImageRenderBatch::ImageRenderBatch(ObjectUniformBlock &blocks, uint32_t itemId)
    : RenderBatch(blocks, itemId, false)
{
    pictureRange.textureId = TEXTURE_GREY60;
}

std::unique_ptr<RenderBatch> ImageRenderBatch::clone() const
{
    return std::make_unique<ImageRenderBatch>(*this);
}

void ImageRenderBatch::setMediaServer(uint32_t server)
{
    mediaServer = server;
    isPreview = true;
}

void ImageRenderBatch::imageTexture(TextureStore &textures, MediaServerPreviews &previews)
{
    if (!imageName.isEmpty()) {
        pictureRange.textureId = textures.requestTexture(imageName);
    }
    // Asked for even if there is an image name too, since draw picks the preview whenever
    // isPreview is set.
    if (mediaServer) {
        previews.request(mediaServer);
    }
}

// A screen that shows a media server glows by itself.
void ImageRenderBatch::updateFrame(ObjectUniformBlock &blocks, const RenderObject &item)
{
    // The base class goes first, so that the colour written below stays.
    RenderBatch::updateFrame(blocks, item);
    if (pictureRange.indexOffset && isPreview) {
        blocks.block<ObjectBlock>(recordIndex).attachColour = {1, 1, 1, 1};
    }
}

void ImageRenderBatch::draw(const BatchDrawing &drawing)
{
    RenderBatch::draw(drawing);
    if (!pictureRange.indexOffset) {
        return;
    }
    // The preview is looked up by server number, the image by the texture id that imageTexture
    // stored.
    const uint32_t texture = isPreview ? drawing.previews.texture(mediaServer)
                                       : drawing.textures.texture(pictureRange.textureId, drawing.gl);
    if (texture) { // without a texture the surface stays blank
        drawing.gl->glBindTexture(GL_TEXTURE_2D, texture);
        drawTriangles(drawing, pictureRange);
    }
}
