// A curtain in folds. The folds differ, but the same curtain always looks the same.
#include "sceniva/render/batch/batch_builders.h"

#include "sceniva/render/textures/texture_store.h"
#include "sceniva/scene/objects/room_objects.h"

#include <QtMath>
#include <algorithm>
#include <cmath>

namespace
{

// Counted along z from the middle of the cloth, not along its normal. With a depth of 0.6 the
// folds swing by 0.3 at most, so the front comes no further than z = 0.4.
constexpr float HALF_THICKNESS = 0.1f;
// Tied to the 45 degrees per step in addColumn, as 8 x 45 is one full wave: change both together.
constexpr int STEPS_PER_FOLD = 8;
// Also ends the loop in addFolds where x is so large that adding a step is lost in float rounding
// and x stands still.
constexpr uint32_t MOST_COLUMNS = 20000; // for widths that no curtain has

// Any numbers from 0 to 1 would do.
constexpr float DrapeNoise[256] = {
    0.504834f, 0.351210f, 0.364920f, 0.242189f, 0.326702f, 0.902136f, 0.852599f, 0.848794f, 0.174288f,
    0.946428f, 0.201141f, 0.469967f, 0.733833f, 0.225388f, 0.875140f, 0.556659f, 0.644504f, 0.830261f,
    0.339539f, 0.891814f, 0.005630f, 0.636296f, 0.882330f, 0.578124f, 0.092673f, 0.614401f, 0.165929f,
    0.865158f, 0.252886f, 0.880367f, 0.350821f, 0.667478f, 0.869504f, 0.947117f, 0.302362f, 0.186578f,
    0.651841f, 0.981080f, 0.643017f, 0.308202f, 0.340408f, 0.761208f, 0.347409f, 0.738837f, 0.416298f,
    0.250193f, 0.093783f, 0.972461f, 0.551800f, 0.096667f, 0.063651f, 0.381799f, 0.579402f, 0.418500f,
    0.876698f, 0.778724f, 0.924134f, 0.702849f, 0.594111f, 0.035191f, 0.452469f, 0.063431f, 0.493418f,
    0.683108f, 0.628287f, 0.083022f, 0.864435f, 0.960093f, 0.174630f, 0.550575f, 0.915019f, 0.451616f,
    0.917971f, 0.110686f, 0.397932f, 0.051104f, 0.711795f, 0.828727f, 0.441629f, 0.427655f, 0.734240f,
    0.979394f, 0.882569f, 0.228521f, 0.327353f, 0.603694f, 0.369553f, 0.388319f, 0.600533f, 0.061857f,
    0.662452f, 0.316323f, 0.686364f, 0.515687f, 0.512179f, 0.171876f, 0.162275f, 0.619224f, 0.639251f,
    0.681410f, 0.416066f, 0.190780f, 0.580191f, 0.157285f, 0.437768f, 0.454444f, 0.864782f, 0.021953f,
    0.471842f, 0.407709f, 0.002114f, 0.576353f, 0.059650f, 0.996900f, 0.855179f, 0.457400f, 0.939724f,
    0.675012f, 0.280048f, 0.968794f, 0.731405f, 0.204316f, 0.617721f, 0.219414f, 0.561121f, 0.666707f,
    0.155380f, 0.692894f, 0.964135f, 0.684716f, 0.014289f, 0.767831f, 0.078039f, 0.796276f, 0.418762f,
    0.238689f, 0.302575f, 0.397442f, 0.403441f, 0.209298f, 0.176498f, 0.979079f, 0.505678f, 0.821292f,
    0.361483f, 0.670508f, 0.004881f, 0.037421f, 0.452038f, 0.853048f, 0.642398f, 0.439360f, 0.122246f,
    0.664716f, 0.046543f, 0.681937f, 0.746231f, 0.072714f, 0.072331f, 0.991700f, 0.761603f, 0.394337f,
    0.342185f, 0.174729f, 0.468680f, 0.376561f, 0.985357f, 0.427626f, 0.494736f, 0.181509f, 0.589662f,
    0.018084f, 0.254051f, 0.425134f, 0.433457f, 0.712569f, 0.137684f, 0.915380f, 0.932225f, 0.027673f,
    0.272529f, 0.882898f, 0.716157f, 0.363152f, 0.089146f, 0.704004f, 0.445183f, 0.142132f, 0.699407f,
    0.288285f, 0.992804f, 0.429799f, 0.984178f, 0.749803f, 0.006982f, 0.943164f, 0.889572f, 0.377780f,
    0.915299f, 0.857486f, 0.578373f, 0.564391f, 0.632941f, 0.516991f, 0.568990f, 0.875620f, 0.326673f,
    0.489548f, 0.248808f, 0.142593f, 0.794843f, 0.448782f, 0.909567f, 0.665541f, 0.902735f, 0.164719f,
    0.263448f, 0.186699f, 0.564559f, 0.502336f, 0.273299f, 0.397584f, 0.208290f, 0.310929f, 0.099650f,
    0.747452f, 0.530804f, 0.388403f, 0.070002f, 0.576258f, 0.484682f, 0.144814f, 0.247110f, 0.958197f,
    0.408505f, 0.253581f, 0.162901f, 0.998053f, 0.483378f, 0.890441f, 0.388312f, 0.613411f, 0.782308f,
    0.770090f, 0.459602f, 0.834846f, 0.309581f, 0.729889f, 0.101497f, 0.033888f, 0.954441f, 0.585754f,
    0.191360f, 0.657449f, 0.302308f, 0.801839f,
};

// How far the folds vary.
struct Gather {
    // Spreads the lengths of folds around 1. At 0.4 the least length is 0.8 and the noise adds up
    // to 0.4, so folds take 0.8 to 1.2 of foldWidth. From 0.9 on it stays at 0.55 to 1.45, and at
    // 0 or below all folds are alike.
    explicit Gather(float gather)
        : factor(std::clamp(gather, 0.0f, 0.9f)), leastLength(gather < 0.9f ? 1 - factor / 2 : 0.55f)
    {
    }

