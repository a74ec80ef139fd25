#pragma once
#include <memory>
#include <span>
#include <vector>

#include "platform/math.h"

/// A solid, upright block over a convex ground plan. Units walk around it, and on its top where that is flat.
struct Block {
    std::vector<Vec3> base, top;  ///< the same corners at the bottom and at the top, clockwise seen from above
};

/// The walkable ground of a scene, for path finding. Any thread can build one; only one thread at a time can query it.
class NavMesh {
   public:
    /// Builds the mesh within the box from `low` to `high`. Never null; empty if there is no space to walk.
    static std::shared_ptr<const NavMesh> build(std::span<const Block> blocks, Vec3 low, Vec3 high);
    /// Returns the corners of the shortest path, with both ends. A path to an unreachable goal ends as near to it as
    /// possible. Empty if one of the positions is more than a metre away from the mesh.
    std::vector<Vec3> findPath(Vec3 from, Vec3 to) const;

    ~NavMesh();

   private:
    struct DetourMesh;
    explicit NavMesh(std::unique_ptr<DetourMesh> mesh);
    std::unique_ptr<DetourMesh> mMesh;
};
