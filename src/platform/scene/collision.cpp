// Collision queries and contacts. Every running collider is in one cell of a grid over the ground, and a query tests only
// the cells in its range. All shapes are boxes with rounded edges, so that one function computes when a moving point,
// sphere or capsule hits them.
#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "platform/class_binding.h"
#include "platform/loop.h"
#include "platform/scene/collision.h"
#include "platform/scripts/report_error.h"

static std::vector<std::pair<std::string, int32_t>>& layers() {
    static std::vector<std::pair<std::string, int32_t>> names;
    return names;
}
/// Returns the index of a layer, or -1 if there is none with this name.
static int32_t layerIndex(std::string_view name) {
    for (const auto& [layer, index] : layers())
        if (layer == name) return index;
    return -1;
}
void registerLayers(std::initializer_list<std::pair<const char*, int32_t>> all) { layers().assign(all.begin(), all.end()); }

// ------------------------------------------------------------------ shapes

namespace {
// The functions below return when a moving shape first touches another one: 0 at its start, 1 at the end of its
// displacement, NoHit if never.
constexpr float NoHit = 2;

/// A point against a sphere around the origin.
float sweepPointSphere(Vec3 from, Vec3 displacement, float radius) {
    const float outside = dot(from, from) - radius * radius;
    if (outside <= 0) return 0;
    const float nearing = dot(from, displacement), length2 = dot(displacement, displacement);
    const float discriminant = nearing * nearing - length2 * outside;
    if (nearing >= 0 || discriminant < 0) return NoHit;
    const float t = (-nearing - std::sqrt(discriminant)) / length2;
    return t <= 1 ? t : NoHit;
}

/// A point against a box around the origin with sharp edges. `half` is half of its size.
float sweepPointBox(const float* from, const float* displacement, const float* half) {
    float in = 0, out = 1;
    for (int i = 0; i < 3; ++i) {
        if (displacement[i] == 0) {
            if (std::abs(from[i]) > half[i]) return NoHit;
            continue;
        }
        const float near = (std::copysign(half[i], -displacement[i]) - from[i]) / displacement[i];
        const float far = (std::copysign(half[i], displacement[i]) - from[i]) / displacement[i];
        in = std::max(in, near), out = std::min(out, far);
    }
    return in <= out ? in : NoHit;
}

/// A point against a box around the origin whose edges are rounded by `radius`. Between the crossings with the planes of
/// the box's faces, the squared distance to the box is a parabola over time.
float sweepPointRoundedBox(Vec3 from, Vec3 displacement, Vec3 half, float radius) {
    const float o[]{from.x, from.y, from.z}, d[]{displacement.x, displacement.y, displacement.z}, h[]{half.x, half.y, half.z};
    const auto beyond = [&](int i, float t) {  // the signed distance to the box along axis i, 0 within
        const float at = o[i] + t * d[i];
        return at > h[i] ? at - h[i] : at < -h[i] ? at + h[i] : 0;
    };
    float start = 0;
    for (int i = 0; i < 3; ++i) start += beyond(i, 0) * beyond(i, 0);
    if (start <= radius * radius) return 0;
    if (radius <= 0) return sweepPointBox(o, d, h);

    std::array<float, 8> crossings{};
    size_t count = 1;  // the first is 0
    for (int i = 0; i < 3; ++i)
        for (const float side : {-h[i], h[i]})
            if (const float t = (side - o[i]) / d[i]; t > 0 && t < 1) {
                size_t at = count++;
                for (; crossings[at - 1] > t; --at) crossings[at] = crossings[at - 1];
                crossings[at] = t;
            }
    crossings[count] = 1;
    for (size_t piece = 0; piece < count; ++piece) {
        const float middle = (crossings[piece] + crossings[piece + 1]) / 2;
        float a = 0, b = 0, c = -radius * radius;
        for (int i = 0; i < 3; ++i) {
            const float side = beyond(i, middle);
            if (side == 0) continue;
            const float origin = o[i] - std::copysign(h[i], side);
            a += d[i] * d[i], b += origin * d[i], c += origin * origin;
        }
        const float discriminant = b * b - a * c;
        if (discriminant < 0 || a == 0) continue;
        const float in = (-b - std::sqrt(discriminant)) / a, out = (-b + std::sqrt(discriminant)) / a;
        if (in <= crossings[piece + 1] && out >= crossings[piece]) return std::max(in, crossings[piece]);
    }
    return NoHit;
}

/// The shape of a running collider, in world coordinates.
struct Body {
    Vec3 center;
    float boundingRadius = 0;  // of the sphere around the whole shape
    int32_t mask = 0;
    int32_t next = -1, previous = -1, cell = -1;
    float radius = 0;
    Vec3 half;  // half of the size, without the rounding
    Quat rotation;
    Vec3 previousCenter;  // at the last search for contacts
    bool isNew = true;  // previousCenter is not valid yet: new objects are still moved to their position
    Collider* collider = nullptr;
    uint32_t generation = 0;

