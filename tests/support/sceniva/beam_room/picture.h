// Draws the stage and one beam with the shader programs, pass by pass, without rooms, shows or threads.
#pragma once

#include "sceniva/render/cross_section.h"
#include "sceniva/render/shaders/shader_programs.h"
#include "sceniva/render/textures/texture_array.h"
#include "tests/support/sceniva/beam_room/beam.h"
#include "tests/support/sceniva/beam_room/stage.h"
#include "tests/support/sceniva/beam_room/targets.h"

#include <QImage>
#include <array>

// Turns a hand-built scene and a set of options into a QImage. A drawing call first writes
// matrices and uniform records, then fills the object targets, lights them into the scene target,
// adds the lens and the beam, and merges everything into the output that is read back. The targets
// are made once for a fixed size and passed from pass to pass, so each step relies on what the
// step before left in them. The OpenGL context must be current for construction, drawing and
// destruction.
struct BeamPictureOptions {
    bool shadows = true;
    // Has an effect only while shadows and projection are both on, because only the choice of the
    // projection program looks at it.
    bool smoothShadows = true;
    // The beam in the air, drawn into the light target. The projection is the beam's light on
    // surfaces and goes into the scene target, so either can be switched off alone.
    bool haze = true;
    bool projection = true;
    float workLight = 0.25f;
    float brightness = 40; // of the beams
    float samples = 12;
    QVector3D eye{0.8f, 2.2f, 10.5f};
    QVector3D lookAt{0.2f, 2.3f, 0};
    float fieldOfView = 30; // vertical, degrees
};

class BeamPicture
{
public:
    // In the initialisers gl means the parameter, as the member of that name is set later. Members
    // are built in the order of their declaration, so beams must stay declared before beam, which
    // is constructed from it.
    BeamPicture(Gl *gl, QSize size)
        : stage(alignment(gl)), beams(sizeof(BeamBlock), alignment(gl)),
          images(sizeof(CrossSectionBlock), alignment(gl)), beam(beams), gl(gl), size(size)
    {
        programs.buildPrograms(gl);
        textures.destroyTextures(gl); // queues the images that come with the program
        textures.loadPendingTextures(gl);
        // The first image record holds the identity matrix, an unturned image. Records made by
        // gobo() come after it.
        images.block<CrossSectionBlock>(images.append()).mvpMatrix = QMatrix4x4();
        makeTargets();
        makeNoise();
        gl->glGenVertexArrays(1, &vertexArray);
        gl->glGenBuffers(BUFFER_COUNT, buffers);
    }
    ~BeamPicture()
    {
        stage.meshes.destroyBuffers();
        lensArray.destroy(gl);
        textures.destroyTextures(gl);
        programs.deletePrograms(gl);
    }

    Stage stage;
    ShaderPrograms programs;
    TextureStore textures;
    ObjectUniformBlock beams, images;
    BeamRecord beam;
    // Read again at each upload(), so a change between two drawings shows in the next one.
    BeamShape shape;

    // A gobo that is turned by some degrees.
    BeamGobo gobo(uint32_t texture, float degrees = 0)
    {
        // The turn lives in an image record of its own, and the gobo carries that record's index.
        // The record reaches the GPU with the next upload(), so no separate transfer is needed
        // here.
        QMatrix4x4 turn;
        turn.rotate(degrees, 0, 0, 1);
        const uint32_t index = images.append();
        images.block<CrossSectionBlock>(index).mvpMatrix = turn;
        return {texture, index};
    }

    QImage draw(const BeamPictureOptions &options)
    {
        // A core profile draws only with a vertex array bound, and loadMeshes() stores the
        // attribute layout in the one that is bound here.
        gl->glBindVertexArray(vertexArray);
        if (!stage.meshes.uploaded) {
            loadMeshes(gl, stage.meshes);
        }
        // Must come before the passes: it fills the uniform buffers and sets viewProjection, which
        // the lens pass and pixelOf() read.
        upload(options);
        drawObjects(options);
        drawLens();
        drawBeam(options);
        compose();
        gl->glBindVertexArray(0);
        return read();
    }

