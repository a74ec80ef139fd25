// Who touches whom: every running collider stands in the cell of a grid over the ground, and searches look into the cells
// that they can reach. All shapes are boxes with round edges, so one function tells when a point, a ball or a capsule
// comes to them.
#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "platform/class_binding.h"
#include "platform/loop.h"
#include "platform/scene/collision.h"

static std::vector<std::pair<std::string, int32_t>>& layers() {
    static std::vector<std::pair<std::string, int32_t>> known;
    return known;
}
int32_t layerIndex(std::string_view name) {
    for (const auto& [known, number] : layers())
        if (known == name) return number;
    return -1;
}
void registerLayers(std::initializer_list<std::pair<const char*, int32_t>> all) { layers().assign(all.begin(), all.end()); }

// ------------------------------------------------------------------ shapes

namespace {
constexpr float NoHit = 2;  // of a way that is walked from 0 to 1

/// When a point comes within `reach` of the middle.
float sweepPointSphere(Vec3 from, Vec3 way, float reach) {
    const float outside = dot(from, from) - reach * reach;
    if (outside <= 0) return 0;
    const float nearing = dot(from, way), length2 = dot(way, way), root = nearing * nearing - length2 * outside;
    if (nearing >= 0 || root < 0) return NoHit;
    const float part = (-nearing - std::sqrt(root)) / length2;
    return part <= 1 ? part : NoHit;
}

/// When a point comes into a box with sharp edges.
float sweepPointBox(const float* from, const float* way, const float* half) {
    float in = 0, out = 1;
    for (int i = 0; i < 3; ++i) {
        if (way[i] == 0) {
            if (std::abs(from[i]) > half[i]) return NoHit;
            continue;
        }
        const float near = (std::copysign(half[i], -way[i]) - from[i]) / way[i];
        const float far = (std::copysign(half[i], way[i]) - from[i]) / way[i];
        in = std::max(in, near), out = std::min(out, far);
    }
    return in <= out ? in : NoHit;
}

/// When a point comes within `reach` of a box. The square of its distance is a parabola between the places where the way
/// crosses the planes of the box's sides.
float sweepPointRoundedBox(Vec3 from, Vec3 way, Vec3 half, float reach) {
    const float o[]{from.x, from.y, from.z}, d[]{way.x, way.y, way.z}, h[]{half.x, half.y, half.z};
    const auto beyond = [&](int i, float part) {  // how far outside, and on which side
        const float at = o[i] + part * d[i];
        return at > h[i] ? at - h[i] : at < -h[i] ? at + h[i] : 0;
    };
    float start = 0;
    for (int i = 0; i < 3; ++i) start += beyond(i, 0) * beyond(i, 0);
    if (start <= reach * reach) return 0;
    if (reach <= 0) return sweepPointBox(o, d, h);

    std::array<float, 8> stops{};
    size_t count = 1;  // the first is 0
    for (int i = 0; i < 3; ++i)
        for (const float side : {-h[i], h[i]})
            if (const float part = (side - o[i]) / d[i]; part > 0 && part < 1) {
                size_t at = count++;
                for (; stops[at - 1] > part; --at) stops[at] = stops[at - 1];
                stops[at] = part;
            }
    stops[count] = 1;
    for (size_t piece = 0; piece < count; ++piece) {
        const float middle = (stops[piece] + stops[piece + 1]) / 2;
        float a = 0, b = 0, c = -reach * reach;
        for (int i = 0; i < 3; ++i) {
            const float side = beyond(i, middle);
            if (side == 0) continue;
            const float origin = o[i] - std::copysign(h[i], side);
            a += d[i] * d[i], b += origin * d[i], c += origin * origin;
        }
        const float root = b * b - a * c;
        if (root < 0 || a == 0) continue;
        const float in = (-b - std::sqrt(root)) / a, out = (-b + std::sqrt(root)) / a;
        if (in <= stops[piece + 1] && out >= stops[piece]) return std::max(in, stops[piece]);
    }
    return NoHit;
}

struct Body {
    Vec3 center;
    float boundingRadius = 0;  // of a ball around all of it
    int32_t mask = 0;
    int32_t next = -1, previous = -1, cell = -1;
    float radius = 0;
    Vec3 half;  // without the round edge
    Quat rotation;
    Vec3 previousCenter;  // where it was when contacts were last looked for
    bool isNew = true;  // then that was nowhere: whoever switched it on may still put it into place
    Collider* collider = nullptr;
    uint32_t generation = 0;