    bool isSphere() const { return half == Vec3(); }
    bool isBox() const { return half.x != 0 || half.z != 0; }
    /// Returns the vector from the centre to the upper end of a capsule's axis.
    Vec3 top() const { return rotation * Vec3{0, half.y, 0}; }
};

/// A sphere against any shape. With radius 0, it is a point.
float sweepSphere(const Body& body, Vec3 from, Vec3 displacement, float radius) {
    const Vec3 offset = from - body.center;
    const float length2 = dot(displacement, displacement);
    const float t = length2 > 0 ? std::clamp(-dot(offset, displacement) / length2, 0.0f, 1.0f) : 0;
    const Vec3 nearest = offset + displacement * t;
    if (const float range = body.boundingRadius + radius; dot(nearest, nearest) > range * range) return NoHit;
    if (body.isSphere()) return sweepPointSphere(from - body.center, displacement, radius + body.radius);
    const Quat back = body.rotation.inverse();
    return sweepPointRoundedBox(back * (from - body.center), back * displacement, body.half, radius + body.radius);
}

/// Uses the separating axis theorem: boxes are apart if their projections on some axis are.
bool boxesOverlap(const Body& a, const Body& b) {
    const Vec3 offset = b.center - a.center;
    const auto axes = [](const Body& body) {
        return std::array{body.rotation * Vec3{1, 0, 0}, body.rotation * Vec3{0, 1, 0}, body.rotation * Vec3{0, 0, 1}};
    };
    const std::array<Vec3, 3> axesA = axes(a), axesB = axes(b);
    const auto extent = [](const Body& body, const std::array<Vec3, 3>& boxAxes, Vec3 axis) {
        return std::abs(dot(boxAxes[0], axis)) * body.half.x + std::abs(dot(boxAxes[1], axis)) * body.half.y +
               std::abs(dot(boxAxes[2], axis)) * body.half.z;
    };
    const auto isSeparatingAxis = [&](Vec3 axis) {
        return std::abs(dot(offset, axis)) > extent(a, axesA, axis) + extent(b, axesB, axis) + 1e-6f;
    };
    if (std::ranges::any_of(axesA, isSeparatingAxis) || std::ranges::any_of(axesB, isSeparatingAxis)) return false;
    for (const Vec3 axisA : axesA)
        for (const Vec3 axisB : axesB)
            if (const Vec3 axis = cross(axisA, axisB); dot(axis, axis) > 1e-6f && isSeparatingAxis(axis)) return false;
    return true;
}

bool overlaps(const Body& a, const Body& b) {
    if (a.isBox() && b.isBox()) return boxesOverlap(a, b);
    if (a.isBox()) return overlaps(b, a);
    return sweepSphere(b, a.center - a.top(), a.top() * 2, a.radius) <= 1;
}

// ------------------------------------------------------------------ the grid

/// A grid whose cells repeat every `Width` columns and rows, so that the world has no bounds. Queries also test colliders
/// that are whole grids away; these are rare and cost only time.
struct Grid {
    static constexpr int Width = 64;
    float cellSize, maxRadius;  // metres; larger colliders are in the next grid
    std::vector<int32_t> first = std::vector<int32_t>(Width * Width, -1);

    /// Clamps far positions, so that adding to a column never overflows.
    int column(float at) const { return toInt(std::floor(std::clamp(at / cellSize, -1e9f, 1e9f))); }
    static int32_t cell(int x, int z) { return (x & (Width - 1)) | (z & (Width - 1)) * Width; }
};
}  // namespace

class CollisionWorld {
   public:
    static CollisionWorld& get() {
        if (!sWorld)
            Loop::get().onPhase(Phase::Contacts, [world = std::make_shared<CollisionWorld>()] { world->reportContacts(); });
        return *sWorld;
    }
    CollisionWorld() { sWorld = this; }
    ~CollisionWorld() { sWorld = nullptr; }

