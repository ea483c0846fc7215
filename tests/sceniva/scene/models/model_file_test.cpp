/*
 * Checks that model files survive writing and reading, and that damaged ones are refused with the
 * right status. Intact files come from some_model through ModelFile::write. Files with one chosen
 * fault come from RawFile, which lays out the bytes by itself and so doesn't depend on the writer.
 * ModelFile::read gives the bare status, while loadModel turns a failure into a null pointer and
 * log lines, which the fixture's LogCapture collects.
 */
#include "engine/foundation/files/files.h"
#include "sceniva/scene/models/model_file.h"
#include "tests/support/full_disk.h"
#include "tests/support/log_capture.h"

#include <QDataStream>
#include <QDir>
#include <cmath>
#include <functional>
#include <gtest/gtest.h>

namespace
{

// Gives an empty array when the file can't be opened, so a caller can't tell that from an empty
// file.
QByteArray read_file(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// Replaces what the file held before. The assertion only leaves this helper: the test that called
// it is marked as failed but goes on.
void write_file(const QString &path, const QByteArray &content)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content);
}

// Has each kind of path element: the curve starts from an implied move to (0, 0), then a second
// part is moved to, drawn and closed. The shift makes two outlines differ, so mixing them up would
// be noticed.
QPainterPath some_outline(double shift)
{
    QPainterPath path;
    path.cubicTo(0.25, 0, 0.5, 0.25, 0.5, 0.5);
    path.moveTo(shift, 0);
    path.lineTo(1, 0.5);
    path.closeSubpath();
    return path;
}

// A strip of triangles.
ModelData some_model(int vertices)
{
    // Each vertex from the third on adds one triangle and one edge with the vertices before it: 5
    // vertices give 9 triangle indices and 6 edge indices.
    ModelData model;
    model.name = "Flügel";
    model.extents = {1.5f, 2, 2.5f};
    model.defaultSize = {3, 4, 5};
    for (int i = 0; i < vertices; ++i)
        model.vertices.push_back({QVector3D(float(i), 2, -3), QVector2D(0.5f, 0.5f), QVector3D(0, 1, 0)});
    for (uint32_t i = 2; i < uint32_t(vertices); ++i) {
        model.triangleIndices.insert(model.triangleIndices.end(), {i - 2, i - 1, i});
        model.edgeIndices.insert(model.edgeIndices.end(), {i - 1, i});
    }
    // Just these two outlines are filled in. The others stay empty, and the round trip has to keep
    // them so.
    model.planOutline = some_outline(0);
    model.frontOutline = some_outline(0.25);
    return model;
}

// Both streams need the same settings. At this stream version a float would otherwise be written
// as a double with 8 bytes, and a vertex record would no longer have the 40 bytes that RawFile
// states.
void prepare(QDataStream &stream)
{
    stream.setVersion(12);
    stream.setFloatingPointPrecision(QDataStream::SinglePrecision);
}

// A file that can be spoilt: three vertices with records of 40 bytes and two index arrays, one triangle and
// two.
struct RawFile {
    // The defaults describe a valid file. The counts here are only what the file claims: bytes()
    // writes the arrays at their real length whatever the counts say, so changing one field makes
    // the claim and the content disagree.
    char version = 1, flags = 1;
    qint32 vertexCount = 3, vertexRecordSize = 40, indexArrayCount = 2, indexRecordSize = 8, edgeCount = 2;
    float width = 1;
    // The lengths of the two index arrays, which share the nine indices below: the first 3, then
    // the other 6.
    qint32 arrays[2] = {3, 6};
    quint16 indices[9] = {0, 1, 2, 2, 1, 0, 1, 0, 2};
    quint16 edges[2] = {0, 2};
    qint32 outlineCount = 2, outlineTypes[2] = {0, 1}, outlineStart = 0, outlineFill = 0;

    // The header is encrypted as one piece, so it is first written to an array of its own and then
    // put behind the leading bytes. Vertices, array records, indices, edges and outlines follow it
    // as they are.
    QByteArray bytes() const
    {
        QByteArray header, file;
        QDataStream plain(&header, QIODevice::WriteOnly), stream(&file, QIODevice::WriteOnly);
        prepare(plain);
        prepare(stream);
        plain << QString("raw") << QVector3D(width, 1, 1) << QVector3D(1, 1, 1) << vertexCount
              << vertexRecordSize << indexArrayCount << indexRecordSize << false << edgeCount;
        stream.writeRawData("\x1C\x09\x61\x1F", 4);
        stream << qint8(version) << qint8(flags) << cipher_encrypt_with_nonce(header);
        // A position and a normal of 12 bytes each, 8 bytes of texture coordinates and 8 more make
        // the 40 bytes of a record.
        for (int i = 0; i < 3; ++i)
            stream << QVector3D(float(i), 0, 0) << QVector3D(0, 0, 1) << QVector2D()
                   << quint64(0x7fffffffffffffff);
        for (qint32 count : arrays)
            stream << count << qint32(-1);
        for (quint16 index : indices)
            stream << index;
        for (quint16 index : edges)
            stream << index;
        // One outline with a move and a line, each a type and two coordinates, and then its start
        // and fill rule. The two zeros behind it are outlines without elements, which consist of
        // their count alone.
        stream << outlineCount;
        for (qint32 type : outlineTypes)
            stream << type << 0.5f << 0.5f;
        stream << outlineStart << outlineFill << qint32(0) << qint32(0);
        return file;
    }
};

