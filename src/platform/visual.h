#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/object.h"
#include "platform/value.h"

// What can be seen in the scene. Components hold state, src/view draws it.

/// The active camera with the highest depth shows the scene.
class Camera : public Component {
   public:
    static Camera* main();

    float fieldOfView = 60;      ///< degrees, from the top of the picture to its bottom
    float orthographicSize = 0;  ///< half the height in metres; 0 draws with perspective
    float nearPlane = 0.3f, farPlane = 1000;
    float depth = 0;
    Color background{0.71f, 0.835f, 0.84f, 1};
    /// Pixels from the top left, with the distance before the camera as z; and back.
    Vec3 toScreen(Vec3 world) const;
    Vec3 toWorld(Vec3 screen) const;

   private:
    void enable() override;
    void disable() override;
};

/// One box of a figure. Its foot may be wider than its top; a limb turns about its joint.
struct Box : Object {
    Vec3 center, size{1, 1, 1};
    float top = 1;           ///< width of the upper side, in parts of the lower
    int tint = -1;           ///< which colour of the figure it takes; -1: its own
    Color color;
    Vec3 joint;              ///< a limb turns about this point by `swing` radians, as the phase goes on
    float swing = 0;
    float lean = 0;          ///< radians to the side
};

/// A figure made of boxes: the template describes them, state tints and moves them.
class BoxFigure : public Component {
   public:
    std::vector<std::shared_ptr<Box>> boxes;
    std::vector<Color> colors;
    float phase = 0;   ///< of the walk, radians; 0 stands
    float flash = 0;   ///< 0 to 1, towards white
    float shadow = 0;  ///< radius of the soft disc below, 0 for none
};

/// Named values of a surface, for effects that scripts and code switch on.
class Material : public Object {
   public:
    std::string shader;
    ValueMap values;
};