    void add(Collider& collider);
    void remove(Collider& collider);
    void move(Collider& collider) {
        if (!std::exchange(collider.mHasMoved, true)) mMoved.push_back(collider.mBody);
    }

    /// Finds the nearest bodies in the area. `distance` returns the distance of a body, or a negative number to reject
    /// it.
    template <class Distance>
    int search(Vec3 low, Vec3 high, int32_t mask, std::span<Hit> hits, Distance distance) {
        mFound.clear();
        forEachNear(low, high, mask, [&](const Body& body) {
            const float found = distance(body);
            if (found < 0) return;
            const uint64_t distanceBits = std::bit_cast<uint32_t>(found + 0.0f);  // the sum turns -0 into 0
            mFound.push_back({distanceBits << 32 | body.collider->mSerial, body.collider, found});
        });
        std::ranges::sort(mFound, {}, &Found::key);
        const size_t count = std::min(mFound.size(), hits.size());
        for (size_t i = 0; i < count; ++i) hits[i] = {mFound[i].collider, mFound[i].distance};
        return static_cast<int>(count);
    }

   private:
    struct Found {
        uint64_t key;  // sorts by distance, then by age: the bits of positive floats sort like the floats
        Collider* collider;
        float distance;
    };
    struct Sensor {  // a collider with `touches`
        int32_t body, mask;
        size_t first = 0, last = 0;  // what it touches: a range of mTouching
    };
    struct Contact {
        PooledRef<Collider> sensor, other;
        float t;  // when they touched, on the sensor's path since the last frame
        uint32_t serial;
    };

    /// Calls `action` with all bodies that can touch the area between `low` and `high`, and some further ones. Ignores y.
    template <class Action>
    void forEachNear(Vec3 low, Vec3 high, int32_t mask, Action action) {
        reinsertMoved();
        for (size_t level = 0; level < mGrids.size(); ++level) {
            const Grid& grid = mGrids[level];
            const float margin = grid.maxRadius;
            const int x1 = grid.column(low.x - margin), z1 = grid.column(low.z - margin);
            const int x2 = std::min(grid.column(high.x + margin), x1 + Grid::Width - 1);
            const int z2 = std::min(grid.column(high.z + margin), z1 + Grid::Width - 1);
            for (int z = z1; z <= z2; ++z)
                for (int x = x1; x <= x2; ++x)
                    for (int32_t i = grid.first[size_t(Grid::cell(x, z))]; i >= 0; i = mBodies[size_t(i)].next)
                        if (mBodies[size_t(i)].mask & mask) action(mBodies[size_t(i)]);
        }
        for (int32_t i = mOversized; i >= 0; i = mBodies[size_t(i)].next)
            if (mBodies[size_t(i)].mask & mask) action(mBodies[size_t(i)]);
    }
    void reinsertMoved();
    void insertIntoGrid(int32_t index);
    void removeFromGrid(int32_t index);
    int32_t& firstOf(int32_t cell) {
        constexpr int32_t Cells = Grid::Width * Grid::Width;
        return cell < 0 ? mOversized : mGrids[size_t(cell / Cells)].first[size_t(cell % Cells)];
    }
    void reportContacts();

    static inline CollisionWorld* sWorld = nullptr;
    std::vector<Body> mBodies;
    std::vector<int32_t> mFree, mMoved;
    std::array<Grid, 2> mGrids{Grid{2, 1}, Grid{8, 4}};
    int32_t mOversized = -1;  // the first collider that is too large for both grids
    std::vector<Sensor> mSensors;  // in order of creation
    std::vector<Found> mFound;
    std::vector<Contact> mContacts;
    std::vector<std::pair<int32_t, uint32_t>> mTouching, mTouched;  // index and generation of bodies: now and a frame ago
    uint32_t mLastGeneration = 0;
};

void CollisionWorld::add(Collider& collider) {
    if (mFree.empty()) {
        mFree.push_back(static_cast<int32_t>(mBodies.size()));
        mBodies.emplace_back();
    }
    collider.mBody = mFree.back();
    mFree.pop_back();
    Body& body = mBodies[size_t(collider.mBody)];
    const int32_t layer = layerIndex(collider.object().layer);
    body = {.mask = layer < 0 ? 0 : 1 << layer, .collider = &collider, .generation = ++mLastGeneration};
    insertIntoGrid(collider.mBody);

    int32_t mask = 0;
    for (const std::string& name : collider.touches)
        if (const int32_t number = layerIndex(name); number >= 0) mask |= 1 << number;
    if (!mask) return;
    const auto serialOf = [this](const Sensor& sensor) { return mBodies[size_t(sensor.body)].collider->mSerial; };
    mSensors.insert(std::ranges::upper_bound(mSensors, collider.mSerial, {}, serialOf), {collider.mBody, mask});
}

