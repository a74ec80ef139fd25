#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/scene/object.h"
#include "platform/value.h"

// Components that the renderer draws. They only hold state: src/renderer reads it.

/// The base of all visible components. Lists the running ones of each type, in the order in which they were enabled.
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
    /// A disabled component leaves a null entry, and `all()` removes these together: thousands of effects start and end
    /// every second.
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

/// The active camera with the highest depth shows the scene. Objects have the same size relative to the UI on every
/// screen; a wider or higher screen shows more.
class Camera : public Renderable<Camera> {
   public:
    /// Returns the camera that shows the scene, or null.
    static Camera* main();

    float fieldOfView = 60;      ///< vertical, in degrees, for a screen height of 720 UI units
    float orthographicSize = 0;  ///< half of the visible height in metres; 0 for a perspective camera
    float nearPlane = 0.3f, farPlane = 1000;
    float depth = 0;
    Vec2 center{0.5f, 0.5f};     ///< the screen position of the point it looks at, as fractions from the top left
    Color background{0.71f, 0.835f, 0.84f, 1};
    /// Converts a world position to pixels from the top left, with the distance in front of the camera as z.
    /// `screenToWorld` converts back.
    Vec3 worldToScreen(Vec3 world) const;
    Vec3 screenToWorld(Vec3 screen) const;
    /// Returns how many pixels a metre covers at `distance` metres in front of the camera.
    float pixelsPerMetre(float distance) const;
};

/// One box of a figure. Its base can be wider than its top, and it can be a limb, which rotates about its joint.
struct Box : Object {
    Vec3 center, size{1, 1, 1};
    float top = 1;           ///< width of the top face, as a fraction of the base
    int tint = -1;           ///< index of its colour in `BoxFigure::colors`, -1 for its own `color`
    Color color;
    Vec3 joint;              ///< the point about which a limb rotates
    float lean = 0;          ///< rotation to the side, radians
    float bend = 0;          ///< rotation forwards, radians
    float swing = 0;         ///< rotation that the walk adds to `bend`, radians
    bool isRaised = false;   ///< belongs to the arm that `BoxFigure::raise` lifts
    bool glows = false;      ///< light and shade do not change its colour

    struct Pose {
        Vec3 center;
        Quat rotation;
    };
    /// Returns its position and rotation in the figure. `stride` is the progress of the limbs' swing from -1 to 1, `raise`
    /// the lift of the arm in radians.
    Pose poseAt(float stride, float raise) const;
};

/// A model made of boxes. The template defines the boxes, the other fields animate and tint them.
class BoxFigure : public Renderable<BoxFigure> {
   public:
    std::vector<std::shared_ptr<Box>> boxes;
    std::vector<Color> colors;
    float phase = 0;   ///< of the walk cycle, radians; 0 stands still
    float raise = 0;   ///< lift of the arm, radians
    float fall = 0;    ///< how far it has fallen on its back, radians
    float size = 1;    ///< scale, 1 for the full size
    Color tone{1, 1, 1, 0};  ///< tint, with its strength as alpha: white when hit, blue when frozen
    float wave = 0;    ///< sideways amplitude of a long body such as a dragon's, metres
    float shadow = 0;  ///< radius of the soft shadow below it in metres, 0 for none
    float fade = 0;    ///< how far it is faded out, 0 to 1; at 1 a quarter of the opacity is left

    /// Returns how far the figure can extend from its position in any pose, in metres. The boxes must not change.
    float boundingRadius() const;
    /// Returns a number that is equal for all figures with equal boxes.
    uint64_t shapeHash() const;

   private:
    mutable float mBoundingRadius = 0;
    mutable uint64_t mShapeHash = 0;
};

/// A round shape: a disc or ring on the ground or, facing the camera, a spark or a puff of smoke.
class Disc : public Renderable<Disc> {
   public:
    enum Form { Soft, Plate, Ring, Light };  ///< Soft and Light fade towards the edge; Light is added to the background
    int form = Soft;
    Color color;
    Vec3 center;
    Vec2 radius{1, 1};
    bool facesCamera = false;
};

/// One rounded panel of a backdrop, in UI units on a screen of 1280x720. On a wider screen, its left edge stays at the same
/// fraction of the width. Without a width or height, it extends to the edge of the screen.
struct Panel : Object {
    Rect rect;
    float radius = 0;
    Color top, bottom;
};

/// A flat image behind the scene: sky, mountains, clouds. Lower depths lie further back. It moves with its object.
class Backdrop : public Renderable<Backdrop> {
   public:
    float depth = 0;
    std::vector<std::shared_ptr<Panel>> panels;
};

/// Ambient light on surfaces that face up, sideways and down.
struct AmbientLight {
    Color sky{0.78f, 0.79f, 0.79f, 1}, equator{0.74f, 0.755f, 0.79f, 1}, ground{0.70f, 0.72f, 0.79f, 1};
};
AmbientLight& ambientLight();

/// The shader values of a surface, by name. Scripts and code change them for effects.
class Material : public Object {
   public:
    std::string shader;
    ValueMap values;
};
