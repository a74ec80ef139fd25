#pragma once
#include <vector>

#include "platform/scene/renderables.h"

// Short-lived visual effects. An effect is a template with one `Effect`, its clock, and several parts.

/// The clock of all parts on its object and below it. Parts use fractions of its duration, so a longer one makes the
/// whole effect slower.
class Effect : public Renderable<Effect> {
   public:
    float duration = 0.5f;   ///< seconds; `time` in templates
    bool loops = false;      ///< starts again at its end
    bool isPaused = false;
    bool isHostile = false;  ///< an attack on the player: drawn above other effects, and never faded in a crowd
    Color tint;              ///< tints all parts, so that one white template serves for several colours
    float progress = 0;      ///< 0 at the start, 1 at the end; `age` in scripts
    uint32_t seed = 0;       ///< makes effects of the same template differ in their details
    void onEnable() override;
    void update() override;
};

/// The common fields of all parts. A part is visible while the effect's progress is between `from` and `to`, and
/// changes its colour and size during that time.
template <class T>
class EffectPart : public Renderable<T> {
   public:
    float from = 0, to = 1;
    std::vector<Color> colors;  ///< spread evenly over the part's time
    Curve size;                 ///< factor of the size over the part's time, 1 without keys

    const Effect* effect() const { return this->object().template getInParents<Effect>(); }
    /// Returns the part's own progress: 0 to 1 while visible, less before and more after. 0 without an effect.
    float progress() const {
        const Effect* const clock = effect();
        return clock ? (clock->progress - from) / (to - from) : 0;
    }
};
/// The colour or size factor at this progress, from 0 to 1.
Color colorAt(const std::vector<Color>& colors, float progress);
inline float sizeAt(const Curve& size, float progress) { return size.keys.empty() ? 1 : size.evaluate(progress); }

/// A flat shape on the ground or facing the camera: a disc, ring, sector, rectangle or light spot.
class Mark : public EffectPart<Mark> {
   public:
    enum class Form { Round, Lane };  // Lane is a rectangle
    Form form = Form::Round;
    Vec3 center;
    Vec2 radius{1, 1};  ///< half of its width and length, metres
    float hole = 0;     ///< inner radius of a ring, as a fraction of `radius`
    float arc = 360;    ///< angle of a sector in degrees, centred on forward
    float soft = 0;     ///< width of the fading edge, as a fraction of the radius
    Color edge{0, 0, 0, 0};  ///< colour of the border
    float border = 0;        ///< width of the border, metres
    Curve fill;        ///< of a telegraph: the filled fraction over time, from the centre or the near end on
    float light = 0;   ///< 0 covers the background, 1 is added to it
    float through = 0; ///< visibility through units and effects on it; with `fill`, it always shines through a little
    bool facesCamera = false;
};

/// Many small particles that fly apart, rise or fall. Their positions follow from their index and the time alone.
class Sparks : public EffectPart<Sparks> {
   public:
    enum class Form { Dot, Streak, Cube, Shard };
    Form form = Form::Dot;
    int count = 8;
    Vec3 center;
    float radius = 0.1f;  ///< of each particle, metres
    float area = 0;       ///< radius of the circle in which they start, metres
    float arc = 360;      ///< the angle around forward into which they fly, degrees
    float reach = 1;      ///< distance that they fly outwards, metres
    float rise = 0;       ///< height of their end above their start, metres
    float hop = 0;        ///< height of the arc that they fly, metres
    float life = 1;       ///< lifetime of each, as a fraction of the part's time; below 1 they start one after another
    float light = 0;
};

/// A brush stroke through some points: a cut, a lightning bolt, a beam, or the trail of a moving object.
class Ribbon : public EffectPart<Ribbon> {
   public:
    Vec3 center;
    std::vector<Vec3> points{{0, 0, 0}, {0, 0, 1}};
    Vec3 bow;  ///< an arc in front of the object instead of points, from right to left: radius, degrees and rise
    float width = 0.2f;
    Curve shape;       ///< factor of the width from the first point to the last
    Curve head, tail;  ///< end and start of the drawn part over time, as fractions of the length; 1 and 0 without keys
    Color edge{0, 0, 0, 0};  ///< colour of the border
    float border = 0;        ///< width of the border, metres
    float jag = 0;    ///< how far a lightning bolt deviates from the line, metres
    float trail = 0;  ///< seconds for which a trail remembers the object's positions; it needs no points
    float light = 0;

    struct TrailPoint {
        Vec3 position;  // in the world
        double time;
    };
    const std::vector<TrailPoint>& trailPoints() const { return mTrailPoints; }
    void onEnable() override;
    void lateUpdate() override;

   private:
    std::vector<TrailPoint> mTrailPoints;  // the newest last
    double mNow = 0;                        // pauses with the effect
};

/// Moves its object during the effect, relative to its position in the template.
class Motion : public Component {
   public:
    float from = 0, to = 1;
    std::vector<Vec3> path;  ///< offsets from that position, spread evenly over the time
    float arc = 0;           ///< height of an arc above the path, metres
    Vec3 turn;               ///< degrees about each axis over the whole movement
    Curve ease;              ///< progress on the path over time; linear without keys
    Curve scale;             ///< factor of the size over the whole effect
    float steps = 0;         ///< cycles of a figure's walk or wave during the movement
    void onAwake() override;
    void onEnable() override;
    void lateUpdate() override;

   private:
    Vec3 mPosition, mScale;
    Quat mRotation;
};
