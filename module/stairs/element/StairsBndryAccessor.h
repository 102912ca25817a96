#pragma once
#include "Orbisk/CurveLoop.h"
#include "Tarvek/ElementId.h"
#include "stairs/element/RailingPathCurves.h"

class StairsElement;
class StairsLanding;
class StairsRun;

// A part of the outline of a stairs that comes from one component: a side of a run, 0 left or 1 right, or consecutive
// curves of a landing's boundary.
struct BndryNode {
  ElementId m_compId;
  Arr<int> m_crvIdxArr;
  bool operator==(const BndryNode& other) const = default;
};

// Finds the outline of what the runs and landings of a stairs cover, and in it the paths of railings. Made for one
// question and dropped. It walks from component to component by their joins, counter-clockwise; a broken join leaves no
// outline at all.
//
// Flat, every component keeps the height of its own plan curves; else the curves lie in space.
class StairsBndryAccessor {
 public:
  explicit StairsBndryAccessor(const StairsElement* stairs) : m_stairsElem(stairs) {}

  // Appends the component of each curve to the host ids, one list a loop, and the risers at free ends of runs to the
  // ranges, which may be null.
  OwnerArr<CurveLoop> getBoundaryCurveLoops(bool flat, Arr<Arr<RiserRange>>* riserRanges);
  // The outline in space without the risers at free ends. Ask a new accessor: the host ids become those of the paths.
  OwnerArr<CurveLoop> getBoundaryForRailingPath();
  // The same, cut where a path would branch in plan.
  OwnerArr<CurveLoop> getNonOverlapingBoundaryForRailingPath();

  // The run or landing of each curve of each loop.
  const Arr<Arr<ElementId>>& getCrvHostIdArrArr() const { return m_crvHostIdArrArr; }

 private:
  using Nodes = Arr<BndryNode>;
  // The node of a component that holds this index.
  struct Place {
    ElementId component;
    int index = -1;
  };
  // The curves of one node, and how many of them are the riser at a free end.
  struct Unit {
    Owner<CurveLoop> curves;
    int numRiserCurves = 0;
  };

  template <class T>
  const T* get(ElementId id) const;
  bool validateStairsConnectivity() const;
  Nodes collectStairsBndryNodes() const;
  std::optional<Arr<Nodes>> sortBndryNodes(Nodes nodes) const;
  // None where the outline is broken; the node itself where nothing follows.
  std::optional<BndryNode> findNextBdryNode(const BndryNode& current, const Nodes& nodes) const;
  std::optional<Place> findPlaceAfterRun(const StairsRun& run, const BndryNode& current) const;
  std::optional<Place> findPlaceAfterLanding(const StairsLanding& landing, const BndryNode& current) const;
  void startAtBottomRun(Nodes& loop) const;
  Unit makeUnit(const BndryNode& node, const BndryNode& next, bool flat) const;
  void bridgeAlongRiser(Unit& unit, Unit& next, ElementId run, bool leadsToRun) const;
  OwnerArr<CurveLoop> convertNodesToCurveLoop(bool flat, Arr<Nodes> nodeLoops, Arr<Arr<RiserRange>>* riserRanges);

  const StairsElement* m_stairsElem;
  Arr<Arr<ElementId>> m_crvHostIdArrArr;
};
