/*
 * Keeps the vertices and indices of many meshes in two arrays, which upload copies into the OpenGL
 * buffers that createBuffers made. A MeshRange points into the index array with byte offsets and
 * counts, one run for triangles and one for edges. append adds new runs at the end; appendRange
 * and combineRanges rearrange existing ones so that several meshes can be drawn as one. An
 * indexOffset of 0 stands for no mesh, and a filler at the first place keeps real meshes from
 * having it.
 */
#include "sceniva/render/mesh/mesh_store.h"

#include "engine/foundation/host/host.h"

#include <algorithm>
#include <climits>

namespace
{

constexpr size_t least_capacity = 128;

// A run of places in the index array.
struct Run {
    uint64_t begin, end;
};

Run triangle_run(const MeshRange &range)
{
    const uint64_t begin = range.indexOffset / MESH_INDEX_SIZE;
    return {begin, begin + range.indexCount};
}

Run edge_run(const MeshRange &range)
{
    const uint64_t begin = range.edgeOffset / MESH_INDEX_SIZE;
    return {begin, begin + range.edgeCount};
}

// The places of a whole mesh. Empty when its two runs don't touch, as those of a part of a mesh.
Run block_of(const MeshRange &range)
{
    const Run triangles = triangle_run(range), edges = edge_run(range);
    // combineRanges puts the edges behind the triangles, append puts them in front; both orders
    // make one block.
    if (range.edgeCount == 0 || edges.begin == triangles.end)
        return {triangles.begin, triangles.end + range.edgeCount};
    if (edges.end == triangles.begin)
        return {edges.begin, triangles.end};
    return {0, 0};
}

void copy_run(const std::vector<uint32_t> &indices, const Run &run, std::vector<uint32_t> &to)
{
    to.insert(to.end(), indices.begin() + run.begin, indices.begin() + run.end);
}

template <typename Element>
void upload_array(QOpenGLBuffer *buffer, const std::vector<Element> &array, const char *name)
{
    // QOpenGLBuffer::allocate takes its size as an int, hence the limit below.
    const size_t size = array.size() * sizeof(Element);
    if (!buffer || !buffer->bind())
        host_log_file_error("%s not bound.", name);
    else if (size > INT_MAX)
        host_log_file_error("The room has too many meshes for the %s: %zu bytes", name, size);
    else
        buffer->allocate(array.data(), int(size));
}

} // namespace

MeshStore::MeshStore()
{
    reset();
}

// Ranges handed out earlier lose their meaning here. The fixed meshes are built again at once, but
// the OpenGL buffers keep their old content until the next upload.
void MeshStore::reset()
{
    uploaded = false;
    vertices.clear();
    vertices.reserve(least_capacity);
    indices.clear();
    indices.reserve(least_capacity);
    // The filler: without it the first mesh could start at offset 0 and would be taken for none.
    indices.push_back(0);
    buildFixedMeshes();
}

// Gives the byte offset at which the list starts. Its indices count from the mesh's own first
// vertex, so with firstVertex 10 a list 0, 1, 2 is stored as 10, 11, 12.
uint64_t MeshStore::appendIndices(const std::vector<uint32_t> &list, uint32_t firstVertex)
{
    const uint64_t offset = indices.size() * MESH_INDEX_SIZE;
    for (uint32_t index : list)
        indices.push_back(firstVertex + index);
    return offset;
}

MeshRange MeshStore::append(const std::vector<MeshVertex> &meshVertices,
                            const std::vector<uint32_t> &triangles, const std::vector<uint32_t> &edges)
{
    const uint32_t firstVertex = uint32_t(vertices.size());
    vertices.insert(vertices.end(), meshVertices.begin(), meshVertices.end());
    MeshRange range;
    // Edges and triangles have to be added straight after each other, or block_of would no longer
    // see one mesh in them.
    range.edgeOffset = appendIndices(edges, firstVertex);
    range.edgeCount = uint32_t(edges.size());
    range.indexOffset = appendIndices(triangles, firstVertex);
    range.indexCount = uint32_t(triangles.size());
    return range;
}

// An empty target becomes a copy of the source. Otherwise the source has to begin where the target
// ends; if it doesn't, the target stays as it is. After joining, the caller's source range is out
// of date, because its indices have moved and only the copy in `parts` is corrected.
void MeshStore::appendRange(MeshRange &target, const MeshRange &source)
{
    if (target.indexOffset == 0) {
        target = source;
        return;
    }
    const Run first = block_of(target), second = block_of(source);
    if (source.indexOffset == 0 || first.end == 0 || first.end != second.begin)
        return;
    std::vector<MeshRange> parts{target, source};
    const uint32_t textureId = target.textureId;
    target = combineRanges(parts);
    target.textureId = textureId;
}

