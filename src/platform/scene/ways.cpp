#include "platform/scene/ways.h"

#include <recastnavigation/DetourNavMesh.h>
#include <recastnavigation/DetourNavMeshBuilder.h>
#include <recastnavigation/DetourNavMeshQuery.h>
#include <recastnavigation/Recast.h>

#include <algorithm>

namespace {
// Who walks, in metres.
constexpr float Radius = 0.5f, Height = 2, Climb = 0.4f, Slope = 45;
constexpr float Cell = 0.25f, Layer = 0.1f;

template <class T, void (*Free)(T*)>
struct Freed {
    void operator()(T* one) const { Free(one); }
};
template <class T, void (*Free)(T*)>
using Owned = std::unique_ptr<T, Freed<T, Free>>;

/// The sides of all blocks as triangles that face outwards.
struct Triangles {
    std::vector<float> corners;
    std::vector<int> all;

    explicit Triangles(std::span<const Block> blocks) {
        for (const Block& block : blocks) {
            const int foot = add(block.foot), top = add(block.top), count = static_cast<int>(block.top.size());
            for (int i = 1; i + 1 < count; ++i) all.insert(all.end(), {top, top + i, top + i + 1});
            for (int i = 0; i < count; ++i) {
                const int next = (i + 1) % count;
                all.insert(all.end(), {foot + i, foot + next, top + next, foot + i, top + next, top + i});
            }
        }
    }
    int add(const std::vector<Vec3>& places) {
        const auto first = static_cast<int>(corners.size() / 3);
        for (const Vec3 place : places) corners.insert(corners.end(), {place.x, place.y, place.z});
        return first;
    }
    int count() const { return static_cast<int>(all.size() / 3); }
};

/// What lies within a block is no ground, though there would be room for somebody.
void fill(rcContext& context, const Block& block, rcCompactHeightfield& field) {
    std::vector<float> plan;
    float low = block.foot[0].y, high = block.top[0].y;
    for (const Vec3 corner : block.foot) {
        plan.insert(plan.end(), {corner.x, 0, corner.z});
        low = std::min(low, corner.y);
    }
    for (const Vec3 corner : block.top) high = std::min(high, corner.y);
    if (high - low > Climb)
        rcMarkConvexPolyArea(&context, plan.data(), static_cast<int>(block.foot.size()), low - Layer, high - 2 * Layer, RC_NULL_AREA, field);
}
}  // namespace

struct Ways::Mesh {
    Owned<dtNavMesh, dtFreeNavMesh> mesh{dtAllocNavMesh()};
    Owned<dtNavMeshQuery, dtFreeNavMeshQuery> query{dtAllocNavMeshQuery()};
};
Ways::Ways(std::unique_ptr<Mesh> mesh) : mMesh(std::move(mesh)) {}
Ways::~Ways() = default;

