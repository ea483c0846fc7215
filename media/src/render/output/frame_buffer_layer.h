#pragma once

#include "media/src/base/time_source.h"
#include "media/src/render/layer/blend.h"
#include "media/src/render/layer/effect_uniforms.h"
#include "media/src/render/output/render_target.h"
#include "media/src/render/gl/shader.h"
#include "media/src/render/gl/texture.h"

#include <QSize>
#include <QString>

class QOpenGLFramebufferObject;

// A picture that others draw into, and that is drawn in its turn: all layers together, and the output with
// its colours and its dimmer.
class FrameBufferLayer : public Shader, public RenderTarget
{
    Q_OBJECT
    Q_INTERFACES(RenderTarget)

public:
    FrameBufferLayer(const LayerContext &context, QSize size);
    ~FrameBufferLayer() override;

    void createFramebuffer(QSize size); // in place of the old one
    QOpenGLFramebufferObject *framebuffer() const { return frameBuffer.get(); }

    void prepare() override;
    void finish() override;
    const LayerContext &context() const override { return layer; }

    void render(const QMatrix4x4 &matrix, SequenceNumber sequence) override;
    void setUniforms() override;

    void setColourEffect(int effect, int param1, int param2, int param3, float red, float green, float blue);
    void setOutputIntensity(float value);
    void setPhysicalEffect(int effect, int p1, int p2, int p3);
    void saveNextImage(const QString &path); // in the format of its suffix

public slots:
    void tickPhysicalEffect(TimeSource::TimeMs time);

signals:
    void playbackStatus(LayerIndex index, const PlaybackStatus &status, float intensity);

private:
    void saveImage();

    EffectUniforms effects;
    UniformValue<float> outputIntensity;
    UniformValue<float> proj;
    Blend blend;
    std::unique_ptr<QOpenGLFramebufferObject> frameBuffer;
    std::unique_ptr<Texture> frameTexture;
    QString snapshotPath;
    bool snapshotPending = false;
};