// Joins the parts so that all triangles stand in one run and all edges in the next, and corrects
// the offsets in `parts`, so each can still be drawn alone. Empty parts are skipped, and a single
// part comes back unchanged.
MeshRange MeshStore::combineRanges(std::vector<MeshRange> &parts)
{
    if (parts.size() < 2)
        return parts.empty() ? MeshRange() : parts[0];

    // The indices are copied out first, since writing the group back may overwrite the places they
    // came from.
    std::vector<uint32_t> triangles, edges;
    std::vector<Run> blocks;
    for (const MeshRange &part : parts) {
        if (part.indexOffset == 0)
            continue;
        copy_run(indices, triangle_run(part), triangles);
        copy_run(indices, edge_run(part), edges);
        blocks.push_back(block_of(part));
    }
    if (blocks.empty())
        return {};

    // The group takes the places of its parts. Where other meshes stand between these, it gets new ones.
    const bool together = std::adjacent_find(blocks.begin(), blocks.end(), [](const Run &a, const Run &b) {
                              return a.end != b.begin;
                          }) == blocks.end();
    uint64_t place = blocks[0].begin;
    // A part whose runs don't touch has the block 0 to 0. When that holds for all parts, they seem
    // to follow one another, so place 0 has to be ruled out as well, or the group would overwrite
    // the filler.
    if (!together || place == 0) {
        place = indices.size();
        indices.resize(place + triangles.size() + edges.size());
    }
    // The inner copy returns the place behind the last triangle, which is where the edges begin.
    std::copy(edges.begin(), edges.end(),
              std::copy(triangles.begin(), triangles.end(), indices.begin() + place));

    MeshRange whole;
    whole.indexOffset = place * MESH_INDEX_SIZE;
    whole.edgeOffset = (place + triangles.size()) * MESH_INDEX_SIZE;
    for (MeshRange &part : parts) {
        if (part.indexOffset == 0)
            continue;
        // The counts of the whole serve as running totals. Two parts with 3 triangle and 2 edge
        // indices each, placed from 10, get triangles at 10 and 13 and edges at 16 and 18.
        part.indexOffset = whole.indexOffset + whole.indexCount * MESH_INDEX_SIZE;
        part.edgeOffset = whole.edgeOffset + whole.edgeCount * MESH_INDEX_SIZE;
        whole.indexCount += part.indexCount;
        whole.edgeCount += part.edgeCount;
    }
    return whole;
}

// Gives one position for each triangle index, so corners that triangles share appear several
// times. Edges are left out.
std::vector<QVector3D> MeshStore::rangePositions(const MeshRange &range) const
{
    std::vector<QVector3D> positions;
    positions.reserve(range.indexCount);
    const Run run = triangle_run(range);
    for (uint64_t place = run.begin; place < run.end; ++place)
        positions.push_back(vertices[indices[place]].position);
    return positions;
}

void MeshStore::createBuffers(bool dynamic)
{
    const auto create = [dynamic](std::unique_ptr<QOpenGLBuffer> &buffer, QOpenGLBuffer::Type type) {
        buffer = std::make_unique<QOpenGLBuffer>(type);
        buffer->create();
        if (!buffer->bind())
            return;
        buffer->setUsagePattern(dynamic ? QOpenGLBuffer::DynamicDraw : QOpenGLBuffer::StaticDraw);
        buffer->release();
    };
    create(vertexBuffer, QOpenGLBuffer::VertexBuffer);
    create(indexBuffer, QOpenGLBuffer::IndexBuffer);
    uploaded = false;
}

void MeshStore::upload()
{
    // Ranges hold offsets and no pointers, so they stay right when the arrays move.
    vertices.shrink_to_fit();
    indices.shrink_to_fit();
    upload_array(vertexBuffer.get(), vertices, "VBO");
    // The index buffer stays bound, and OpenGL records it in the vertex array that is bound at
    // this moment.
    upload_array(indexBuffer.get(), indices, "VIBO");
    uploaded = true;
}

// The arrays stay, so createBuffers and upload can bring the same meshes back with their ranges
// unchanged.
void MeshStore::destroyBuffers()
{
    vertexBuffer.reset();
    indexBuffer.reset();
    uploaded = false;
}
