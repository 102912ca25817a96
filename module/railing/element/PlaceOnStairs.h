#pragma once
#include "Tarvek/Outline.h"
#include "TolvaneDB/Element.h"

class StairsElement;

// How high a curve of a railing last lay on the stairs.
struct CurveOnStairs {
  RUNTIME_RECORD(CurveOnStairs, NoBase)
 public:
  CurveOnStairs() = default;
  CurveOnStairs(ElementId curve, ElementId component, const Interval& risersAbove)
      : m_curve(curve), m_component(component), m_lowest(risersAbove.start), m_highest(risersAbove.end) {}
  Interval findElevations(const StairsElement& stairs) const;
  bool isLevelWith(const CurveOnStairs& other, const StairsElement& stairs) const;  // but for less than a riser

  ElementId m_curve;                   // of the sketch; none for one that is gone
  ElementId m_component;               // a run or landing on which it lay, or none
  double m_lowest = 0, m_highest = 0;  // in riser heights above the bottom of that, or of the stairs
};

// The flights to which a railing belongs that follows no path of its stairs. Others may pass over or under it, so its
// sketch does not tell. It keeps them while its sketch cannot lie there, and comes back to them.
struct PlaceOnStairs {
  RUNTIME_RECORD(PlaceOnStairs, NoBase)
 public:
  // Before the runs and landings go, or the railing leaves them for those of another stairs.
  void leaveComponents(const StairsElement& stairs, const ElementIdPredicate& isLeft);
  // Before the stairs, or only that run, is flipped about an elevation.
  void flip(const StairsElement& stairs, double elevation, ElementId run);

  Arr<CurveOnStairs> m_curves;
  bool m_isBeside = false;  // a piece of a longer railing that lay on a floor, maybe under other flights
};

// In a railing.
class PlaceOnStairsCell : public Cell {
  RUNTIME_CLASS(PlaceOnStairsCell, Cell)
 public:
  void addDeletionParents(const DeletionParentsArgs&, ElementIdSet*, DependencySets*,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs*, const ElementIdPredicate& isDeleted, ADocument* document) override;

  PlaceOnStairs m_place;
};
