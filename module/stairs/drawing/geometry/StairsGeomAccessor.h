#pragma once
#include "Tarvek/Set.h"
#include "stairs/drawing/geometry/LandingGeomInfo.h"
#include "stairs/drawing/geometry/RunGeomInfo.h"
#include "stairs/drawing/geometry/SupportGeomInfo.h"

class StairsElement;

// The view of a whole stairs: it owns those of its components, from the bottom up. Like them it serves one call.
class StairsGeomAccessor {
 public:
  explicit StairsGeomAccessor(const StairsElement& stairs);
  // None for what is no stairs, and for one with a run that has no sound boundaries.
  static Owner<StairsGeomAccessor> create(const Element* element);
  const StairsElement& getStairsElement() const { return m_stairs; }

  // -- Components. Short supports have no view.
  Arr<const RunGeomInfo*> getRunGeomInfos() const { return borrowViews(m_runs); }
  Arr<const LandingGeomInfo*> getLandingGeomInfos() const { return borrowViews(m_landings); }
  Arr<const SupportGeomInfo*> getSupportGeomInfos() const { return borrowViews(m_supports); }
  const RunGeomInfo* findRunGeomInfo(ElementId id) const { return findViewOf(m_runs, id); }
  const LandingGeomInfo* findLandingGeomInfo(ElementId id) const { return findViewOf(m_landings, id); }
  Arr<const SupportGeomInfo*> findJoinedSupportGeomInfos(ElementId supportId) const;
  bool hasValidRuns() const;
  // One way leads over each landing, and it goes on upwards.
  bool checkLandingJoins() const;

  // -- In plan
  Owner<CurveLoop> getOutlineCurveLoops() const;  // with the supports
  // The paths of all runs, then those of all landings, at the bottom of the stairs.
  const CurveLoop& getFlattenedPathCurves() const { return m_flattenedPath; }

  // -- Elevations
  double getBottomElevation() const;
  double getTopElevation() const;
  double getHeight() const;
  double getBottomComponentElevation() const;
  double getTopComponentElevation() const;
  double getComponentsHeight() const { return getTopComponentElevation() - getBottomComponentElevation(); }

  // -- Repetitions
  int getNumberOfStories() const;
  ElementIdSet getLevelsOfInstances() const;
  Arr<ElementId> getSortedLevelsOfInstances(bool withBaseLevel) const;
  int getGTagOfInstanceOnLevel(ElementId level, double* offset) const;
  int getComponentGInstanceTag(int instance, ElementId component) const;

 private:
  const StairsElement& m_stairs;
  OwnerArr<RunGeomInfo> m_runs;
  OwnerArr<LandingGeomInfo> m_landings;
  OwnerArr<SupportGeomInfo> m_supports;
  CurveLoop m_flattenedPath;
};
using IStairsGeomAccessor = StairsGeomAccessor;