class ModelFileTest : public testing::Test
{
protected:
    // The folder must be declared before the path, which is made from it during construction.
    QTemporaryDir dir;
    const QString path = dir.filePath("model.vmo");
    LogCapture log;
};

} // namespace

TEST_F(ModelFileTest, BringsBackWhatWasWritten)
{
    // The highest indices are 4, 65534 and 65535, so the larger models reach the last number that
    // an index of 16 bits can hold.
    for (int vertices : {5, 65535, 65536}) {
        const ModelData written = some_model(vertices);
        ModelFile::write(written, path);
        const ModelDataPtr model = loadModel(path);
        ASSERT_TRUE(model);
        EXPECT_EQ(model->name, written.name);
        EXPECT_EQ(model->extents, written.extents);
        EXPECT_EQ(model->defaultSize, written.defaultSize);
        EXPECT_EQ(model->triangleIndices, written.triangleIndices);
        EXPECT_EQ(model->edgeIndices, written.edgeIndices);
        ASSERT_EQ(model->vertices.size(), written.vertices.size());
        EXPECT_EQ(model->vertices.back().position, written.vertices.back().position);
        EXPECT_EQ(model->vertices.back().normal, written.vertices.back().normal);
        // The model had (0.5, 0.5) here. Texture coordinates don't come back from a file; the
        // reader leaves them at zero.
        EXPECT_EQ(model->vertices.back().texCoord, QVector2D());
        for (int projection = 0; projection < 4; ++projection)
            EXPECT_EQ(outlinePath(*model, projection), outlinePath(written, projection));
        EXPECT_TRUE(outlinePath(*model, 1).isEmpty());
        EXPECT_TRUE(outlinePath(*model, 3).isEmpty());
    }
    // The file of the last round is still there. Reading just its header gives the name but none
    // of the 65536 vertices.
    const ModelDataPtr header = loadModelHeader(path);
    ASSERT_TRUE(header);
    EXPECT_EQ(header->name, "Flügel");
    EXPECT_TRUE(header->vertices.empty());
    EXPECT_TRUE(log.lines().isEmpty());
}

TEST_F(ModelFileTest, ReadsLongRecordsAndSeveralIndexArrays)
{
    write_file(path, RawFile().bytes());
    const ModelDataPtr model = loadModel(path);
    ASSERT_TRUE(model);
    // The last vertex is found only if the reader steps by the stated 40 bytes and passes over
    // what it doesn't use at the end of each record.
    EXPECT_EQ(model->vertices[2].position, QVector3D(2, 0, 0));
    // The arrays of 3 and 6 indices are joined into one list in their order.
    EXPECT_EQ(model->triangleIndices, (std::vector<uint32_t>{0, 1, 2, 2, 1, 0, 1, 0, 2}));
    EXPECT_EQ(model->edgeIndices, (std::vector<uint32_t>{0, 2}));
    EXPECT_EQ(model->planOutline.elementCount(), 2);
}

TEST_F(ModelFileTest, RefusesAFileCutAtAnyLength)
{
    ModelFile::write(some_model(5), path);
    const QByteArray whole = read_file(path);
    // Starts with an empty file and ends one byte short of the whole. Each cut must be told as
    // truncated, not as corrupted, wherever it falls.
    for (int length = 0; length < whole.size(); ++length) {
        write_file(path, whole.left(length));
        ModelData model;
        ASSERT_EQ(ModelFile::read(model, path, false), ModelFile::TRUNCATED) << length;
    }
    // The last round left the file one byte short. The single log line also shows that the many
    // calls of ModelFile::read before wrote nothing to the log.
    EXPECT_FALSE(loadModel(path));
    EXPECT_EQ(log.lines(), QStringList("Error loading Vis Model: File truncated " + path));
}