    // Has to stay declared before leastLength, which is computed from it.
    float factor;
    float leastLength; // of a fold, for a usual length of 1
};

// The places of the four vertices of a column.
enum ColumnVertex : uint32_t { BOTTOM_BACK, TOP_BACK, BOTTOM_FRONT, TOP_FRONT, COLUMN_VERTICES };

// Builds the whole mesh in its constructor, as a row of columns from left to right. Column n owns
// the vertices from 4n to 4n + 3 in the order of ColumnVertex, so the top front of column 2 is
// vertex 11.
class DrapeBuilder
{
public:
    // The least foldWidth of 0.1 keeps x moving in addFolds and the divisions by foldWidth finite.
    explicit DrapeBuilder(const DrapeObject &drape)
        : width(drape.size.x()), height(drape.size.y()), depth(drape.size.z()),
          foldWidth(std::max(0.1f, drape.drapeParam1)), topFactor(drape.drapeParam2),
          gather(drape.drapeParam3)
    {
        // The order matters. The left end has to be column 0, the right end takes the last four
        // vertices for the last column, and the creases append single vertices that belong to no
        // column.
        addLeftEnd();
        addFolds();
        addRightEnd();
        addCreases();
    }

    std::vector<MeshVertex> vertices;
    std::vector<uint32_t> triangles, edges;

private:
    void triangle(uint32_t a, uint32_t b, uint32_t c) { triangles.insert(triangles.end(), {a, b, c}); }
    void edge(uint32_t a, uint32_t b) { edges.insert(edges.end(), {a, b}); }
    // The reference is good only until the next vertex is added, which may move the whole vector.
    const QVector3D &at(uint32_t column, ColumnVertex which) const
    {
        return vertices[column * COLUMN_VERTICES + which].position;
    }

    void addLeftEnd();
    void addFolds();
    void addColumn(uint32_t step, float x, float amplitude);
    void joinColumns(uint32_t column);
    void addRightEnd();
    void addCreases();
    void addCrease(uint32_t column, ColumnVertex bottom, ColumnVertex top, uint8_t &noise);