void CollisionWorld::remove(Collider& collider) {
    const int32_t index = std::exchange(collider.mBody, -1);
    if (index < 0) return;
    std::erase_if(mSensors, [index](const Sensor& sensor) { return sensor.body == index; });
    removeFromGrid(index);
    mBodies[size_t(index)].collider = nullptr;
    mBodies[size_t(index)].generation = 0;
    collider.mHasMoved = false;
    mFree.push_back(index);
}

/// Updates the cells of all colliders that moved since the last query.
void CollisionWorld::reinsertMoved() {
    for (const int32_t index : mMoved) {
        const Body& body = mBodies[size_t(index)];
        if (!body.collider || !std::exchange(body.collider->mHasMoved, false)) continue;
        removeFromGrid(index);
        insertIntoGrid(index);
    }
    mMoved.clear();
}

void CollisionWorld::removeFromGrid(int32_t index) {
    Body& body = mBodies[size_t(index)];
    if (body.next >= 0) mBodies[size_t(body.next)].previous = body.previous;
    (body.previous >= 0 ? mBodies[size_t(body.previous)].next : firstOf(body.cell)) = body.next;
}

void CollisionWorld::insertIntoGrid(int32_t index) {
    Body& body = mBodies[size_t(index)];
    const Collider& collider = *body.collider;
    const Transform& transform = collider.transform();
    if (const Vec3 center = transform.toWorld(collider.center); !std::isnan(center.x + center.y + center.z))
        body.center = center;  // a position that is no number is ignored
    const Collider::Shape shape = collider.shape(transform.scale());
    body.half = shape.half;
    body.radius = shape.radius;
    body.rotation = body.isSphere() ? Quat() : transform.rotation();
    body.boundingRadius = length(shape.half) + shape.radius;

    body.cell = -1;
    for (size_t level = mGrids.size(); level-- > 0;)
        if (const Grid& grid = mGrids[level]; body.boundingRadius <= grid.maxRadius)
            body.cell = static_cast<int32_t>(level) * Grid::Width * Grid::Width +
                        Grid::cell(grid.column(body.center.x), grid.column(body.center.z));
    int32_t& first = firstOf(body.cell);
    body.previous = -1;
    body.next = first;
    if (first >= 0) mBodies[size_t(first)].previous = index;
    first = index;
}

/// Calls `onContactBegin` for all new contacts. A sphere touches everything on its path since the last frame.
void CollisionWorld::reportContacts() {
    reinsertMoved();
    mContacts.clear();
    mTouched.swap(mTouching);
    mTouching.clear();
    for (Sensor& sensor : mSensors) {
        Body& body = mBodies[size_t(sensor.body)];
        const bool isSwept = body.isSphere() && !std::exchange(body.isNew, false);
        const Vec3 displacement = isSwept ? body.center - body.previousCenter : Vec3();
        const Vec3 extent{body.boundingRadius, body.boundingRadius, body.boundingRadius}, before = body.center - displacement;
        const Vec3 low{std::min(before.x, body.center.x), 0, std::min(before.z, body.center.z)};
        const Vec3 high{std::max(before.x, body.center.x), 0, std::max(before.z, body.center.z)};
        const auto previous = std::span(mTouched).subspan(sensor.first, sensor.last - sensor.first);
        sensor.first = mTouching.size();
        const size_t firstContact = mContacts.size();
        forEachNear(low - extent, high + extent, sensor.mask, [&](const Body& other) {
            const float t = body.isSphere()         ? sweepSphere(other, before, displacement, body.radius)
                            : overlaps(body, other) ? 0
                                                    : NoHit;
            if (t > 1) return;
            const std::pair pair(static_cast<int32_t>(&other - mBodies.data()), other.generation);
            const bool hasPassed = body.isSphere() && sweepSphere(other, body.center, {}, body.radius) > 1;
            if (!hasPassed) mTouching.push_back(pair);
            if (std::ranges::find(previous, pair) == previous.end())
                mContacts.push_back({body.collider, other.collider, t, other.collider->mSerial});
        });
        std::ranges::sort(std::span(mContacts).subspan(firstContact), {},
                          [](const Contact& contact) { return std::pair(contact.t, contact.serial); });
        sensor.last = mTouching.size();
        body.previousCenter = body.center;
    }
    for (size_t i = 0; i < mContacts.size(); ++i) {
        const Contact contact = mContacts[i];
        const auto isValid = [&contact] { return contact.sensor && contact.other; };  // hooks can disable both
        for (size_t k = 0; isValid() && k < contact.sensor->object().components().size(); ++k) {
            Component& component = *contact.sensor->object().components()[k];
            try {
                component.onContactBegin(*contact.other);
            } catch (const std::exception& error) {  // the other contacts are still reported
                reportHookError(component, "onContactBegin", error);
            }
        }
    }
}

