/*
 * Reads and writes models as binary files: a signature with version and flags, an enciphered
 * header with name, sizes and counts, then vertices, triangle indices, edge indices and three
 * outlines. Reader takes these in file order, each step starting where the last one stopped, and
 * the first failure ends the reading. Writing builds the same sequence in memory before it goes to
 * the file. loadModel() and loadModelHeader() give out a finished model or null, so a half-read
 * one is not passed on.
 */
#include "sceniva/scene/models/model_file.h"

#include "engine/foundation/files/cipher.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"

#include <QDataStream>
#include <QFile>
#include <algorithm>
#include <cmath>
#include <cstring>

namespace
{

constexpr char signature[4] = {0x1C, 0x09, 0x61, 0x1F};
constexpr qint8 file_version = 1;
// With 65535 vertices the highest index is 65534, which still fits 16 bits.
constexpr int most_narrow_vertices = 65535; // with more, indices take 32 bits
// Eight floats of 4 bytes: position, normal and texture coordinates. An index record is one 32-bit
// count.
constexpr int vertex_record_size = 32, index_record_size = 4;
constexpr int least_vertex_record_size = 24; // position and normal
// A 32-bit type and two coordinates of 4 bytes, given the precision set in prepare().
constexpr int path_element_size = 12;

// The rest of the enciphered header, behind the name and the sizes.
struct Counts {
    // Record sizes come from the file. Larger records than those written here are accepted, and
    // the surplus is skipped.
    qint32 vertices = 0, vertexRecordSize = 0;
    qint32 indexArrays = 0, indexRecordSize = 0;
    bool wideIndices = false;
    // The edge count stands here, while the triangle counts follow the vertices.
    qint32 edgeIndices = 0;

    qint64 indexSize() const { return wideIndices ? 4 : 2; }
};

void prepare(QDataStream &stream)
{
    // From this version on the precision applies to float and double alike, so the coordinates of
    // a path take 4 bytes as well. File and header, read or written, need the same settings.
    stream.setVersion(QDataStream::Qt_4_6); // 12
    stream.setFloatingPointPrecision(QDataStream::SinglePrecision);
}

bool is_finite(const QVector3D &vector)
{
    return std::isfinite(vector.x()) && std::isfinite(vector.y()) && std::isfinite(vector.z());
}

// ---- Reading -------------------------------------------------------------------------------------------

// Every count is compared with what is left of the file before anything is made for it.
class Reader
{
public:
    // QDataStream keeps no buffer of its own, so file.pos() and file.seek() can be mixed with
    // reads from the stream.
    Reader(ModelData &model, QFile &file) : model(model), file(file), stream(&file) { prepare(stream); }

    // Status 0 means go on. Steps also return stream.status() as it is, so the ModelFile codes
    // have to agree with those of QDataStream.
    int read(bool headerOnly)
    {
        using Step = int (Reader::*)();
        for (Step step : {&Reader::readStart, &Reader::readHeader})
            if (const int status = (this->*step)())
                return status;
        // The model then has its name and sizes but no vertices, and the counts are not checked.
        if (headerOnly)
            return ModelFile::READ;
        // checkCounts() has to come first, as the next two make room by its numbers.
        for (Step step : {&Reader::checkCounts, &Reader::readVertices, &Reader::readIndices})
            if (const int status = (this->*step)())
                return status;
        // The same order as in write_model().
        for (QPainterPath *outline : {&model.planOutline, &model.sideOutline, &model.frontOutline})
            if (const int status = readOutline(*outline))
                return status;
        return ModelFile::READ;
    }

private:
    bool isLeft(qint64 bytes) const { return bytes <= file.size() - file.pos(); }

    int readStart()
    {
        char found[4] = {};
        if (stream.readRawData(found, 4) != 4)
            return ModelFile::TRUNCATED;
        if (memcmp(found, signature, 4) != 0) {
            host_log_debug("       Magic Number %d %d %d %d", signature[0], signature[1], signature[2],
                           signature[3]);
            host_log_debug("  Read Magic Number %d %d %d %d", found[0], found[1], found[2], found[3]);
            return ModelFile::CORRUPTED;
        }
        qint8 version = 0, flags = 0;
        stream >> version >> flags;
        if (stream.status() != QDataStream::Ok)
            return stream.status();
        // A flags byte with its top bit set is refused; the other bits change nothing in the
        // reading.
        return version == file_version && flags >= 0 ? ModelFile::READ : ModelFile::CORRUPTED;
    }

    int readHeader()
    {
        QByteArray block;
        stream >> block;
        if (stream.status() != QDataStream::Ok)
            return stream.status();
        // Models that come with the programs have the default salt, others that of the system that wrote
        // them.
        int status = readPlainHeader(cipher_decrypt(block));
        // The second try reads every field again, over whatever the first one left in model and
        // counts.
        if (status != ModelFile::READ)
            status = readPlainHeader(cipher_decrypt(block, cipher_default_salt));
        if (status != ModelFile::READ)
            return status;
        // An infinite size or one that is no number is refused.
        return is_finite(model.extents) && is_finite(model.defaultSize) ? ModelFile::READ
                                                                        : ModelFile::CORRUPTED;
    }

