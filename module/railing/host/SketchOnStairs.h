#pragma once
#include "Tarvek/ElementId.h"
#include "railing/host/PathsUnderSketch.h"
#include "sweep/TreadWalk.h"

class StairsElement;
class StairsRunAndLanding;

// Lays flat curves onto the nosing lines of the runs and onto the landings of a stairs. From a first curve it walks
// forwards and backwards, from component to component by their joins; what lies on none stays level. Made for one
// question.
class SketchOnStairs {
 public:
  // In riser heights: how far a path may leave uneven nosings to stay straight.
  static constexpr double nosingSlack = 0.25;

  explicit SketchOnStairs(const StairsElement& stairs);
  // Where curves of the sketch follow one of these paths in space, that guides them to the right flight. Of several
  // ways, the one counts on which the sketch begins on the host.
  void follow(const CurveLoop& sketch, const Arr<const CurveLoop*>& railingPaths, ElementId host);

  // A stretch of the curve lies on the component, near the guide if there is one.
  bool carries(ElementId component, const GCurve& curve);
  // The heights over each curve. `visited` gets the components in the order of the curves, and an invalid id for each
  // curve that lies on none.
  std::vector<HeightLine> place(const Arr<const GCurve*>& curves, ElementId host, Arr<ElementId>* visited);

 private:
  // A landing counts as one tread without risers.
  struct Component {
    const StairsRunAndLanding* element = nullptr;
    TreadWalk treads;
  };
  // Where the walk has come to; off the stairs it has only its elevation.
  struct Position {
    const Component* component = nullptr;
    int tread = -1;
    double elevation = 0;
  };
  // A curve's way over one component.
  struct Stretch {
    const Component* component;
    HeightLine line;
    std::array<int, 2> treads, risers;  // at its ends

    Position getPosition(int end) const { return {component, treads[end], (end ? line.back() : line.front()).height}; }
    void flip();
  };
  using Stretches = std::vector<Stretch>;
  // Of one curve. Where it has no way over the stairs, it is level.
  struct Place {
    Stretches way;
    double level = 0;
  };
  using Layout = std::vector<Place>;

  Layout layOut(const Arr<const GCurve*>& curves, const Component& host);
  Layout walkFrom(const Arr<const GCurve*>& curves, std::size_t start, const Stretch& first);
  bool missesRun(const Arr<const GCurve*>& curves, const Layout& layout);
  bool leavesPath(const Arr<const GCurve*>& curves, const Layout& layout) const;
  static double getHeightBeyond(const GCurve& curve, const Stretches& way, int end);

  HeightLine getGuide(const GCurve& curve) const;  // empty where there is none
  const Component* getComponent(ElementId id);     // null for other elements
  Arr<const Component*> getRuns();
  Arr<const Component*> getComponentsAtElevation(double elevation);
  Arr<const Component*> getJoinedComponents(const Component& from, const XYZ& point);

  double getNosingHeight(const Component& component, int tread, int riser, const XYZ& point) const;
  Stretches findStretches(const Component& component, const GCurve& curve, double from) const;
  std::optional<Stretch> findFirstStretch(const Component* component, const GCurve& curve);
  bool agreesWithGuide(const Stretch& stretch, const GCurve& curve);
  std::optional<Stretch> findNextStretch(const GCurve& curve, const HeightLine& guide, double from, const Position& at);
  Stretches walkForwards(const GCurve& curve, const HeightLine& guide, double from, Position& at);
  Stretches walkBackwards(const GCurve& curve, double from, Position& at);
  static void flipAll(Stretches& stretches);
  static HeightLine join(const GCurve& curve, Stretches stretches);
  static void leadSlopesOut(double curveEnd, Stretches& stretches);

  const StairsElement& m_stairs;
  FollowedPath m_guides;
  double m_riserHeight;
  std::map<ElementId, Component> m_components;  // those asked for
};
