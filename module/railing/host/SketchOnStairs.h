#pragma once
#include <map>
#include <numeric>
#include <span>

#include "railing/element/PlaceOnStairs.h"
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

  // What is known of a railing before it lies on the stairs.
  struct Stand {
    ElementId host;                   // the run or landing on which it stands, or the whole stairs
    std::vector<Interval> home = {};  // the heights at which each curve last lay; none of a new railing
    bool isBeside = false;            // see PlaceOnStairs
    bool knowsMiddle = false;         // in place of the heights the middle of all, which an older document keeps
    bool isDrawnAnew = false;         // all of it, and each curve has the heights of the whole former sketch

    // The curves of its path are those of these curve elements.
    static Stand of(const BaseRailing& railing, const Arr<ElementId>& curves);
    Interval findHomeOfAll() const;
  };

  explicit SketchOnStairs(const StairsElement& stairs);
  // A stretch of the curve lies on the component.
  bool carries(ElementId component, const GCurve& curve);
  // One for each curve.
  std::vector<Footing> place(const Arr<const GCurve*>& curves, const Stand& stand);
  PlaceOnStairs findPlace(std::span<const Footing> footings, const Arr<ElementId>& curves);
  // A part of the curve has left the heights at which it last lay, but not half of it.
  bool goesOnFrom(const Interval& home, const GCurve& curve, const Footing& footing) const;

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
    double atHome = 0;                 // the length at the heights at which the curve last lay
    std::optional<double> aside = {};  // how far the curve itself lies off the component, when it does
    std::array<int, 2> treads = {};    // at its ends
    // Where it ends at the first riser of a run: the height that this rises from.
    std::array<std::optional<double>, 2> foot = {};
    std::array<bool, 2> goesOn = {};  // over the same component, on the curve before or behind it

    double getHeight(int end) const { return foot[end].value_or((end ? line.back() : line.front()).height); }
    double getLevelBeyond(int end) const;
  };
  struct Walk {
    int before = -1;       // the walk without its last stretch, or none
    std::size_t last = 0;  // stretch
    bool goesOn = false;   // as a longer one
    const Component* first = nullptr;
    double onHost = 0;  // the longest stretch there, next to nothing where the way only grazes it
    double atHome = 0;
    int numSides = 0;
    int numRetraces = 0;  // back over the side that it came along, where the next flight lies beside it without a well
    double start = 0, lowest = 0, highest = 0;  // heights; the start tells a way there from one back
    double length = 0;
    int numStretches = 1;   // of two equal ways the one over fewer steps and landings is the simpler one
    int numOnLandings = 0;  // along the last riser of a flight lie both

    double findGap(const Interval& heights) const {
      return std::max({0., lowest - heights.end, heights.start - highest});
    }
    double getMiddle() const { return std::midpoint(lowest, highest); }
    bool isBetterThan(const Walk& other) const;
  };

  const Component* getComponent(ElementId id);  // null for other elements
  HeightLine findHeights(const Component& component, const GCurve& curve, const std::vector<TreadWalk::Stay>& stays,
                         const Interval& range) const;
  // The whole curve goes on beyond the ends of the curve, and has the same parameters.
  std::vector<Stretch> findStretches(const Component& component, const GCurve& curve, const GCurve& whole,
                                     std::size_t index) const;
  bool isOneStep(double a, double b) const { return std::abs(a - b) < (1 + nosingSlack) * m_riserHeight; }
  static bool touch(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to);
  static bool runBesideCorner(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to);
  bool leadsTo(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to) const;
  std::vector<Stretch> findAllStretches(const Arr<const GCurve*>& curves, const Stand& stand);
  static bool isCornerBetween(const Arr<const GCurve*>& curves, const Stretch& from, const Stretch& to);
  bool isNextTo(const Arr<const GCurve*>& curves, const Interval& heights, const Component& on) const;
  double measureAt(const HeightLine& line, const Interval& heights) const;
  double findLevelBeside(const Arr<const GCurve*>& curves, const Stand& stand);
  std::vector<Stretch> findWalk(const Arr<const GCurve*>& curves, const Stand& stand);
  void leadSlopesOut(std::span<Stretch> way, double curveEnd, bool turnsThere) const;

  const StairsElement& m_stairs;
  double m_riserHeight;
  std::map<ElementId, Component> m_components;  // those asked for
};