    // The outlines of all objects and of the beam.
    QImage drawWire(const BeamPictureOptions &options)
    {
        gl->glBindVertexArray(vertexArray);
        if (!stage.meshes.uploaded) {
            loadMeshes(gl, stage.meshes);
        }
        upload(options);
        // This framebuffer has no depth attachment, so nearer objects don't hide the edges behind
        // them.
        gl->glBindFramebuffer(GL_FRAMEBUFFER, outputFbo);
        gl->glViewport(0, 0, size.width(), size.height());
        const float black[4] = {0, 0, 0, 1};
        gl->glClearBufferfv(GL_COLOR, 0, black);
        programs.useProgram(gl, PROGRAM_OBJECT_WIRE);
        for (const StageObject &object : stage.objects) {
            bindObject(object);
            drawEdges(object.mesh);
        }
        gl->glEnable(GL_BLEND);
        // Adds the source as it is and dims what lies below by the source's alpha, which suits
        // colours already multiplied by their alpha.
        gl->glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
        programs.useProgram(gl, PROGRAM_BEAM_WIRE);
        // Offset 0 is the first beam record, which is enough because one beam is drawn.
        gl->glBindBufferRange(GL_UNIFORM_BUFFER, BINDING_BEAM, buffers[BEAMS], 0, sizeof(BeamBlock));
        drawEdges(stage.meshes.nonagonPrism);
        gl->glDisable(GL_BLEND);
        return read();
    }

    // Where a point of the room lies in the last picture.
    QPoint pixelOf(const QVector3D &point) const { return pixelOfPoint(point, viewProjection, size); }

    // The beam's cross-section alone.
    QImage drawCrossSection()
    {
        gl->glBindVertexArray(vertexArray);
        if (!stage.meshes.uploaded) {
            loadMeshes(gl, stage.meshes);
        }
        upload({});
        // Painting alternates between two textures, and the returned name tells which one holds
        // the finished image.
        const uint32_t texture = paintCrossSection();
        // The attachment numbers follow the list given to makeFramebuffer() for crossSectionFbo:
        // crossSections[0] is attachment 0 and crossSections[1] is attachment 1. A new order there
        // needs a change here.
        gl->glReadBuffer(texture == crossSections[0] ? GL_COLOR_ATTACHMENT0 : GL_COLOR_ATTACHMENT1);
        return pixels({CROSS_SECTION_SIZE, CROSS_SECTION_SIZE});
    }

private:
    // Indexes into buffers. BUFFER_COUNT must stay last, since it gives the array's length and the
    // number of names to generate.
    enum Buffer { OBJECTS, BEAMS, IMAGES, STATIC_BEAM, STATIC_OBJECT, BUFFER_COUNT };

    // glBindBufferRange() takes only offsets that are multiples of this value. With 256, for
    // example, records of 300 bytes must start 512 bytes apart. The method is static because the
    // constructor's initialisers call it before the object is complete.
    static size_t alignment(Gl *gl)
    {
        GLint bytes = 0;
        gl->glGetIntegerv(GL_UNIFORM_BUFFER_OFFSET_ALIGNMENT, &bytes);
        return size_t(bytes);
    }

    void makeTargets()
    {
        // Shared by the object and the lens framebuffer, so that objects in front of the lens hide
        // it. The smoothing pass later reads it as a texture.
        depth = makeTexture(gl, GL_DEPTH_COMPONENT32, size);
        selectIds = makeTexture(gl, GL_RGBA8UI, size);
        colours = makeTexture(gl, GL_RGBA8, size);
        normals = makeTexture(gl, GL_RG16F, size);
        positions = makeTexture(gl, GL_RGBA32F, size);
        scene = makeTexture(gl, GL_RGB16F, size);
        smooth = makeTexture(gl, GL_RGBA8, size);
        lenses = makeTexture(gl, GL_RGBA8, size, GL_LINEAR);
        light = makeTexture(gl, GL_RGBA16F, size);
        output = makeTexture(gl, GL_RGBA8, size);
        // A square with half the longer side of the picture: 640 by 480 gives 320 by 320.
        shadowSize = QSize(1, 1) * (std::max(size.width(), size.height()) / 2);
        shadowMap = makeTexture(gl, GL_DEPTH_COMPONENT32, shadowSize);
        // Acts on shadowMap, which makeTexture() has left bound. A lookup then returns a
        // comparison instead of a depth: with GL_LESS it passes where the reference is nearer to
        // the light than the stored depth.
        gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
        gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC, GL_LESS);