    const float width, height, depth;
    const float foldWidth;
    const float topFactor; // depth of the folds at the top, for 1 at the bottom
    const Gather gather;
};

void DrapeBuilder::addLeftEnd()
{
    const float x = -width / 2;
    const QVector3D front(0, 0, 1);
    // Listed in the order of ColumnVertex. This is the column for step 0, where the wave is at
    // zero, so the cloth starts at z = 0. It assigns and doesn't append, so it must run first.
    vertices = {{{x, 0, -HALF_THICKNESS}, {0, 0}, -front},
                {{x, height, -HALF_THICKNESS}, {0, 1}, -front},
                {{x, 0, HALF_THICKNESS}, {0, 0}, front},
                {{x, height, HALF_THICKNESS}, {0, 1}, front}};
    // Triangles run counterclockwise seen from outside, here from the left. All the others in this
    // class keep to that.
    triangle(TOP_BACK, BOTTOM_BACK, BOTTOM_FRONT);
    triangle(BOTTOM_FRONT, TOP_FRONT, TOP_BACK);
    edge(BOTTOM_FRONT, BOTTOM_BACK);
    edge(BOTTOM_BACK, TOP_BACK);
    edge(TOP_BACK, TOP_FRONT);
    edge(TOP_FRONT, BOTTOM_FRONT);
}

void DrapeBuilder::addFolds()
{
    // Prime, and so without a common factor with the 8 steps of a fold: lengths, drawn at every
    // eighth step, go through 251 entries before they repeat. With 256 they would repeat after 32
    // folds.
    constexpr int NOISE_PERIOD = 251;
    // Without gather both limits are depth / 2, which keeps every fold equally deep.
    const float least = (1 - gather.factor) * depth / 2, most = (1 + gather.factor) * depth / 2;
    float x = -width / 2, amplitude = depth / 2, amplitudeFactor = 1, lengthFactor = 1;
    for (uint32_t step = 1; step < MOST_COLUMNS; step++) {
        const float noise = gather.factor * DrapeNoise[step % NOISE_PERIOD];
        if (step % STEPS_PER_FOLD == STEPS_PER_FOLD / 2) {
            amplitudeFactor = noise;
        } else if (step % STEPS_PER_FOLD == 0) {
            // Drawn as a fold begins and kept for its 8 steps. The first fold has the usual
            // length.
            lengthFactor = noise + gather.leastLength;
        }
        x += lengthFactor * foldWidth / STEPS_PER_FOLD;
        amplitude = std::min(std::max(least, amplitude * amplitudeFactor), most);
        addColumn(step, x, amplitude);
        joinColumns(step);
        // Tested after the column is added, so even a drape without width has two columns, and the
        // last one may lie past width / 2 by less than a step. Written with a negation so that a
        // NaN ends the loop too.
        if (!(x < width / 2)) {
            return;
        }
    }
}

void DrapeBuilder::addColumn(uint32_t step, float x, float amplitude)
{
    // Step 2 of a fold is at 90 degrees and comes forward by the whole amplitude, step 6 at 270
    // degrees goes back by as much.
    const float phase = qDegreesToRadians(45.0f * float(step % STEPS_PER_FOLD));
    const float bottom = amplitude * std::sin(phase), top = topFactor * bottom;
    const float slope = 2 * amplitude / foldWidth * std::cos(phase);
    const auto normal = [](float slope) { // cloth that comes forward to the right looks to the left
        // Sine and cosine of one angle give a normal of length 1: a slope of 1 gives about (-0.71,
        // 0, 0.71).
        const float angle = std::atan(slope);
        return QVector3D(-std::sin(angle), 0, std::cos(angle));
    };
    const QVector3D bottomNormal = normal(slope), topNormal = normal(topFactor * slope);
    // Counts steps, not x, so the texture stretches with longer folds. For a width of 4 and even
    // folds of 1, the 32nd step ends at u = 1.
    const float u = float(step) * foldWidth / (STEPS_PER_FOLD * width);
    vertices.push_back({{x, 0, bottom - HALF_THICKNESS}, {u, 0}, -bottomNormal});
    vertices.push_back({{x, height, top - HALF_THICKNESS}, {u, 1}, -topNormal});
    vertices.push_back({{x, 0, bottom + HALF_THICKNESS}, {u, 0}, bottomNormal});
    vertices.push_back({{x, height, top + HALF_THICKNESS}, {u, 1}, topNormal});
}

void DrapeBuilder::joinColumns(uint32_t column)
{
    // Needs a column to the left, so it is never called for column 0.
    const uint32_t here = column * COLUMN_VERTICES, before = here - COLUMN_VERTICES;
    triangle(before + TOP_FRONT, before + BOTTOM_FRONT, here + TOP_FRONT);
    triangle(here + TOP_FRONT, before + BOTTOM_FRONT, here + BOTTOM_FRONT);
    triangle(before + TOP_BACK, here + TOP_BACK, before + BOTTOM_BACK);
    triangle(before + BOTTOM_BACK, here + TOP_BACK, here + BOTTOM_BACK);
    for (const ColumnVertex row : {TOP_FRONT, BOTTOM_FRONT, TOP_BACK, BOTTOM_BACK}) {
        edge(before + row, here + row);
    }
}

// Closes the right end of the drape, and its top.
void DrapeBuilder::addRightEnd()
{
    // Holds only while the vertices end with a whole column.
    const uint32_t last = uint32_t(vertices.size()) - COLUMN_VERTICES;
    triangle(last + TOP_FRONT, last + BOTTOM_FRONT, last + TOP_BACK);
    triangle(last + TOP_BACK, last + BOTTOM_FRONT, last + BOTTOM_BACK);
    edge(last + TOP_FRONT, last + BOTTOM_FRONT);
    edge(last + TOP_FRONT, last + TOP_BACK);
    edge(last + TOP_BACK, last + BOTTOM_BACK);
    edge(last + BOTTOM_FRONT, last + BOTTOM_BACK);

    // One straight strip from the first column to the last. The names without an offset are the
    // vertices of column 0.
    triangle(last + TOP_FRONT, TOP_BACK, TOP_FRONT);
    triangle(last + TOP_FRONT, last + TOP_BACK, TOP_BACK);
}

// Lines from the hem upwards, where the folds stand out on their side.
void DrapeBuilder::addCreases()
{
    // Taken before the first crease is added, as each crease makes the vector longer. The loop
    // leaves out both ends, which lack a neighbour on one side.
    const uint32_t columns = uint32_t(vertices.size()) / COLUMN_VERTICES;
    uint8_t noise = 0; // goes round
    for (uint32_t column = 1; column + 1 < columns; column++) {
        const float before = at(column - 1, BOTTOM_FRONT).z(), here = at(column, BOTTOM_FRONT).z(),
                    after = at(column + 1, BOTTOM_FRONT).z();
        // Only the hem is compared. A crest gets its line on the front, a trough on the back,
        // where it is the part that stands out. Being strict, the tests find nothing in a drape
        // without depth.
        if (here > before && here > after) {
            addCrease(column, BOTTOM_FRONT, TOP_FRONT, noise);
        }
        if (here < before && here < after) {
            addCrease(column, BOTTOM_BACK, TOP_BACK, noise);
        }
    }
}

void DrapeBuilder::addCrease(uint32_t column, ColumnVertex bottom, ColumnVertex top, uint8_t &noise)
{
    // The index wraps from 255 to 0, within the 256 entries. A crease covers less than 0.7 of the
    // height.
    const float length = 0.7f * DrapeNoise[++noise];
    const QVector3D from = at(column, bottom), to = from + (at(column, top) - from) * length;
    // The size is the index that the vertex pushed next will get, so the edge has to come first.
    // Only this edge uses that vertex, hence no texture place or normal.
    edge(column * COLUMN_VERTICES + bottom, uint32_t(vertices.size()));
    vertices.push_back({to, {}, {}});
}

} // namespace

BatchPtr buildDrapeBatch(const DrapeObject &drape, MeshStore &meshes, ObjectUniformBlock &blocks)
{
    // The constructor has done all the work by now, and the results are only read.
    const DrapeBuilder work(drape);
    MeshRange range = meshes.append(work.vertices, work.triangles, work.edges);
    range.textureId = TEXTURE_WALL_BACK;
    auto batch = std::make_unique<RenderBatch>(blocks, drape.id, false);
    batch->setRange(blocks, range);
    return batch;
}