    bool isBall() const { return half == Vec3(); }
    bool isBox() const { return half.x != 0 || half.z != 0; }
    Vec3 top() const { return rotation * Vec3{0, half.y, 0}; }
};

/// When a ball of this radius, or a point, comes to touch it.
float sweepSphere(const Body& body, Vec3 from, Vec3 way, float radius) {
    const Vec3 apart = from - body.center;
    const float length2 = dot(way, way), part = length2 > 0 ? std::clamp(-dot(apart, way) / length2, 0.0f, 1.0f) : 0;
    const Vec3 nearest = apart + way * part;
    if (const float reach = body.boundingRadius + radius; dot(nearest, nearest) > reach * reach) return NoHit;
    if (body.isBall()) return sweepPointSphere(from - body.center, way, radius + body.radius);
    const Quat back = body.rotation.inverse();
    return sweepPointRoundedBox(back * (from - body.center), back * way, body.half, radius + body.radius);
}

/// Whether some axis has all of one box before all of the other.
bool boxesOverlap(const Body& a, const Body& b) {
    const Vec3 apart = b.center - a.center;
    const auto axes = [](const Body& body) {
        return std::array{body.rotation * Vec3{1, 0, 0}, body.rotation * Vec3{0, 1, 0}, body.rotation * Vec3{0, 0, 1}};
    };
    const std::array<Vec3, 3> ours = axes(a), theirs = axes(b);
    const auto extent = [](const Body& body, const std::array<Vec3, 3>& own, Vec3 axis) {
        return std::abs(dot(own[0], axis)) * body.half.x + std::abs(dot(own[1], axis)) * body.half.y +
               std::abs(dot(own[2], axis)) * body.half.z;
    };
    const auto isSeparatingAxis = [&](Vec3 axis) {
        return std::abs(dot(apart, axis)) > extent(a, ours, axis) + extent(b, theirs, axis) + 1e-6f;
    };
    if (std::ranges::any_of(ours, isSeparatingAxis) || std::ranges::any_of(theirs, isSeparatingAxis)) return false;
    for (const Vec3 one : ours)
        for (const Vec3 other : theirs)
            if (const Vec3 axis = cross(one, other); dot(axis, axis) > 1e-6f && isSeparatingAxis(axis)) return false;
    return true;
}

bool overlaps(const Body& a, const Body& b) {
    if (a.isBox() && b.isBox()) return boxesOverlap(a, b);
    if (a.isBox()) return overlaps(b, a);
    return sweepSphere(b, a.center - a.top(), a.top() * 2, a.radius) <= 1;
}

// ------------------------------------------------------------------ the grid

/// Cells that repeat, so that the world has no edge. Who stands a whole grid away is looked at in vain, which is rare.
struct Grid {
    static constexpr int Width = 64;
    float cellSize, maxRadius;  // what is larger than that stands in the next grid
    std::vector<int32_t> first = std::vector<int32_t>(Width * Width, -1);

    /// Beyond the last column there is nobody, and numbers of columns can still be added.
    int column(float at) const { return toInt(std::floor(std::clamp(at / cellSize, -1e9f, 1e9f))); }
    static int32_t cell(int x, int z) { return (x & (Width - 1)) | (z & (Width - 1)) * Width; }
};
}  // namespace

class CollisionWorld {
   public:
    static CollisionWorld& get() {
        if (!sWorld) Loop::get().onPhase(Phase::Contacts, [world = std::make_shared<CollisionWorld>()] { world->reportContacts(); });
        return *sWorld;
    }
    CollisionWorld() { sWorld = this; }
    ~CollisionWorld() { sWorld = nullptr; }

    void add(Collider& collider);
    void remove(Collider& collider);
    void move(Collider& collider) {
        if (!std::exchange(collider.mHasMoved, true)) mMoved.push_back(collider.mBody);
    }

