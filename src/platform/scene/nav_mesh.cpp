#include "platform/scene/nav_mesh.h"

#include <recastnavigation/DetourNavMesh.h>
#include <recastnavigation/DetourNavMeshBuilder.h>
#include <recastnavigation/DetourNavMeshQuery.h>
#include <recastnavigation/Recast.h>

#include <algorithm>

namespace {
// Size of a walking unit, and the highest step and steepest slope that it climbs; in metres and degrees.
constexpr float Radius = 0.5f, Height = 2, Climb = 0.4f, Slope = 45;
constexpr float VoxelWidth = 0.25f, VoxelHeight = 0.1f;  // metres

template <class T, void (*Free)(T*)>
struct Deleter {
    void operator()(T* object) const { Free(object); }
};
template <class T, void (*Free)(T*)>
using Owned = std::unique_ptr<T, Deleter<T, Free>>;

/// The faces of all blocks as triangles that face outwards.
struct Triangles {
    std::vector<float> vertices;
    std::vector<int> indices;

    explicit Triangles(std::span<const Block> blocks) {
        for (const Block& block : blocks) {
            const int base = add(block.base), top = add(block.top), count = static_cast<int>(block.top.size());
            for (int i = 1; i + 1 < count; ++i) indices.insert(indices.end(), {top, top + i, top + i + 1});
            for (int i = 0; i < count; ++i) {
                const int next = (i + 1) % count;
                indices.insert(indices.end(), {base + i, base + next, top + next, base + i, top + next, top + i});
            }
        }
    }
    int add(const std::vector<Vec3>& corners) {
        const auto first = static_cast<int>(vertices.size() / 3);
        for (const Vec3 corner : corners) vertices.insert(vertices.end(), {corner.x, corner.y, corner.z});
        return first;
    }
    int count() const { return static_cast<int>(indices.size() / 3); }
};

/// Marks the inside of a block as unwalkable: a high block is hollow to the voxelisation, which sees only its faces.
void markInteriorUnwalkable(rcContext& context, const Block& block, rcCompactHeightfield& field) {
    std::vector<float> plan;
    float low = block.base[0].y, high = block.top[0].y;
    for (const Vec3 corner : block.base) {
        plan.insert(plan.end(), {corner.x, 0, corner.z});
        low = std::min(low, corner.y);
    }
    for (const Vec3 corner : block.top) high = std::min(high, corner.y);
    if (high - low > Climb)  // leaves the voxels of its top walkable
        rcMarkConvexPolyArea(&context, plan.data(), static_cast<int>(block.base.size()), low - VoxelHeight,
                             high - 2 * VoxelHeight, RC_NULL_AREA, field);
}
}  // namespace

struct NavMesh::DetourMesh {
    Owned<dtNavMesh, dtFreeNavMesh> mesh{dtAllocNavMesh()};
    Owned<dtNavMeshQuery, dtFreeNavMeshQuery> query{dtAllocNavMeshQuery()};
};
NavMesh::NavMesh(std::unique_ptr<DetourMesh> mesh) : mMesh(std::move(mesh)) {}
NavMesh::~NavMesh() = default;