        // The order of the list sets the attachment numbers. drawObjects() clears by these
        // numbers: 0 for ids, 1 for colours, 3 for positions.
        objectFbo = makeFramebuffer(gl, {selectIds, colours, normals, positions}, depth);
        sceneFbo = makeFramebuffer(gl, {scene});
        smoothFbo = makeFramebuffer(gl, {smooth});
        // Shares ids, colours and depth with objectFbo, so the lens is drawn into the same records
        // of the picture as the objects. Only the lenses target is its own.
        lensFbo = makeFramebuffer(gl, {lenses, selectIds, colours}, depth);
        lightFbo = makeFramebuffer(gl, {light});
        outputFbo = makeFramebuffer(gl, {output});
        shadowFbo = makeFramebuffer(gl, {}, shadowMap);
        const QSize crossSection(CROSS_SECTION_SIZE, CROSS_SECTION_SIZE);
        for (uint32_t &texture : crossSections) {
            texture = makeTexture(gl, GL_RGBA8, crossSection, GL_LINEAR);
        }
        crossSectionFbo = makeFramebuffer(gl, {crossSections[0], crossSections[1]});
        // makeFramebuffer() has left crossSectionFbo bound, so this clears both cross-section
        // textures, whose contents are undefined until then.
        gl->glClear(GL_COLOR_BUFFER_BIT);

