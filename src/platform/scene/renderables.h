#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/scene/object.h"
#include "platform/value.h"

// What can be seen in the scene. Components hold state, src/view draws it.

/// All running components of one kind, in the order in which they were switched on.
template <class T>
class Renderable : public Component {
   public:
    static const std::vector<T*>& all() {
        if (list().removedCount > 0) list().compact();
        return list().all;
    }
    void onEnable() override {
        if (list().removedCount > list().all.size() / 2) list().compact();
        mIndex = list().all.size();
        list().all.push_back(static_cast<T*>(this));
    }
    void onDisable() override {
        list().all[mIndex] = nullptr;
        ++list().removedCount;
    }

   private:
    /// Who goes leaves a gap until somebody looks: thousands of effects come and go in a second.
    struct List {
        std::vector<T*> all;
        size_t removedCount = 0;
        void compact() {
            std::erase(all, nullptr);
            for (size_t i = 0; i < all.size(); ++i) static_cast<Renderable*>(all[i])->mIndex = i;
            removedCount = 0;
        }
    };
    static List& list() {
        static List running;
        return running;
    }
    size_t mIndex = 0;
};

/// The active camera with the highest depth shows the scene. What it sees is as large on every screen that is 720 units
/// high; a higher one sees more.
class Camera : public Renderable<Camera> {
   public:
    static Camera* main();

    float fieldOfView = 60;      ///< degrees, over a height of 720 units
    float orthographicSize = 0;  ///< half the height in metres; 0 draws with perspective
    float nearPlane = 0.3f, farPlane = 1000;
    float depth = 0;
    Vec2 center{0.5f, 0.5f};     ///< where on the screen it looks at, in parts of the screen from the top left
    Color background{0.71f, 0.835f, 0.84f, 1};
    /// Pixels from the top left, with the distance before the camera as z; and back.
    Vec3 worldToScreen(Vec3 world) const;
    Vec3 screenToWorld(Vec3 screen) const;
    /// How large a metre is on the screen, so far before the camera.
    float pixelsPerMetre(float distance) const;
};

/// One box of a figure. Its foot may be wider than its top; a limb turns about its joint.
struct Box : Object {
    Vec3 center, size{1, 1, 1};
    float top = 1;           ///< width of the upper side, in parts of the lower
    int tint = -1;           ///< which colour of the figure it takes; -1: its own
    Color color;
    Vec3 joint;              ///< a limb turns about this point
    float lean = 0;          ///< radians to the side
    float bend = 0;          ///< radians forward and back, with `swing` more as the phase goes on
    float swing = 0;
    bool isRaised = false;   ///< belongs to the arm that the figure can raise
    bool glows = false;      ///< a lamp: light and shade leave it as it is

    struct Pose {
        Vec3 center;
        Quat rotation;
    };
    /// How it stands in its figure. The limbs swing between -1 and 1.
    Pose poseAt(float phase, float raise) const;
};

/// A figure made of boxes: the template describes them, state tints and moves them.
class BoxFigure : public Renderable<BoxFigure> {
   public:
    std::vector<std::shared_ptr<Box>> boxes;
    std::vector<Color> colors;
    float phase = 0;   ///< of the walk, radians; 0 stands
    float raise = 0;   ///< how far it raises its arm before itself, radians
    float fall = 0;    ///< how far it has fallen on its back, radians
    float size = 1;    ///< in parts of the full one
    Color tone{1, 1, 1, 0};  ///< what it is coloured with, and how much: white when hit, blue when frozen
    float wave = 0;    ///< how far it sways to the sides along its length, as a dragon does, metres
    float shadow = 0;  ///< radius of the soft disc below, 0 for none
    float fade = 0;    ///< how far one looks through it, at most 1: then a quarter of it is left

    /// How far from its place it can reach, however its limbs turn. The template's boxes never change.
    float boundingRadius() const;
    /// The same number for all figures that have the same boxes.
    uint64_t shapeHash() const;

   private:
    mutable float mBoundingRadius = 0;
    mutable uint64_t mShapeHash = 0;
};

/// A round mark: a plate or a ring on the ground, or, facing the camera, a spark or a puff of smoke.
class Disc : public Renderable<Disc> {
   public:
    enum Form { Soft, Plate, Ring, Light };  ///< light is added to what lies behind
    int form = Soft;
    Color color;
    Vec3 center;
    Vec2 radius{1, 1};
    bool facesCamera = false;
};

/// One rounded panel of a backdrop, in units of which the screen has at least 1280x720. Its left edge moves with the
/// screen's width; without a width or height it reaches to the screen's edge.
struct Panel : Object {
    Rect rect;
    float radius = 0;
    Color top, bottom;
};

/// A flat picture behind everything: sky, far mountains, clouds. Those of lower depth lie behind. Its place moves it.
class Backdrop : public Renderable<Backdrop> {
   public:
    float depth = 0;
    std::vector<std::shared_ptr<Panel>> panels;
};

/// The light that comes from everywhere: from above, from the sides, from below.
struct AmbientLight {
    Color sky{0.78f, 0.79f, 0.79f, 1}, equator{0.74f, 0.755f, 0.79f, 1}, ground{0.70f, 0.72f, 0.79f, 1};
};
AmbientLight& ambientLight();

/// Named values of a surface, for effects that scripts and code switch on.
class Material : public Object {
   public:
    std::string shader;
    ValueMap values;
};
