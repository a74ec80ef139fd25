#pragma once
#include <memory>
#include <span>
#include <vector>

#include "platform/math.h"

/// Something solid: an upright block over a convex ground plan. One can walk on it where it is flat, and not through it.
struct Block {
    std::vector<Vec3> base, top;  ///< the same corners below and above, clockwise from above
};

/// The ground on which one can walk, and the ways over it. It never changes, so any thread may build and ask one.
class NavMesh {
   public:
    /// Empty where there is no room to walk.
    static std::shared_ptr<const NavMesh> build(std::span<const Block> blocks, Vec3 low, Vec3 high);
    /// The corners of the shortest way, with both ends; one that leads nowhere near the goal ends as near as it can. Empty when
    /// one of the places is not on this ground.
    std::vector<Vec3> findPath(Vec3 from, Vec3 to) const;

    ~NavMesh();

   private:
    struct DetourMesh;
    explicit NavMesh(std::unique_ptr<DetourMesh> mesh);
    std::unique_ptr<DetourMesh> mMesh;
};
