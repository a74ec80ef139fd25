#pragma once
#include <vector>

#include "platform/scene/renderables.h"

// What flashes, flies and lies on the ground for a moment. An effect is a template: one clock and some parts.

/// The clock of the parts on its object and below it. They say when they come and go in parts of its time, so an effect
/// that has to last longer is just slower.
class Effect : public Renderable<Effect> {
   public:
    float time = 0.5f;       ///< seconds
    bool loops = false;      ///< begins anew
    bool isPaused = false;
    bool isHostile = false;  ///< hurts the hero: lies above the others and never gets pale in a crowd of them
    Color tint;              ///< colours all its parts: one white template serves several schools
    float age = 0;           ///< from 0 to 1
    uint32_t seed = 0;       ///< two of one template are alike, not the same
    void onEnable() override;
    void update() override;
};

/// What all parts have in common: they are there from one moment of the effect's time to another, and change their
/// colour and size on that way.
template <class T>
class EffectPart : public Renderable<T> {
   public:
    float from = 0, to = 1;
    std::vector<Color> colors;  ///< one after the other
    Curve size;                 ///< in parts of the full size, which it has throughout without one

    const Effect* effect() const { return this->object().template getInParents<Effect>(); }
    /// How far it is on its way, from 0 to 1; below or above while it is not there. Without an effect it stays at 0.
    float progress() const {
        const Effect* const clock = effect();
        return clock ? (clock->age - from) / (to - from) : 0;
    }
};
/// What colour or size something has after this part of its way.
Color colorAt(const std::vector<Color>& colors, float way);
inline float sizeAt(const Curve& size, float way) { return size.keys.empty() ? 1 : size.evaluate(way); }

/// A flat shape on the ground, or one that faces the camera: plate, ring, sector, lane, spot of light.
class Mark : public EffectPart<Mark> {
   public:
    enum class Form { Round, Lane };
    Form form = Form::Round;
    Vec3 center;
    Vec2 radius{1, 1};  ///< half its width and length
    float hole = 0;     ///< of a ring, in parts of the radius
    float arc = 360;    ///< of a sector, degrees; it opens forward
    float soft = 0;     ///< how far its edge fades inwards, in parts of the radius
    Color edge{0, 0, 0, 0};
    float border = 0;  ///< width of the edge, metres
    Curve fill;        ///< of a warning: how much of it is full, from the middle or the near end on
    float light = 0;   ///< 0 covers what lies behind, 1 is added to it
    float through = 0; ///< how much of it is seen through those who stand on it; of a warning, which fills up, a little always is
    bool facesCamera = false;
};

/// Many small things that fly apart, rise or rain. Where one is follows from its number and the time alone.
class Sparks : public EffectPart<Sparks> {
   public:
    enum class Form { Dot, Streak, Cube, Shard };
    Form form = Form::Dot;
    int count = 8;
    Vec3 center;
    float radius = 0.1f;  ///< of each
    float area = 0;       ///< radius of the circle in which they begin
    float arc = 360;      ///< degrees around forward into which they fly
    float reach = 1;      ///< metres that they fly outwards
    float rise = 0;       ///< metres that they end above their start
    float hop = 0;        ///< height of the bow that they fly, metres
    float life = 1;       ///< of each, in parts of the way; shorter ones come one after the other
    float light = 0;
};

/// A stroke of a brush through some points: cut, bolt, beam, or the trail of what it hangs on.
class Ribbon : public EffectPart<Ribbon> {
   public:
    Vec3 center;
    std::vector<Vec3> points{{0, 0, 0}, {0, 0, 1}};
    Vec3 bow;  ///< instead of points: radius, degrees and rise of a bow before its object, from right to left
    float width = 0.2f;
    Curve shape;       ///< its width from the first point to the last, in parts of the full one
    Curve head, tail;  ///< up to where it is drawn and from where on, 1 and 0 without
    Color edge{0, 0, 0, 0};
    float border = 0;
    float jag = 0;    ///< how far lightning leaves the straight way, metres
    float trail = 0;  ///< seconds for which it remembers where it was; then it needs no points
    float light = 0;

    struct TrailPoint {
        Vec3 place;
        double time;
    };
    const std::vector<TrailPoint>& trailPoints() const { return mTrailPoints; }
    void onEnable() override;
    void lateUpdate() override;

   private:
    std::vector<TrailPoint> mTrailPoints;  // the newest last
    double mNow = 0;               // stands still with the effect
};

/// Moves its object over the effect's time, from where the template put it.
class Motion : public Component {
   public:
    float from = 0, to = 1;
    std::vector<Vec3> path;  ///< places beside the first one, one after the other
    float arc = 0;           ///< height of the bow above the path, metres
    Vec3 turn;               ///< degrees about each axis on the whole way
    Curve ease;              ///< how far it is after which part of the way; even without one
    Curve scale;             ///< over the whole time of the effect
    float steps = 0;         ///< steps or waves that a figure makes on the way
    void onAwake() override;
    void lateUpdate() override;

   private:
    Vec3 mPlace, mScale;
    Quat mTurn;
};