    /// All that `distance` accepts, which says how far away something is, or that it is not.
    template <class Distance>
    int search(Vec3 low, Vec3 high, int32_t mask, std::span<Hit> hits, Distance distance) {
        mFound.clear();
        forEachNear(low, high, mask, [&](const Body& body) {
            const float at = distance(body);
            if (at < 0) return;
            mFound.push_back({uint64_t{std::bit_cast<uint32_t>(at + 0.0f)} << 32 | body.collider->mSerial, body.collider, at});
        });
        std::ranges::sort(mFound, {}, &Found::key);
        const size_t count = std::min(mFound.size(), hits.size());
        for (size_t i = 0; i < count; ++i) hits[i] = {mFound[i].collider, mFound[i].distance};
        return static_cast<int>(count);
    }

   private:
    struct Found {
        uint64_t key;
        Collider* collider;
        float distance;
    };
    struct Sensor {  // a collider that seeks contacts
        int32_t body, mask;
        size_t first = 0, last = 0;  // whom it touched in the last frame
    };
    struct Contact {
        PooledRef<Collider> seeker, other;
        float part;  // of the seeker's way
        uint32_t serial;
    };

    template <class Act>
    void forEachNear(Vec3 low, Vec3 high, int32_t mask, Act act) {
        reinsertMoved();
        for (size_t level = 0; level < mGrids.size(); ++level) {
            const Grid& grid = mGrids[level];
            const float more = grid.maxRadius;
            const int x1 = grid.column(low.x - more), z1 = grid.column(low.z - more);
            const int x2 = std::min(grid.column(high.x + more), x1 + Grid::Width - 1);
            const int z2 = std::min(grid.column(high.z + more), z1 + Grid::Width - 1);
            for (int z = z1; z <= z2; ++z)
                for (int x = x1; x <= x2; ++x)
                    for (int32_t i = grid.first[size_t(Grid::cell(x, z))]; i >= 0; i = mBodies[size_t(i)].next)
                        if (mBodies[size_t(i)].mask & mask) act(mBodies[size_t(i)]);
        }
        for (int32_t i = mOversized; i >= 0; i = mBodies[size_t(i)].next)
            if (mBodies[size_t(i)].mask & mask) act(mBodies[size_t(i)]);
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
    int32_t mOversized = -1;
    std::vector<Sensor> mSensors;  // by creation
    std::vector<Found> mFound;
    std::vector<Contact> mContacts;
    std::vector<std::pair<int32_t, uint32_t>> mTouching, mTouched;  // bodies and their lives: now, and in the last frame
    uint32_t mLives = 0;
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
    body = {.mask = layer < 0 ? 0 : 1 << layer, .collider = &collider, .generation = ++mLives};
    insertIntoGrid(collider.mBody);

    int32_t mask = 0;
    for (const std::string& name : collider.touches)
        if (const int32_t number = layerIndex(name); number >= 0) mask |= 1 << number;
    if (!mask) return;
    const auto at = std::ranges::upper_bound(mSensors, collider.mSerial, {},
                                             [&](const Sensor& seeker) { return mBodies[size_t(seeker.body)].collider->mSerial; });
    mSensors.insert(at, {collider.mBody, mask});
}

void CollisionWorld::remove(Collider& collider) {
    const int32_t index = std::exchange(collider.mBody, -1);
    if (index < 0) return;
    std::erase_if(mSensors, [index](const Sensor& seeker) { return seeker.body == index; });
    removeFromGrid(index);
    mBodies[size_t(index)].collider = nullptr;
    mBodies[size_t(index)].generation = 0;
    collider.mHasMoved = false;
    mFree.push_back(index);
}

/// Brings everything that moved since the last search to its new place.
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
        body.center = center;  // else it stays where it was
    const Collider::Shape shape = collider.shape(transform.scale());
    body.half = shape.half;
    body.radius = shape.radius;
    body.rotation = body.isBall() ? Quat() : transform.rotation();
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

/// Tells of the contacts that began. A ball that flies fast touches everything on its way.
void CollisionWorld::reportContacts() {
    reinsertMoved();
    mContacts.clear();
    mTouched.swap(mTouching);
    mTouching.clear();
    for (Sensor& seeker : mSensors) {
        Body& body = mBodies[size_t(seeker.body)];
        const Vec3 way = body.isBall() && !std::exchange(body.isNew, false) ? body.center - body.previousCenter : Vec3();
        const Vec3 reach{body.boundingRadius, body.boundingRadius, body.boundingRadius}, before = body.center - way;
        const Vec3 low{std::min(before.x, body.center.x), 0, std::min(before.z, body.center.z)};
        const Vec3 high{std::max(before.x, body.center.x), 0, std::max(before.z, body.center.z)};
        const auto known = std::span(mTouched).subspan(seeker.first, seeker.last - seeker.first);
        seeker.first = mTouching.size();
        const size_t earlier = mContacts.size();
        forEachNear(low - reach, high + reach, seeker.mask, [&](const Body& other) {
            const float part = body.isBall() ? sweepSphere(other, before, way, body.radius) : overlaps(body, other) ? 0 : NoHit;
            if (part > 1) return;
            const std::pair pair(static_cast<int32_t>(&other - mBodies.data()), other.generation);
            if (!body.isBall() || sweepSphere(other, body.center, {}, body.radius) <= 1) mTouching.push_back(pair);  // else it is past
            if (std::ranges::find(known, pair) == known.end())
                mContacts.push_back({body.collider, other.collider, part, other.collider->mSerial});
        });
        std::ranges::sort(std::span(mContacts).subspan(earlier), {},
                          [](const Contact& contact) { return std::pair(contact.part, contact.serial); });
        seeker.last = mTouching.size();
        body.previousCenter = body.center;
    }
    for (size_t i = 0; i < mContacts.size(); ++i) {
        const Contact contact = mContacts[i];
        const auto holds = [&contact] { return contact.seeker && contact.other; };  // an earlier one may have ended it
        for (size_t k = 0; holds() && k < contact.seeker->object().components().size(); ++k)
            contact.seeker->object().components()[k]->onContactBegin(*contact.other);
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
    HandleTable::expirePooledRefs(*this);  // contacts that are still to be told of
}
void Collider::onTransformChanged() {
    if (mBody >= 0) CollisionWorld::get().move(*this);
}

Collider::Shape SphereCollider::shape(Vec3 scale) const { return {{}, radius * largest(scale)}; }
Collider::Shape CapsuleCollider::shape(Vec3 scale) const {
    const float round = radius * std::max(std::abs(scale.x), std::abs(scale.z));
    return {{0, std::max(height * std::abs(scale.y) / 2 - round, 0.0f), 0}, round};
}
Collider::Shape BoxCollider::shape(Vec3 scale) const {
    const Vec3 half = size * scale * 0.5f;
    return {{std::abs(half.x), std::abs(half.y), std::abs(half.z)}, 0};
}

// ------------------------------------------------------------------ searches

int sphereCast(Vec3 from, float radius, Vec3 direction, float distance, int32_t mask, std::span<Hit> hits) {
    const Vec3 way = normalise(direction) * distance, to = from + way, reach{radius, 0, radius};
    const Vec3 low{std::min(from.x, to.x), 0, std::min(from.z, to.z)}, high{std::max(from.x, to.x), 0, std::max(from.z, to.z)};
    return CollisionWorld::get().search(low - reach, high + reach, mask, hits, [&](const Body& body) {
        const float part = sweepSphere(body, from, way, radius);
        return part <= 1 ? part * distance : -1;
    });
}

int overlapBox(Vec3 center, Vec3 half, Quat turn, int32_t mask, std::span<Hit> hits) {
    const float reach = length(half);
    const Body box{.center = center, .boundingRadius = reach, .half = half, .rotation = turn};
    return CollisionWorld::get().search(center - Vec3{reach, 0, reach}, center + Vec3{reach, 0, reach}, mask, hits,
                                    [&](const Body& body) { return overlaps(body, box) ? 0.0f : -1.0f; });
}

int rayCast(Vec3 from, Vec3 direction, float length, int32_t mask, std::span<Hit> hits) {
    const Vec3 way = normalise(direction) * length, to = from + way;
    const Vec3 low{std::min(from.x, to.x), 0, std::min(from.z, to.z)}, high{std::max(from.x, to.x), 0, std::max(from.z, to.z)};
    return CollisionWorld::get().search(low, high, mask, hits, [&](const Body& body) {
        const float part = sweepSphere(body, from, way, 0);
        return part > 0 && part <= 1 ? part * length : -1;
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
