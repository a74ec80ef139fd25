#pragma once
#include "platform/scene/effect.h"
#include "renderer/color_bytes.h"
#include "renderer/hidden_faces.h"
#include "renderer/render_batch.h"

/// Draws the figures and effects of the scene: all boxes in one call, all flat shapes in another.
class ScenePass {
   public:
    ScenePass();
    void draw(const Camera& camera);

   private:
    /// A corner of a box's side in the world.
    struct Vertex {
        Vec3 place;
        ColorBytes color;
    };
    /// A quad in the world and what is drawn on it: without more it is a plain round plate. Lengths are in metres.
    struct Shape {
        Vec3 corners[4];             ///< left and right of its near end, then of its far end
        Vec2 half;                   ///< of its width and length
        float hole = -1, soft = 0;   ///< both in parts of the radius
        float border = 0, fill = 2;  ///< width of the edge; how much of it is full
        float isRectangular = 0, light = 0;   ///< 1 for an angular one; 1 when it is added to what lies behind
        Vec3 side{0, 0, 1000};       ///< inwards from the right side of a sector, and how far that is moved
        ColorBytes near{}, far{}, edge{};
    };
    /// What a figure darkens: a soft disc on the ground.
    struct Shadow {
        Vec3 middle;
        float radius;
    };
    bool isInView(Vec3 place, float radius) const;
    void collect(const BoxFigure& figure);
    void collect(const Disc& disc);
    void collect(const Mark& mark, bool isOverlay = false);
    void collect(const Sparks& sparks);
    void collect(const Ribbon& ribbon);
    void addStroke(const Ribbon& ribbon, const std::vector<Vec3>& points, float way);
    void add(Shape shape, Vec3 middle, Vec3 across, Vec3 along);
    void addFlat(const Transform& on, Vec3 center, Vec2 radius, bool facesCamera, Shape shape, float depthOffset = 0);
    void addDot(Vec3 at, float radius, Color color, float light);
    void addStreak(Vec3 at, Vec3 heading, float radius, Color color, float light);
    void addBox(Vec3 center, Quat rotation, Vec3 half, float top, float glow, Color color, uint8_t hidden = 0);
    void addRing(Vec3 middle, Vec3 across, Vec3 along, Shape shape, bool isNearHalf);
    /// A part's colour as its effect tints it. The player's own get paler the more of them there are, as far as
    /// `calmed`.
    Color tintedColor(Color color, const Effect* effect, float crowdFade = 1) const;
    float playerEffectOpacity() const;
    void setCamera(const RenderBatch& through) const;
    void drawTransparentModels(size_t face);

    RenderBatch mBoxes, mShapes, mShadows;
    std::vector<Vertex> mVertices;  // kept, so that a frame takes no memory
    std::vector<Shape> mShapeList;
    std::vector<Shadow> mShadowList;
    std::vector<Vec3> mPoints;
    std::vector<std::pair<float, const BoxFigure*>> mFigures;  // by their distance
    std::vector<std::pair<float, size_t>> mTransparent;              // of those one looks through: how far, and where their corners end
    HiddenFaces mHidden;
    const Camera* mCamera = nullptr;  // of this frame
    Vec3 mForward, mRight, mUp;
    float mPlayerEffectOpacity = 1;
};