std::shared_ptr<const NavMesh> NavMesh::build(std::span<const Block> blocks, Vec3 low, Vec3 high) {
    const std::shared_ptr<const NavMesh> emptyMesh(new NavMesh(nullptr));
    const Triangles triangles(blocks);
    if (triangles.count() == 0) return emptyMesh;
    const float min[] = {low.x, low.y, low.z}, max[] = {high.x, high.y, high.z};
    // The size of a unit in voxels.
    const int walkableHeight = static_cast<int>(std::ceil(Height / VoxelHeight));
    const int walkableClimb = static_cast<int>(Climb / VoxelHeight);
    const int walkableRadius = static_cast<int>(std::ceil(Radius / VoxelWidth));
    rcContext context(false);

    // Voxelises the blocks and keeps the surfaces on which a unit fits.
    int columns = 0, rows = 0;
    rcCalcGridSize(min, max, VoxelWidth, &columns, &rows);
    const Owned<rcHeightfield, rcFreeHeightField> heightfield(rcAllocHeightfield());
    std::vector<unsigned char> areas(static_cast<size_t>(triangles.count()));
    const float* const vertices = triangles.vertices.data();
    const int* const indices = triangles.indices.data();
    const int vertexCount = static_cast<int>(triangles.vertices.size() / 3), count = triangles.count();
    rcMarkWalkableTriangles(&context, Slope, vertices, vertexCount, indices, count, areas.data());
    if (!rcCreateHeightfield(&context, *heightfield, columns, rows, min, max, VoxelWidth, VoxelHeight) ||
        !rcRasterizeTriangles(&context, vertices, vertexCount, indices, areas.data(), count, *heightfield, walkableClimb))
        return emptyMesh;
    rcFilterLowHangingWalkableObstacles(&context, walkableClimb, *heightfield);
    rcFilterLedgeSpans(&context, walkableHeight, walkableClimb, *heightfield);
    rcFilterWalkableLowHeightSpans(&context, walkableHeight, *heightfield);

    // Converts these surfaces to polygons that keep a unit's radius away from walls and edges.
    const Owned<rcCompactHeightfield, rcFreeCompactHeightfield> compactField(rcAllocCompactHeightfield());
    if (!rcBuildCompactHeightfield(&context, walkableHeight, walkableClimb, *heightfield, *compactField)) return emptyMesh;
    for (const Block& block : blocks) markInteriorUnwalkable(context, block, *compactField);
    // Areas, lengths and deviations in voxels.
    constexpr int MinRegionArea = 64, MergedRegionArea = 400, MaxEdgeLength = 48;
    constexpr float MaxContourDeviation = 1.3f;
    const Owned<rcContourSet, rcFreeContourSet> contours(rcAllocContourSet());
    const Owned<rcPolyMesh, rcFreePolyMesh> polyMesh(rcAllocPolyMesh());
    if (!rcErodeWalkableArea(&context, walkableRadius, *compactField) || !rcBuildDistanceField(&context, *compactField) ||
        !rcBuildRegions(&context, *compactField, 0, MinRegionArea, MergedRegionArea) ||
        !rcBuildContours(&context, *compactField, MaxContourDeviation, MaxEdgeLength, *contours) ||
        !rcBuildPolyMesh(&context, *contours, DT_VERTS_PER_POLYGON, *polyMesh) || polyMesh->npolys == 0)
        return emptyMesh;
    std::fill_n(polyMesh->flags, polyMesh->npolys, static_cast<unsigned short>(1));  // queries skip polygons without flags

    // Creates the mesh for path finding from the polygons.
    dtNavMeshCreateParams params{};
    params.verts = polyMesh->verts, params.vertCount = polyMesh->nverts;
    params.polys = polyMesh->polys, params.polyCount = polyMesh->npolys, params.nvp = polyMesh->nvp;
    params.polyAreas = polyMesh->areas, params.polyFlags = polyMesh->flags;
    params.walkableHeight = Height, params.walkableRadius = Radius, params.walkableClimb = Climb;
    std::copy_n(polyMesh->bmin, 3, params.bmin);
    std::copy_n(polyMesh->bmax, 3, params.bmax);
    params.cs = VoxelWidth, params.ch = VoxelHeight, params.buildBvTree = true;
    unsigned char* data = nullptr;
    int size = 0;
    if (!dtCreateNavMeshData(&params, &data, &size)) return emptyMesh;
    auto mesh = std::make_unique<DetourMesh>();
    if (dtStatusFailed(mesh->mesh->init(data, size, DT_TILE_FREE_DATA))) {
        dtFree(data);
        return emptyMesh;
    }
    if (dtStatusFailed(mesh->query->init(mesh->mesh.get(), 2048))) return emptyMesh;
    return std::shared_ptr<const NavMesh>(new NavMesh(std::move(mesh)));
}

std::vector<Vec3> NavMesh::findPath(Vec3 from, Vec3 to) const {
    constexpr int MaxPolygons = 256;
    if (!mMesh) return {};
    const dtNavMeshQuery& query = *mMesh->query;
    const dtQueryFilter everywhere;
    const float range[] = {1, 1, 1};  // the search range in metres; a larger one would find the top of walls
    const auto nearestPolygon = [&](Vec3 at, float* onGround) {
        const float wanted[] = {at.x, at.y, at.z};
        dtPolyRef found = 0;
        query.findNearestPoly(wanted, range, &everywhere, &found, onGround);
        return found;
    };
    float start[3], goal[3];
    const dtPolyRef first = nearestPolygon(from, start), last = nearestPolygon(to, goal);
    dtPolyRef polygons[MaxPolygons];
    int count = 0;
    if (!first || !last) return {};
    if (dtStatusFailed(query.findPath(first, last, start, goal, &everywhere, polygons, &count, MaxPolygons))) return {};
    if (count > 0 && polygons[count - 1] != last) query.closestPointOnPoly(polygons[count - 1], goal, goal, nullptr);
    std::vector<float> corners(MaxPolygons * 3);
    query.findStraightPath(start, goal, polygons, count, corners.data(), nullptr, nullptr, &count, MaxPolygons);
    std::vector<Vec3> path;
    for (size_t i = 0; i < static_cast<size_t>(count) * 3; i += 3) path.push_back({corners[i], corners[i + 1], corners[i + 2]});
    return path;
}
