#pragma once

#include "media/src/render/layer/layer_geometry.h"
#include "media/src/render/gl/shader.h"
#include "media/src/render/gl/texture.h"

// A picture that lies exactly on the screen until its geometry moves it. What it leaves free of the screen
// then is black.
class Mask : public Shader
{
    Q_OBJECT

public:
    Mask(const LayerContext &context, const TextureFormat &format, bool nearest);

    void render(const QMatrix4x4 &matrix, SequenceNumber sequence) override;
    void setUniforms() override;

    UniformValue<bool> verticalFlip; // for pictures whose top row comes first
    UniformValue<bool> invertMask;
    Texture texture;
    LayerGeometry geometry;
};