// ------------------------------------------------------------------ colliders

static float largest(Vec3 scale) { return std::max({std::abs(scale.x), std::abs(scale.y), std::abs(scale.z)}); }

void Collider::onAwake() {
    static uint32_t serials = 0;
    mSerial = ++serials;
}
void Collider::onEnable() { CollisionWorld::get().add(*this); }
void Collider::onDisable() {
    if (mBody < 0) return;
    CollisionWorld::get().remove(*this);
    HandleTable::expirePooledRefs(*this);  // drops the contacts that are not reported yet
}
void Collider::onTransformChanged() {
    if (mBody >= 0) CollisionWorld::get().move(*this);
}

Collider::Shape SphereCollider::shape(Vec3 scale) const { return {{}, radius * largest(scale)}; }
Collider::Shape CapsuleCollider::shape(Vec3 scale) const {
    const float rounding = radius * std::max(std::abs(scale.x), std::abs(scale.z));
    return {{0, std::max(height * std::abs(scale.y) / 2 - rounding, 0.0f), 0}, rounding};
}
Collider::Shape BoxCollider::shape(Vec3 scale) const {
    const Vec3 half = size * scale * 0.5f;
    return {{std::abs(half.x), std::abs(half.y), std::abs(half.z)}, 0};
}

// ------------------------------------------------------------------ queries

int sphereCast(Vec3 from, float radius, Vec3 direction, float distance, int32_t mask, std::span<Hit> hits) {
    const Vec3 displacement = normalise(direction) * distance, to = from + displacement, extent{radius, 0, radius};
    const Vec3 low{std::min(from.x, to.x), 0, std::min(from.z, to.z)}, high{std::max(from.x, to.x), 0, std::max(from.z, to.z)};
    return CollisionWorld::get().search(low - extent, high + extent, mask, hits, [&](const Body& body) {
        const float t = sweepSphere(body, from, displacement, radius);
        return t <= 1 ? t * distance : -1;
    });
}

int overlapBox(Vec3 center, Vec3 half, Quat rotation, int32_t mask, std::span<Hit> hits) {
    const float radius = length(half);
    const Vec3 extent{radius, 0, radius};
    const Body box{.center = center, .boundingRadius = radius, .half = half, .rotation = rotation};
    return CollisionWorld::get().search(center - extent, center + extent, mask, hits,
                                        [&](const Body& body) { return overlaps(body, box) ? 0.0f : -1.0f; });
}

int rayCast(Vec3 from, Vec3 direction, float length, int32_t mask, std::span<Hit> hits) {
    const Vec3 displacement = normalise(direction) * length, to = from + displacement;
    const Vec3 low{std::min(from.x, to.x), 0, std::min(from.z, to.z)}, high{std::max(from.x, to.x), 0, std::max(from.z, to.z)};
    return CollisionWorld::get().search(low, high, mask, hits, [&](const Body& body) {
        const float t = sweepSphere(body, from, displacement, 0);
        return t > 0 && t <= 1 ? t * length : -1;
    });
}

static ClassBinding<Collider, Component> collider("Collider", {
    {"center", &Collider::center},
    {"touches", &Collider::touches},
});
static ClassBinding<SphereCollider, Collider> sphereCollider("SphereCollider", {{"radius", &SphereCollider::radius}});
static ClassBinding<CapsuleCollider, Collider> capsuleCollider("CapsuleCollider", {
    {"radius", &CapsuleCollider::radius},
    {"height", &CapsuleCollider::height},
});
static ClassBinding<BoxCollider, Collider> boxCollider("BoxCollider", {{"size", &BoxCollider::size}});