        // compose() must pass the same halved size to blur(), which takes its viewport and texel
        // steps from it.
        const QSize half = size / 2;
        for (int i = 0; i < 2; i++) {
            blurred[i] = makeTexture(gl, GL_RGBA16F, size, GL_LINEAR);
            blurFbo[i] = makeFramebuffer(gl, {blurred[i]});
            glow[i] = makeTexture(gl, GL_RGBA8, half, GL_LINEAR);
            glowFbo[i] = makeFramebuffer(gl, {glow[i]});
        }
        lensArray.create(gl, GL_RGBA);
        loadBeamTextureLayers(gl, lensArray);
    }

    void makeNoise()
    {
        std::vector<uint8_t> noise(128 * 128 * 8 * 4);
        for (uint8_t &value : noise) {
            // Where RAND_MAX is 2147483647, the quotient runs from 0 to 255 and fills a byte.
            value = uint8_t(std::rand() / 8421504);
        }
        gl->glGenTextures(1, &noiseTexture);
        gl->glBindTexture(GL_TEXTURE_3D, noiseTexture);
        // The default minifying filter expects mipmaps. With level 0 alone the texture would be
        // incomplete and could not be sampled.
        gl->glTexParameteri(GL_TEXTURE_3D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        gl->glTexImage3D(GL_TEXTURE_3D, 0, GL_RGBA, 128, 128, 8, 0, GL_RGBA, GL_BYTE, noise.data());
    }

    // glBufferData() makes new storage each time, so the buffer follows a record count that has
    // grown since the last drawing.
    void uploadBuffer(Buffer buffer, const void *data, size_t bytes)
    {
        gl->glBindBuffer(GL_UNIFORM_BUFFER, buffers[buffer]);
        gl->glBufferData(GL_UNIFORM_BUFFER, GLsizeiptr(bytes), data, GL_STATIC_DRAW);
    }

    void upload(const BeamPictureOptions &options)
    {
        QMatrix4x4 view, projection, wide;
        view.lookAt(options.eye, options.lookAt, {0, 1, 0});
        const float aspect = float(size.width()) / float(size.height());
        projection.perspective(options.fieldOfView, aspect, 0.5f, 40);
        // The same view with a much deeper range, 0.05 to 200 instead of 0.5 to 40, so that the
        // beam's volume is not cut off where objects would be.
        wide.perspective(options.fieldOfView, aspect, 0.05f, 200);
        viewProjection = projection * view;

        for (const StageObject &object : stage.objects) {
            auto &block = stage.blocks.block<ObjectBlock>(object.block);
            // The constructor of QMatrix4x4 reads its values row by row, but the block stores
            // columns. The result is therefore the transpose, and the two lines below turn it
            // back.
            const QMatrix4x4 model(block.modelMatrix.columns);
            block.mvMatrix = view * model.transposed();
            block.mvpMatrix = viewProjection * model.transposed();
        }
        // Runs before the buffers are filled, because it writes the beam's block and also the
        // light matrix that the shadow pass uses.
        placeBeam(shape, options.eye, Stage::DEPTH, beam, beams.block<BeamBlock>(beam.beamBlock));

        StaticBeamBlock camera;
        camera.cameraPos = QVector4D(options.eye, 0.3f);
        camera.vpMatrix = viewProjection;
        camera.beamVpMatrix = wide * view;
        QMatrix4x4 turn = view;
        // Removes the camera's translation and leaves the pure rotation, as is needed for
        // directions.
        turn.setColumn(3, {0, 0, 0, 1});
        camera.viewRotMatrix = turn;
        camera.nearPlanePos = QVector4D(options.eye, options.brightness);
        // The reciprocals scale pixel coordinates to the range 0 to 1: at a width of 640, pixel
        // 320 becomes 0.5.
        camera.viewPortFactor = {1.0f / float(size.width()), 1.0f / float(size.height()), options.samples,
                                 999};
        // Read as normal and distance, the planes lie at z = -4.11 and y = -0.11. The wall box
        // ends at z = -4.1 and the floor box at y = -0.1, so each plane is one centimetre behind
        // its box. The numbers must follow Stage::addRoom().
        const StaticObjectBlock planes{{0, 0, 1, 0.5f * Stage::DEPTH + 0.11f}, {0, 1, 0, 0.11f}};

        uploadBuffer(OBJECTS, stage.blocks.bytes.data(), stage.blocks.bytes.size());
        uploadBuffer(BEAMS, beams.bytes.data(), beams.bytes.size());
        uploadBuffer(IMAGES, images.bytes.data(), images.bytes.size());
        uploadBuffer(STATIC_BEAM, &camera, sizeof camera);
        uploadBuffer(STATIC_OBJECT, &planes, sizeof planes);
        gl->glBindBufferBase(GL_UNIFORM_BUFFER, BINDING_STATIC_BEAM, buffers[STATIC_BEAM]);
        gl->glBindBufferBase(GL_UNIFORM_BUFFER, BINDING_STATIC_OBJECT, buffers[STATIC_OBJECT]);
    }

    // Goes back to unit 0 afterwards, because makeTexture() and the object loop bind without
    // choosing a unit.
    void bindTexture(int unit, uint32_t texture, uint32_t target = GL_TEXTURE_2D)
    {
        gl->glActiveTexture(GL_TEXTURE0 + uint32_t(unit));
        gl->glBindTexture(target, texture);
        gl->glActiveTexture(GL_TEXTURE0);
    }

    // With an element buffer in the vertex array, the pointer argument is a byte offset into that
    // buffer and not an address.
    void drawMesh(const MeshRange &mesh, uint32_t mode = GL_TRIANGLES)
    {
        gl->glDrawElements(mode, GLsizei(mesh.indexCount), GL_UNSIGNED_INT,
                           reinterpret_cast<const void *>(mesh.indexOffset));
    }

    void drawEdges(const MeshRange &mesh)
    {
        gl->glDrawElements(GL_LINES, GLsizei(mesh.edgeCount), GL_UNSIGNED_INT,
                           reinterpret_cast<const void *>(mesh.edgeOffset));
    }

    // A pass over the whole target.
    void pass(uint32_t framebuffer, int program)
    {
        // Sets no viewport, so the caller must have set one that fits the target. Uniforms may be
        // set beforehand, since a program keeps their values when it is made current again.
        gl->glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        programs.useProgram(gl, program);
        drawMesh(stage.meshes.quad, GL_TRIANGLE_STRIP);
    }

    // The block index times the stride gives the offset: index 2 with a stride of 512 starts at
    // byte 1024.
    void bindObject(const StageObject &object)
    {
        gl->glBindBufferRange(GL_UNIFORM_BUFFER, BINDING_OBJECT, buffers[OBJECTS],
                              GLintptr(object.block) * stage.blocks.recordStride, sizeof(ObjectBlock));
    }

    void drawObjects(const BeamPictureOptions &options)
    {
        gl->glViewport(0, 0, size.width(), size.height());
        gl->glDisable(GL_BLEND);
        gl->glEnable(GL_CULL_FACE);
        gl->glCullFace(GL_BACK);
        gl->glEnable(GL_DEPTH_TEST);
        // Clearing depth obeys the depth mask, and an earlier picture leaves the mask off. Without
        // this line the old depths would stay.
        gl->glDepthMask(GL_TRUE);
        gl->glDepthFunc(GL_LEQUAL);
        gl->glBindFramebuffer(GL_FRAMEBUFFER, objectFbo);
        const float one = 1, black[4] = {}, away[4] = {0, 0, -999, 0};
        const uint32_t nothing[4] = {};
        gl->glClearBufferfv(GL_DEPTH, 0, &one);
        // The ids are unsigned integers, and such an attachment must be cleared with the unsigned
        // variant of the call.
        gl->glClearBufferuiv(GL_COLOR, 0, nothing);
        gl->glClearBufferfv(GL_COLOR, 1, black);
        // Pixels without an object get a position far behind the room instead of one at the
        // origin.
        gl->glClearBufferfv(GL_COLOR, 3, away);
        programs.useProgram(gl, PROGRAM_OBJECT);
        for (const StageObject &object : stage.objects) {
            bindObject(object);
            gl->glBindTexture(GL_TEXTURE_2D, textures.texture(object.mesh.textureId, gl));
            drawMesh(object.mesh);
        }

        gl->glDisable(GL_DEPTH_TEST);
        gl->glDisable(GL_CULL_FACE);
        bindTexture(3, colours);
        bindTexture(6, normals);
        // glUniform calls act on the current program, so it must be chosen before the intensity is
        // set, although pass() chooses it again.
        programs.useProgram(gl, PROGRAM_OBJECT_SHADING);
        gl->glUniform1f(programs.uniform(UNIFORM_SHADING_INTENSITY), options.workLight);
        pass(sceneFbo, PROGRAM_OBJECT_SHADING);
    }

    void drawLens()
    {
        gl->glEnable(GL_DEPTH_TEST);
        gl->glBindFramebuffer(GL_FRAMEBUFFER, lensFbo);
        const float black[4] = {};
        // Cleared even when there is no lens, because compose() blurs and merges this target in
        // every picture. Ids and colours keep what the objects have drawn.
        gl->glClearBufferfv(GL_COLOR, 0, black);
        if (stage.lens.indexCount) {
            gl->glEnable(GL_POLYGON_OFFSET_FILL);
            // Moves the lens towards the viewer by the smallest step of the depth buffer, so that
            // it wins over a surface at the same depth.
            gl->glPolygonOffset(0, -1);
            programs.useProgram(gl, PROGRAM_LENS);
            // No model matrix is needed: Stage::addSpot() builds the lens with its placement
            // already in the vertices.
            gl->glUniformMatrix4fv(programs.uniform(UNIFORM_LENS_MVP), 1, GL_FALSE,
                                   viewProjection.constData());
            gl->glUniform1f(programs.uniform(UNIFORM_LENS_GOBO), 0);
            gl->glUniform4f(programs.uniform(UNIFORM_LENS_COLOUR), 1, 1, 1, 1);
            gl->glUniform4ui(programs.uniform(UNIFORM_LENS_SELECT_ID), 0, 1, 0, 0);
            bindTexture(0, lensArray.texture(), GL_TEXTURE_2D_ARRAY);
            drawMesh(stage.lens);
            gl->glDisable(GL_POLYGON_OFFSET_FILL);
        }
        gl->glDisable(GL_DEPTH_TEST);
        // From here on the depth is only read. drawShadowMap() turns writing on for its own target
        // and off again.
        gl->glDepthMask(GL_FALSE);
    }

    uint32_t paintCrossSection()
    {
        gl->glDisable(GL_DEPTH_TEST);
        return renderCrossSection(gl,
                                  {programs,
                                   textures,
                                   crossSectionFbo,
                                   {crossSections[0], crossSections[1]},
                                   buffers[BEAMS],
                                   beams.recordStride,
                                   buffers[IMAGES],
                                   images.recordStride,
                                   stage.meshes.disc,
                                   stage.meshes.quad},
                                  beam);
    }

    // Draws the objects as the light sees them, depth alone. Fixtures are left out, since the
    // housing around the light would otherwise throw its shadow on the beam.
    void drawShadowMap()
    {
        gl->glEnable(GL_DEPTH_TEST);
        gl->glDepthMask(GL_TRUE);
        gl->glBindFramebuffer(GL_FRAMEBUFFER, shadowFbo);
        gl->glViewport(0, 0, shadowSize.width(), shadowSize.height());
        const float one = 1;
        gl->glClearBufferfv(GL_DEPTH, 0, &one);
        programs.useProgram(gl, PROGRAM_SHADOW_MAP);
        gl->glUniformMatrix4fv(programs.uniform(UNIFORM_SHADOW_MAP_VP), 1, GL_FALSE,
                               beam.lightVpMatrix.constData());
        for (const StageObject &object : stage.objects) {
            if (!stage.blocks.block<ObjectBlock>(object.block).isFixture) {
                bindObject(object);
                drawMesh(object.mesh);
            }
        }
        gl->glDisable(GL_DEPTH_TEST);
        gl->glDepthMask(GL_FALSE);
    }

    void drawBeam(const BeamPictureOptions &options)
    {
        gl->glBindFramebuffer(GL_FRAMEBUFFER, lightFbo);
        const float black[4] = {};
        gl->glClearBufferfv(GL_COLOR, 0, black);
        // With culling, a closed convex prism covers a pixel once instead of with both its near
        // and far side.
        gl->glEnable(GL_CULL_FACE);
        const uint32_t crossSection = paintCrossSection();
        if (options.shadows) {
            drawShadowMap();
        }
        // The cross-section and the shadow map have sizes of their own, so the viewport has to
        // return to the picture's.
        gl->glViewport(0, 0, size.width(), size.height());
        gl->glBindBufferRange(GL_UNIFORM_BUFFER, BINDING_BEAM, buffers[BEAMS], 0, sizeof(BeamBlock));
        bindTexture(0, crossSection);
        bindTexture(1, shadowMap);
        bindTexture(2, positions);
        bindTexture(5, noiseTexture, GL_TEXTURE_3D);
        if (options.projection) {
            gl->glBindFramebuffer(GL_FRAMEBUFFER, sceneFbo);
            // Without shadows smoothShadows is ignored. With shadows it picks between the smooth
            // and the plain shadow program.
            programs.useProgram(gl, !options.shadows        ? PROGRAM_PROJECTION
                                    : options.smoothShadows ? PROGRAM_PROJECTION_SMOOTH_SHADOWS
                                                            : PROGRAM_PROJECTION_SHADOWS);
            // Keeps the parts of the prism beyond the near and far planes by clamping their depth.
            // Clipped away, they would leave holes in the projected light.
            gl->glEnable(GL_DEPTH_CLAMP);
            drawMesh(stage.meshes.nonagonPrismInward);
            gl->glDisable(GL_DEPTH_CLAMP);
        }
        // When haze is off the light target stays black with alpha 0, and the merge in compose()
        // changes no colour.
        if (options.haze) {
            gl->glBindFramebuffer(GL_FRAMEBUFFER, lightFbo);
            programs.useProgram(gl, options.shadows ? PROGRAM_BEAM_SHADOWS : PROGRAM_BEAM);
            drawMesh(stage.meshes.nonagonPrismInward);
        }
        gl->glDisable(GL_CULL_FACE);
        gl->glDisable(GL_BLEND);
    }

    // Alternates between two targets, so that a pass never reads the texture it writes. Two
    // iterations make four passes into targets 0, 1, 0, 1, and targets[1] is returned; with no
    // iteration the source itself comes back.
    uint32_t blur(uint32_t source, QSize sourceSize, const uint32_t *targets, const uint32_t *framebuffers,
                  QSize targetSize, int iterations)
    {
        gl->glViewport(0, 0, targetSize.width(), targetSize.height());
        programs.useProgram(gl, PROGRAM_BLUR);
        QSize from = sourceSize;
        for (int i = 0; i < 2 * iterations; i++) {
            gl->glUniform2f(programs.blurTexOffset, 1.0f / float(from.width()), 1.0f / float(from.height()));
            gl->glUniform1i(programs.blurHorizontal, i % 2);
            bindTexture(0, source);
            pass(framebuffers[i % 2], PROGRAM_BLUR);
            source = targets[i % 2];
            // Only the first pass samples the source at its own size. Later ones sample a target,
            // so the texel step must follow.
            from = targetSize;
        }
        gl->glViewport(0, 0, size.width(), size.height());
        return source;
    }

    void compose()
    {
        const uint32_t lensGlow = blur(lenses, size, glow, glowFbo, size / 2, 2);
        // The scene already contains the projected beam, so its light takes part in the smoothing
        // of edges.
        bindTexture(0, scene);
        bindTexture(4, depth);
        bindTexture(6, normals);
        pass(smoothFbo, PROGRAM_SMOOTH_EDGES);
        bindTexture(0, lensGlow);
        bindTexture(1, lenses);
        bindTexture(2, smooth);
        pass(outputFbo, PROGRAM_LENS_MERGE);

        // Blurred before blending is switched on, because the blur passes must replace their
        // targets.
        const uint32_t softLight = blur(light, size, blurred, blurFbo, size, 1);
        gl->glEnable(GL_BLEND);
        // Colour is added over a picture dimmed by the beam's alpha, while the output's alpha is
        // replaced by the beam's.
        gl->glBlendFuncSeparate(GL_ONE, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ZERO);
        bindTexture(0, softLight);
        pass(outputFbo, PROGRAM_BEAM_MERGE);
        gl->glDisable(GL_BLEND);
    }

    QImage read()
    {
        gl->glBindFramebuffer(GL_FRAMEBUFFER, outputFbo);
        gl->glReadBuffer(GL_COLOR_ATTACHMENT0);
        return pixels(size).convertToFormat(QImage::Format_RGBX8888); // the alpha holds the beams' strength
    }

    // Reads whatever framebuffer and read buffer are selected, so the caller chooses them first.
    // OpenGL delivers the bottom row first and QImage starts at the top, hence the flip.
    QImage pixels(QSize area)
    {
        QImage image(area, QImage::Format_RGBA8888);
        gl->glReadPixels(0, 0, area.width(), area.height(), GL_RGBA, GL_UNSIGNED_BYTE, image.bits());
        return image.mirrored();
    }

    Gl *gl;
    QSize size, shadowSize;
    // Belongs to the last upload(), so pixelOf() is meaningful only after a drawing.
    QMatrix4x4 viewProjection;
    uint32_t vertexArray = 0;
    uint32_t buffers[BUFFER_COUNT] = {};
    uint32_t depth, selectIds, colours, normals, positions, scene, smooth, lenses, light, output, shadowMap;
    uint32_t crossSections[2], blurred[2], glow[2], noiseTexture;
    uint32_t objectFbo, sceneFbo, smoothFbo, lensFbo, lightFbo, outputFbo, shadowFbo, crossSectionFbo,
        blurFbo[2], glowFbo[2];
    TextureArray lensArray{LENS_LAYERS, {LENS_IMAGE_SIZE, LENS_IMAGE_SIZE}};
};
