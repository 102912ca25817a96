#pragma once
#include <map>
#include <numeric>
#include <span>

#include "sweep/HeightLine.h"
#include "sweep/TreadWalk.h"

class BaseRailing;
class StairsRunAndLanding;

// Lays flat curves onto the nosing lines of the runs and onto the landings of a stairs. Made for one question.
class SketchOnStairs {
 public:
  // In riser heights: how far a path may leave uneven nosings to stay straight.
  static constexpr double nosingSlack = 0.25;

  // What lies under one curve. Where no component does, it is level.
  struct Footing {
    HeightLine heights;
    Arr<ElementId> components;  // along the curve
  };

  // Where a railing belongs.
  struct Stand {
    std::optional<Interval> heights = {};                            // none where the stairs is the host of a new one
    enum { OfHost, OfFormerSketch, OfRailing } heightsAre = OfHost;  // those of a former sketch only tell the storey
    std::vector<Interval> ofCurves = {};                             // the heights of each, unless all have the same

    Interval getHeightsOf(std::size_t curve, std::size_t numCurves) const {
      return ofCurves.size() == numCurves ? ofCurves[curve] : *heights;
    }
    static Stand of(const BaseRailing& railing);
    static Stand of(const Element& host);
  };

  explicit SketchOnStairs(const StairsElement& stairs);
  // A stretch of the curve lies on the component.
  bool carries(ElementId component, const GCurve& curve);
  // One for each curve.
  std::vector<Footing> place(const Arr<const GCurve*>& curves, const Stand& stand);
  static std::vector<Interval> findRanges(std::span<const Footing> footings);
  // Of a railing whose curves were just drawn.
  std::vector<Interval> findHeightsOf(const BaseRailing& railing, const Arr<const GCurve*>& curves);

 private:
  struct Component {
    const StairsRunAndLanding* element = nullptr;
    TreadWalk treads;  // a landing counts as one, without risers
  };
  // A curve's way over one component.
  struct Stretch {
    std::size_t curve;
    const Component* component;
    HeightLine line;
    double aside = 0;                // how far the curve itself lies off the component
    std::array<int, 2> treads = {};  // at its ends
    // Where it ends at the first riser of a run: the height that this rises from.
    std::array<std::optional<double>, 2> foot = {};
    std::array<bool, 2> goesOn = {};  // over the same component, on the curve before or behind it

    double getHeight(int end) const { return foot[end].value_or((end ? line.back() : line.front()).height); }
    double getLevelBeyond(int end) const;
    Interval getRange() const;
    bool climbInPoint(int end, const GCurve& curve, double length);
  };
  struct Walk {
    int before = -1;       // the walk without its last stretch, or none
    std::size_t last = 0;  // stretch
    bool goesOn = false;   // as a longer one
    const Component* first = nullptr;
    double start = 0;  // a height: it tells a way there from one back
    int numSides = 1;  // of the sketch, from corner to corner
    Interval heights = {};
    double length = 0;      // less where it lies beside a flight or comes back down the same one
    int numOnLandings = 0;  // along the last riser of a flight lie both
  };

  struct Level {
    double height, distance = HUGE_VAL;  // from the end of its flight
  };

  const Component* getComponent(ElementId id);  // null for other elements
  HeightLine findHeights(const Component& component, const GCurve& curve, const std::vector<TreadWalk::Stay>& stays,
                         const Interval& range) const;
  // The whole curve goes on beyond the ends of that with the index, and has the same parameters.
  std::vector<Stretch> findStretches(const Component& component, const Arr<const GCurve*>& curves, const GCurve& whole,
                                     std::size_t index) const;
  double findDistance(const Stand& stand, const Interval& heights) const;
  bool areOnFloor(const Interval& heights) const;  // that of the ground or the upper one
  bool isOneStep(double a, double b) const { return std::abs(a - b) < (1 + nosingSlack) * m_riserHeight; }
  static bool touch(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to);
  bool leadsTo(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to) const;
  std::vector<Stretch> findAllStretches(const Arr<const GCurve*>& curves, const Stand& stand);
  Level findLevelBeside(const Arr<const GCurve*>& curves, const Stand& stand) const;
  static bool isCornerBetween(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to);
  std::vector<Stretch> findWalk(const Arr<const GCurve*>& curves, const Stand& stand);
  void leadSlopesOut(std::span<Stretch> way, double curveEnd, bool turnsThere) const;

  const StairsElement& m_stairs;
  double m_riserHeight;
  std::map<ElementId, Component> m_components;  // those asked for
};
