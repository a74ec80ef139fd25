#pragma once
#include "platform/scene/effect.h"
#include "renderer/color_bytes.h"
#include "renderer/hidden_faces.h"
#include "renderer/render_batch.h"

/// Draws the models and effects of the scene. All boxes are in one vertex buffer, and all flat shapes in another.
class ScenePass {
   public:
    ScenePass();
    void draw(const Camera& camera);

   private:
    /// A vertex of a box's face, in world space.
    struct Vertex {
        Vec3 position;
        ColorBytes color;
    };
    /// A quad in world space with a shape drawn on it; by default a filled ellipse. Lengths are in metres.
    struct Shape {
        Vec3 corners[4];             ///< near left, near right, far left, far right
        Vec2 half;                   ///< half of the width and of the length
        float hole = -1, soft = 0;   ///< radius of the hole, width of the soft edge; relative to the radius
        float border = 0, fill = 2;  ///< border width; progress of a telegraph, which is paler beyond it
        float isRectangular = 0;     ///< 0 or 1
        float light = 0;             ///< 0 covers the background, 1 is added to it; values between mix both
        Vec3 side{0, 0, 1000};       ///< of a sector: inward normal of its right side, and that side's offset
        ColorBytes near{}, far{}, edge{};  ///< colours of the near and far end, and of the border
    };
    /// A model's shadow: a soft disc on the ground.
    struct Shadow {
        Vec3 middle;
        float radius;
    };
    bool isInView(Vec3 position, float radius) const;
    void collect(const BoxFigure& figure);
    void collect(const Disc& disc);
    void collect(const Mark& mark, bool isOverlay = false);
    void collect(const Sparks& sparks);
    void collect(const Ribbon& ribbon);
    void addStroke(const Ribbon& ribbon, const std::vector<Vec3>& points, float progress);
    /// Adds a shape around `middle`. `across` and `along` lead from there to its right and far edge.
    void add(Shape shape, Vec3 middle, Vec3 across, Vec3 along);
    /// Adds a shape that lies in an object's ground plane or faces the camera. `center` is in the object's space. `depthOffset`
    /// moves a lying shape towards the camera, in front of models.
    void addFlat(const Transform& on, Vec3 center, Vec2 radius, bool facesCamera, Shape shape, float depthOffset = 0);
    void addDot(Vec3 at, float radius, Color color, float light);
    void addStreak(Vec3 at, Vec3 heading, float radius, Color color, float light);
    void addBox(Vec3 center, Quat rotation, Vec3 half, float top, float glow, Color color, uint8_t hidden = 0);
    void addRing(Vec3 middle, Vec3 across, Vec3 along, Shape shape, bool isNearHalf);
    /// Returns a colour with the effect's tint. Effects of the player also get more transparent the more of the screen
    /// they cover; `crowdFade` from 0 to 1 scales that.
    Color tintedColor(Color color, const Effect* effect, float crowdFade = 1) const;
    float playerEffectOpacity() const;
    void setCamera(const RenderBatch& batch) const;
    void drawTransparentModels(size_t firstFace);

    RenderBatch mBoxes, mShapes, mShadows;
    // These lists are members, so that their memory is reused in every frame.
    std::vector<Vertex> mVertices;
    std::vector<Shape> mShapeList;
    std::vector<Shadow> mShadowList;
    std::vector<Vec3> mPoints;
    std::vector<std::pair<float, const BoxFigure*>> mFigures;  // sorted by distance
    std::vector<std::pair<float, size_t>> mTransparent;        // of transparent models: fade and end in mVertices
    HiddenFaces mHidden;
    const Camera* mCamera = nullptr;  // the camera that `draw` uses now
    Vec3 mForward, mRight, mUp;       // its axes
    float mPlayerEffectOpacity = 1;
};