    int readPlainHeader(const QByteArray &plain)
    {
        QDataStream header(plain);
        prepare(header);
        // The order and types have to match plain_header(). A block that ends too early shows in
        // the status.
        header >> model.name >> model.extents >> model.defaultSize;
        header >> counts.vertices >> counts.vertexRecordSize >> counts.indexArrays >>
            counts.indexRecordSize >> counts.wideIndices >> counts.edgeIndices;
        return header.status();
    }

    int checkCounts()
    {
        // The least sizes make sure that each record holds the fields that are read from it.
        if (counts.vertices < 0 || counts.indexArrays < 0 || counts.edgeIndices < 0 ||
            counts.vertexRecordSize < least_vertex_record_size || counts.indexRecordSize < index_record_size)
            return ModelFile::CORRUPTED;
        // Multiplied in 64 bits, since the product of two 32-bit values may not fit 32.
        const qint64 vertexBytes = qint64(counts.vertices) * counts.vertexRecordSize;
        const qint64 arrayBytes = qint64(counts.indexArrays) * counts.indexRecordSize;
        const qint64 edgeBytes = counts.edgeIndices * counts.indexSize();
        // For example, 1000 vertices of 32 bytes, one array record of 4 and 600 narrow edge
        // indices need 32000 + 4 + 1200 = 33204 bytes. Triangle indices are not in this sum;
        // appendIndices() checks them once their counts are known.
        return isLeft(vertexBytes) && isLeft(vertexBytes + arrayBytes + edgeBytes) ? ModelFile::READ
                                                                                   : ModelFile::TRUNCATED;
    }

    int readVertices()
    {
        model.vertices.resize(counts.vertices);
        for (ModelVertex &vertex : model.vertices) {
            const qint64 start = file.pos();
            stream >> vertex.position >> vertex.normal;
            if (stream.status() != QDataStream::Ok)
                return stream.status();
            if (!is_finite(vertex.position))
                return ModelFile::CORRUPTED;
            // Goes to the next record whatever its size. Texture coordinates are passed over, so
            // they stay 0 in a loaded model.
            file.seek(start + counts.vertexRecordSize);
        }
        return ModelFile::READ;
    }

    int readIndices()
    {
        // The counts of all arrays stand together before the first index, so they are read in one
        // go.
        std::vector<qint32> arrays(counts.indexArrays);
        for (qint32 &count : arrays) {
            const qint64 start = file.pos();
            stream >> count;
            file.seek(start + counts.indexRecordSize);
        }
        // All arrays end up in one triangle list; their indices refer to the same vertices.
        for (qint32 count : arrays)
            if (const int status = appendIndices(model.triangleIndices, count))
                return status;
        return appendIndices(model.edgeIndices, counts.edgeIndices);
    }

    int appendIndices(std::vector<uint32_t> &indices, qint32 count)
    {
        if (count < 0)
            return ModelFile::CORRUPTED;
        // Checked for each array, before its indices are stored.
        if (!isLeft(count * counts.indexSize()))
            return ModelFile::TRUNCATED;
        for (qint32 i = 0; i < count; ++i) {
            quint32 index = 0;
            // The type of the variable decides how many bytes are read, so narrow indices need one
            // of 16 bits.
            quint16 narrow = 0;
            if (counts.wideIndices) {
                stream >> index;
            } else {
                stream >> narrow;
                index = narrow;
            }
            if (stream.status() != QDataStream::Ok)
                return stream.status();
            // Later users can then look up vertices by these indices without checking the range.
            if (index >= model.vertices.size())
                return ModelFile::CORRUPTED;
            indices.push_back(index);
        }
        return ModelFile::READ;
    }

    // Qt takes the elements of a path as they come, however many, and fails later when it draws them. So they
    // are looked through first.
    int readOutline(QPainterPath &outline)
    {
        const qint64 start = file.pos();
        if (const int status = checkOutline())
            return status;
        // The check has used up the bytes, so Qt reads them from the start again.
        file.seek(start);
        // For a count of 0 Qt leaves the path untouched, so it has to be empty beforehand.
        outline = QPainterPath();
        stream >> outline;
        return stream.status();
    }

