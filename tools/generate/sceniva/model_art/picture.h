// Pictures of a model, to judge it by.
#pragma once

#include "sceniva/scene/models/model_data.h"
#include "tools/generate/sceniva/model_art/raster.h"

#include <QImage>
#include <QPainter>

// From a visitor's place, turned by `azimuth` to the side and `elevation` up.
inline QMatrix4x4 view_of(const ModelData &model, int size, double azimuth, double elevation)
{
    // Qt's matrix calls apply to a point last to first: it is lowered by half the height, turned,
    // tilted, scaled and moved to the middle of the image. So the model must stand on y = 0,
    // centred in x and z.
    QMatrix4x4 view;
    view.translate(size / 2.0f, size / 2.0f);
    // The diagonal counts because a turned model shows more than its sides. A 1 x 1 x 1 model has
    // a diagonal of 1.73, times 0.85 makes 1.47, so the scale is about 0.63 * size per metre.
    const float scale =
        0.92f * size / std::max({model.extents.length() * 0.85f, model.extents.x(), model.extents.y()});
    // Only y is flipped, as image rows run downwards. z keeps its sign, so the greater z is nearer
    // to the viewer, which is what Raster expects.
    view.scale(scale, -scale, scale);
    view.rotate(float(elevation), 1, 0, 0);
    view.rotate(float(azimuth), 0, 1, 0);
    view.translate(0, -model.extents.y() / 2, 0);
    return view;
}

// Draws at twice the size and shrinks at the end, which smooths the edges. Rows run downwards, so
// a triangle that looks counter-clockwise to the viewer has a negative turn and is drawn; a
// positive one is skipped.
inline QImage shaded(const ModelData &model, int size, double azimuth, double elevation)
{
    const QMatrix4x4 view = view_of(model, 2 * size, azimuth, elevation);
    Raster raster(2 * size, 2 * size);
    const QVector3D light = QVector3D(-0.4f, -0.7f, 0.6f).normalized(); // y points down
    for (size_t i = 0; i < model.triangleIndices.size(); i += 3) {
        const ModelVertex *corners[3];
        QVector3D places[3], normals[3];
        for (int k = 0; k < 3; ++k) {
            corners[k] = &model.vertices[model.triangleIndices[i + k]];
            places[k] = view.map(corners[k]->position);
            normals[k] = view.mapVector(corners[k]->normal).normalized();
        }
        // As the renderer, without the backs of faces: holes show.
        if (turn_of(places[0].toPointF(), places[1].toPointF(), places[2].toPointF()) > 0)
            continue;
        // Blending the corner normals shortens them, hence the second normalizing. The grey stays
        // between 40 and 230, never 0, since 0 means an empty pixel. A normal straight at the
        // viewer gives 40 + 60 + 77, so 177.
        raster.triangle(places[0], places[1], places[2], [&](float a, float b, float c) {
            const QVector3D normal = (normals[0] * a + normals[1] * b + normals[2] * c).normalized();
            const float lit = std::max(0.0f, QVector3D::dotProduct(normal, light));
            return int(40 + 60 * (0.5f * normal.z() + 0.5f) + 130 * lit);
        });
    }
    QImage image(2 * size, 2 * size, QImage::Format_RGB32);
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) {
            const int grey = raster.at(x, y);
            image.setPixel(x, y, grey ? qRgb(grey, grey, grey) : qRgb(28, 34, 48));
        }
    return image.scaled(size, size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

// Takes the edge indices in pairs and draws each edge, with none hidden behind faces.
inline QImage wires(const ModelData &model, int size, double azimuth, double elevation)
{
    QImage image(size, size, QImage::Format_RGB32);
    image.fill(Qt::black);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Qt::white, 0.7));
    const QMatrix4x4 view = view_of(model, size, azimuth, elevation);
    for (size_t i = 0; i < model.edgeIndices.size(); i += 2)
        painter.drawLine(view.map(model.vertices[model.edgeIndices[i]].position).toPointF(),
                         view.map(model.vertices[model.edgeIndices[i + 1]].position).toPointF());
    return image;
}

// As the plot draws it.
inline QImage outline_picture(const QPainterPath &outline, double width, double height, int size)
{
    QImage image(size, size, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(size / 2.0, size / 2.0);
    const double scale = 0.9 * size / std::max(width, height);
    painter.scale(scale * width, -scale * height);
    // The outline is taken to fill the square from 0 to 1, so this centres it before the scale
    // gives it its proportions. With 2 x 1 metres and size 100 it becomes 90 x 45 pixels.
    painter.translate(-0.5, -0.5);
    QPen pen(Qt::black, 1);
    // Without this the pen would be stretched by the scale above, unevenly in x and y.
    pen.setCosmetic(true);
    painter.setPen(pen);
    painter.drawPath(outline);
    return image;
}

constexpr int picture_count = 7;

inline QImage sheet_row(const ModelData &model, int size)
{
    const QVector3D &e = model.extents;
    const QImage images[picture_count] = {shaded(model, size, -30, 18),
                                          shaded(model, size, 150, 25),
                                          shaded(model, size, 0, 0),
                                          wires(model, size, 0, 0),
                                          outline_picture(model.planOutline, e.x(), e.z(), size),
                                          outline_picture(model.sideOutline, e.z(), e.y(), size),
                                          outline_picture(model.frontOutline, e.x(), e.y(), size)};
    // The new image's pixels are not initialized; the square pictures laid side by side cover them
    // all.
    QImage row(picture_count * size, size, QImage::Format_RGB32);
    QPainter painter(&row);
    int x = 0;
    for (const QImage &image : images) {
        painter.drawImage(x, 0, image);
        x += size;
    }
    painter.setPen(Qt::yellow);
    painter.drawText(6, 16,
                     QString("%1: %2 triangles, %3 x %4 x %5 m")
                         .arg(model.name)
                         .arg(model.triangleIndices.size() / 3)
                         .arg(e.x(), 0, 'f', 2)
                         .arg(e.y(), 0, 'f', 2)
                         .arg(e.z(), 0, 'f', 2));
    return row;
}