std::shared_ptr<const Ways> Ways::build(std::span<const Block> blocks, Vec3 low, Vec3 high) {
    const std::shared_ptr<const Ways> nowhere(new Ways(nullptr));
    const Triangles triangles(blocks);
    if (triangles.count() == 0) return nowhere;
    const float least[] = {low.x, low.y, low.z}, most[] = {high.x, high.y, high.z};
    const int tall = static_cast<int>(std::ceil(Height / Layer)), climb = static_cast<int>(Climb / Layer);
    const int wide = static_cast<int>(std::ceil(Radius / Cell));
    rcContext context(false);

    int columns = 0, rows = 0;
    rcCalcGridSize(least, most, Cell, &columns, &rows);
    const Owned<rcHeightfield, rcFreeHeightField> solid(rcAllocHeightfield());
    std::vector<unsigned char> areas(static_cast<size_t>(triangles.count()));
    const auto corners = static_cast<int>(triangles.corners.size() / 3);
    rcMarkWalkableTriangles(&context, Slope, triangles.corners.data(), corners, triangles.all.data(), triangles.count(), areas.data());
    if (!rcCreateHeightfield(&context, *solid, columns, rows, least, most, Cell, Layer) ||
        !rcRasterizeTriangles(&context, triangles.corners.data(), corners, triangles.all.data(), areas.data(), triangles.count(), *solid, climb))
        return nowhere;
    rcFilterLowHangingWalkableObstacles(&context, climb, *solid);
    rcFilterLedgeSpans(&context, tall, climb, *solid);
    rcFilterWalkableLowHeightSpans(&context, tall, *solid);

    const Owned<rcCompactHeightfield, rcFreeCompactHeightfield> open(rcAllocCompactHeightfield());
    if (!rcBuildCompactHeightfield(&context, tall, climb, *solid, *open)) return nowhere;
    for (const Block& block : blocks) fill(context, block, *open);
    const Owned<rcContourSet, rcFreeContourSet> contours(rcAllocContourSet());
    const Owned<rcPolyMesh, rcFreePolyMesh> ground(rcAllocPolyMesh());
    if (!rcErodeWalkableArea(&context, wide, *open) || !rcBuildDistanceField(&context, *open) ||
        !rcBuildRegions(&context, *open, 0, 64, 400) || !rcBuildContours(&context, *open, 1.3f, 48, *contours) ||
        !rcBuildPolyMesh(&context, *contours, DT_VERTS_PER_POLYGON, *ground) || ground->npolys == 0)
        return nowhere;
    std::fill_n(ground->flags, ground->npolys, static_cast<unsigned short>(1));

    dtNavMeshCreateParams params{};
    params.verts = ground->verts, params.vertCount = ground->nverts;
    params.polys = ground->polys, params.polyCount = ground->npolys, params.nvp = ground->nvp;
    params.polyAreas = ground->areas, params.polyFlags = ground->flags;
    params.walkableHeight = Height, params.walkableRadius = Radius, params.walkableClimb = Climb;
    std::copy_n(ground->bmin, 3, params.bmin);
    std::copy_n(ground->bmax, 3, params.bmax);
    params.cs = Cell, params.ch = Layer, params.buildBvTree = true;
    unsigned char* data = nullptr;
    int size = 0;
    if (!dtCreateNavMeshData(&params, &data, &size)) return nowhere;
    auto mesh = std::make_unique<Mesh>();
    if (dtStatusFailed(mesh->mesh->init(data, size, DT_TILE_FREE_DATA))) {
        dtFree(data);
        return nowhere;
    }
    if (dtStatusFailed(mesh->query->init(mesh->mesh.get(), 2048))) return nowhere;
    return std::shared_ptr<const Ways>(new Ways(std::move(mesh)));
}

std::vector<Vec3> Ways::find(Vec3 from, Vec3 to) const {
    constexpr int Most = 256;
    if (!mMesh) return {};
    const dtNavMeshQuery& query = *mMesh->query;
    const dtQueryFilter everywhere;
    const float near[] = {1, 1, 1};  // so that nobody is sent onto a wall
    const auto placeOf = [&](Vec3 at, float* onGround) {
        const float wanted[] = {at.x, at.y, at.z};
        dtPolyRef found = 0;
        query.findNearestPoly(wanted, near, &everywhere, &found, onGround);
        return found;
    };
    float start[3], goal[3];
    const dtPolyRef first = placeOf(from, start), last = placeOf(to, goal);
    dtPolyRef polygons[Most];
    int count = 0;
    if (!first || !last || dtStatusFailed(query.findPath(first, last, start, goal, &everywhere, polygons, &count, Most))) return {};
    if (count > 0 && polygons[count - 1] != last) query.closestPointOnPoly(polygons[count - 1], goal, goal, nullptr);
    std::vector<float> corners(Most * 3);
    query.findStraightPath(start, goal, polygons, count, corners.data(), nullptr, nullptr, &count, Most);
    std::vector<Vec3> way;
    for (size_t i = 0; i < static_cast<size_t>(count); ++i) way.push_back({corners[i * 3], corners[i * 3 + 1], corners[i * 3 + 2]});
    return way;
}