TEST_F(ModelFileTest, RefusesHostileFiles)
{
    struct Case {
        const char *what;
        int status;
        std::function<void(RawFile &)> spoil;
    };
    // The largest qint32. Multiplied by a record size of 40 it needs more than 32 bits, so a size
    // reckoned in 32 bits would wrap round and could seem to fit.
    constexpr qint32 huge = 0x7fffffff;
    // Claims of more data than the file holds give 1; values that can't be valid give 2. The
    // limits are probed closely: 23 is one byte less than a position and a normal take, 3 one less
    // than an array's count, and index 3 is the first without a vertex, as there are 0 to 2.
    const Case cases[] = {
        {"version", 2, [](RawFile &f) { f.version = 2; }},
        {"flags", 2, [](RawFile &f) { f.flags = -128; }},
        {"no number as width", 2, [](RawFile &f) { f.width = NAN; }},
        {"negative vertices", 2, [](RawFile &f) { f.vertexCount = -1; }},
        {"too many vertices", 1, [](RawFile &f) { f.vertexCount = huge; }},
        {"short vertex records", 2, [](RawFile &f) { f.vertexRecordSize = 23; }},
        {"long vertex records", 1, [](RawFile &f) { f.vertexRecordSize = huge; }},
        {"negative arrays", 2, [](RawFile &f) { f.indexArrayCount = -1; }},
        {"too many arrays", 1, [](RawFile &f) { f.indexArrayCount = huge; }},
        {"short array records", 2, [](RawFile &f) { f.indexRecordSize = 3; }},
        {"long array records", 1, [](RawFile &f) { f.indexRecordSize = huge; }},
        {"negative edges", 2, [](RawFile &f) { f.edgeCount = -2; }},
        {"too many edges", 1, [](RawFile &f) { f.edgeCount = huge; }},
        {"negative indices", 2, [](RawFile &f) { f.arrays[1] = -1; }},
        {"too many indices", 1, [](RawFile &f) { f.arrays[1] = huge; }},
        {"index without a vertex", 2, [](RawFile &f) { f.indices[8] = 3; }},
        {"edge without a vertex", 2, [](RawFile &f) { f.edges[0] = 3; }},
        {"negative outline", 2, [](RawFile &f) { f.outlineCount = -1; }},
        {"too long outline", 1, [](RawFile &f) { f.outlineCount = huge; }},
        {"outline without a start", 2, [](RawFile &f) { f.outlineTypes[0] = 1; }},
        {"half a curve", 2, [](RawFile &f) { f.outlineTypes[1] = 2; }},
        {"end of a curve", 2, [](RawFile &f) { f.outlineTypes[1] = 3; }},
        {"outline starts behind its end", 2, [](RawFile &f) { f.outlineStart = 2; }},
        {"fill rule", 2, [](RawFile &f) { f.outlineFill = 2; }},
    };
    for (const Case &test : cases) {
        // A fresh file for each case, so that exactly one thing is wrong with it.
        RawFile file;
        test.spoil(file);
        write_file(path, file.bytes());
        ModelData model;
        EXPECT_EQ(ModelFile::read(model, path, false), test.status) << test.what;
    }
    // Only the fourth byte differs from the right start. The literal is split because the "a" of
    // "and" is a hexadecimal digit and would be taken into the escape before it.
    write_file(path, "\x1C\x09\x61\x1E"
                     "and more");
    EXPECT_FALSE(loadModel(path));
    EXPECT_FALSE(loadModel(dir.filePath("none.vmo")));
    // A wrong start is logged with both the expected and the read bytes. A missing file gets a
    // line of its own and is then reported as corrupted as well.
    EXPECT_EQ(log.lines(),
              (QStringList{"       Magic Number 28 9 97 31", "  Read Magic Number 28 9 97 30",
                           "Error loading Vis Model: File corrupted " + path,
                           "File not found: " + dir.filePath("none.vmo"),
                           "Error loading Vis Model: File corrupted " + dir.filePath("none.vmo")}));
}

TEST_F(ModelFileTest, LeavesNothingHalfWritten)
{
    // A plain file stands where the path needs a folder, so nothing can be opened below it.
    fs_touch(dir.filePath("no folder"));
    const QString nowhere = dir.filePath("no folder/model.vmo");
    ModelFile::write(some_model(5), nowhere);
    EXPECT_EQ(log.lines(), QStringList("Failed to save Vis Model Flügel: Failed to open file " + nowhere));
    (FullDisk(100), ModelFile::write(some_model(5), dir.filePath("model.vmo")));
    // The FullDisk object lives until the end of its expression, so it affects that one write and
    // not this check. Names that begin with a dot are hidden and are listed only with
    // QDir::Hidden.
    EXPECT_TRUE(QDir(dir.path()).entryList({"*.vmo*", ".ardova*"}, QDir::Files | QDir::Hidden).isEmpty());
}