    int checkOutline()
    {
        qint32 count = 0;
        stream >> count;
        if (stream.status() != QDataStream::Ok)
            return stream.status();
        // Qt writes an empty path as its count alone, with no start or fill rule behind it.
        if (count == 0)
            return ModelFile::READ;
        if (count < 0)
            return ModelFile::CORRUPTED;
        if (!isLeft(qint64(count) * path_element_size))
            return ModelFile::TRUNCATED;

        int curvePoints = 0; // points that the last curve still lacks
        for (qint32 i = 0; i < count; ++i) {
            qint32 type = 0;
            float x = 0, y = 0;
            stream >> type >> x >> y;
            // Inside a curve only its further points may come; the first element has to be a move,
            // and a later one may be a move, a line or a new curve.
            const bool fits = curvePoints > 0 ? type == QPainterPath::CurveToDataElement
                              : i == 0        ? type == QPainterPath::MoveToElement
                                              : type >= 0 && type < QPainterPath::CurveToDataElement;
            if (!fits || !std::isfinite(x) || !std::isfinite(y))
                return ModelFile::CORRUPTED;
            // A curve is one element and two data points: for move, curve, data, data the value
            // runs 0, 2, 1, 0.
            curvePoints = type == QPainterPath::CurveToElement ? 2 : std::max(0, curvePoints - 1);
        }
        qint32 lastStart = 0, fillRule = 0;
        stream >> lastStart >> fillRule;
        if (stream.status() != QDataStream::Ok)
            return stream.status();
        // The last curve has to be complete, and the start of the last part has to be one of the
        // elements.
        const bool valid = curvePoints == 0 && lastStart >= 0 && lastStart < count &&
                           (fillRule == Qt::OddEvenFill || fillRule == Qt::WindingFill);
        return valid ? ModelFile::READ : ModelFile::CORRUPTED;
    }

    ModelData &model;
    QFile &file;
    QDataStream stream;
    Counts counts;
};

// ---- Writing -------------------------------------------------------------------------------------------

QByteArray plain_header(const ModelData &model, bool wideIndices)
{
    QByteArray header;
    QDataStream stream(&header, QIODevice::WriteOnly);
    prepare(stream);
    // The casts fix the width in the file, since size() is wider on 64-bit systems. The third
    // number says that there is one triangle array.
    stream << model.name << model.extents << model.defaultSize << qint32(model.vertices.size())
           << qint32(vertex_record_size) << qint32(1) << qint32(index_record_size) << wideIndices
           << qint32(model.edgeIndices.size());
    return header;
}

void write_indices(QDataStream &stream, const std::vector<uint32_t> &indices, bool wide)
{
    for (uint32_t index : indices) {
        if (wide)
            stream << index;
        else
            stream << quint16(index);
    }
}

void write_model(QDataStream &stream, const ModelData &model, const QByteArray &salt)
{
    const bool wideIndices = model.vertices.size() > most_narrow_vertices;
    stream.writeRawData(signature, sizeof(signature));
    stream << file_version << qint8(1);
    stream << cipher_encrypt_with_nonce(plain_header(model, wideIndices), salt);
    // Normal before texture coordinates, unlike in MeshVertex: the reader takes the first 24 bytes
    // of a record.
    for (const ModelVertex &vertex : model.vertices)
        stream << vertex.position << vertex.normal << vertex.texCoord;
    // This is the single array record. The edges have none, as their count is in the header.
    stream << qint32(model.triangleIndices.size());
    write_indices(stream, model.triangleIndices, wideIndices);
    write_indices(stream, model.edgeIndices, wideIndices);
    stream << model.planOutline << model.sideOutline << model.frontOutline;
}

} // namespace

int ModelFile::read(ModelData &model, const QString &path, bool headerOnly)
{
    if (!QFile::exists(path)) {
        host_log_file_error("File not found: %s", qPrintable(path));
        // A missing file and one that cannot be opened both count as corrupted; only the missing
        // one is logged here.
        return CORRUPTED;
    }
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return CORRUPTED;
    return Reader(model, file).read(headerOnly);
}

void ModelFile::write(const ModelData &model, const QString &path, const QByteArray &salt)
{
    ReplaceFile file(path);
    if (!file.stream()) {
        host_log_file_error("Failed to save Vis Model %s: Failed to open file %s", qPrintable(model.name),
                            qPrintable(path));
        return;
    }
    // The whole file is put together in memory and written in one piece.
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    prepare(stream);
    write_model(stream, model, salt);
    fwrite(bytes.constData(), 1, size_t(bytes.size()), file.stream());
    // A failure is only logged; the caller gets no result to check.
    if (stream.status() != QDataStream::Ok || !file.finish())
        host_log_file_error("Failed to save Vis Model %s to %s", qPrintable(model.name), qPrintable(path));
}

ModelDataPtr loadModel(const QString &path)
{
    // Filled while still changeable, then handed out as const, after which threads may share it.
    const auto model = std::make_shared<ModelData>();
    const int status = ModelFile::read(*model, path, false);
    if (status == ModelFile::READ)
        return model;
    host_log_file_error("Error loading Vis Model: File %s %s",
                        status == ModelFile::TRUNCATED ? "truncated" : "corrupted", qPrintable(path));
    return nullptr;
}

ModelDataPtr loadModelHeader(const QString &path)
{
    const auto model = std::make_shared<ModelData>();
    // Failure gives null without the log line that loadModel() writes.
    return ModelFile::read(*model, path, true) == ModelFile::READ ? model : nullptr;
}
