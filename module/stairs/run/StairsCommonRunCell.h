#pragma once
#include <optional>

#include "Lumora/GCurve.h"
#include "Tarvek/DebugModes.h"
#include "TolvaneDB/PickPredicate.h"
#include "stairs/component/StairsLogicJoin.h"
#include "stairs/run/StairsRunCellBase.h"

class Face;
class ShapeHandleControlData;
class TrfInfo;

namespace DebugModes {
// On: an end of a run that is joined shows a handle too.
extern DebugMode ECO_EnableRunHollowDotControl;
}  // namespace DebugModes

// What the host draws for a handle; the numbers are its own.
enum class RunHandleKind { Point = 0, Across = 1, Outwards = 2, HollowDot = 6 };

// The cell of a run that is laid out along a path: the straight, spiral and winder run cells derive from it. It keeps
// the run's centre line, the base path. The user draws the location path: the base path moved sideways as the
// justification says.
class StairsCommonRunCell : public StairsRunCellBase {
  RUNTIME_CLASS(StairsCommonRunCell, StairsRunCellBase)
 public:
  using Justification = StairsRunLocationPathJustification::Enum;

  StairsCommonRunCell() = default;

  const OwnerArr<GCurve>& getBasePath() const { return m_baseLines; }
  OwnerArr<GCurve>& getBasePathFW();  // announces the change
  // All keep copies.
  void setBasePath(const Arr<const GCurve*>& curves);
  void setBasePath(const OwnerArr<GCurve>& curves);
  void setBasePath(const GCurve* pBaseCurve);

  // Whether the run's layout was made from the base path as it is now.
  bool isLaidOut() const { return m_isLaidOut; }
  void markLaidOut() { m_isLaidOut = true; }

  // Copies; empty when the cell is not attached to a run.
  OwnerArr<GCurve> getLocationPath() const { return getLocationPathInternal(m_locationPathJustification); }
  OwnerArr<GCurve> getLocationPathInternal(Justification justification) const;
  Err setBasePathBySettingLocationPath(const OwnerArr<GCurve>& locationPath);

  Justification getLocationPathJustification() const { return m_locationPathJustification; }
  void setLocationPathJustification(Justification justification);
  void flipLocationPathJustification();

  // Fits a straight base path to the run: its height, and its length at the ends that may move.
  virtual Err adjustBasePath(bool matchElevation, bool moveStart, bool moveEnd);
  virtual Err adjustBasePathForElevationChanged(bool flag);
  // Makes this path, whose end 0 or 1 may move, as long as the treads need and takes it over. How that end moved;
  // none when the path stays as it was.
  virtual std::optional<Trf> fitBasePathToTreads(OwnerArr<GCurve> path, int movingEnd, int numTreads,
                                                 double treadDepth);

  // Whether a run of that width can still be laid out.
  virtual bool isValidRunWidth(double /*width*/) const { return true; }
  // The reference faces that have a handle, and where the handle of one stands; false when it shows none.
  virtual void getPicks4KnownShapeHandleCtrls(crs::Set<Pick>&) const {}
  virtual bool getShapeHandleControlDataImpl(const ADocument*, const DBView*, const Pick&,
                                             ShapeHandleControlData*) const {
    return false;
  }
  // The user dragged a reference face of the run.
  virtual Err genericTrfImpl(const Pick* pick, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms);

  // The run's first join at that end, else null.
  const StairsLogicJoin* getLogicInfoAtEnd(EndType end) const;
  StairsLogicJoin* getLogicInfoAtEndFW(EndType end);

  Arr<const GCurve*> getStairsPath() const override;
  void flip() override;
  void getCurvesForAutomaticLanding(EndType end, Owner<GCurve>& path, Owner<GCurve>& left,
                                    Owner<GCurve>& right) const override;
  Err getDataForRunWidthDimCreation(int* curveId, int* endIndexes, Owner<GLine>* line) const override;
  Err createRunWidthTempDim(ADocument* ADoc, ElementId viewId, OwnerArr<Dimension>* Dims) const;
  Err createSelfDims(ADocument* document, const Pick&, ElementId viewId, int, const DBView*,
                     OwnerArr<Dimension>* dimensions, Arr<ElementId>*) const override;
  // Both ways from the first and from the last riser.
  Err getRefsToDimensionFrom(bool, const Pick&, Arr<TempDimData>& references) const override;

  void getDetermRegenSteps(const Element& element, OwnerArr<RegenStep>& steps) const override;
  void listParams_(Arr<ElementId>&) const override {}
  Owner<ParameterValue> getParameterValue_(ElementId id) const override;
  Err setParameterValue_(ElementId id, const ParameterValue& value) override;

 protected:
  explicit StairsCommonRunCell(Justification justification) : m_locationPathJustification(justification) {}

  // Names the parents of every layout, or checks that the run can be laid out. With an answer nothing is left to do.
  std::optional<Err> prepareLayout(Arr<Atom>* parents) const;
  const Face* getPickedFace(const Pick* pick) const;
  void addHandlePick(const Face* face, crs::Set<Pick>& picks) const;
  // Moves what lies beyond the join.
  void moveNeighbours(const StairsLogicJoin& join, const Trf& trf, double rise) const;
  // Lifts the bottom (0) or the top (1) of the run with what is joined there.
  void shiftJoinedEnd(const StairsLogicJoin& join, int end, double rise);

 private:
  OwnerArr<GCurve> m_baseLines;
  Justification m_locationPathJustification = StairsRunLocationPathJustification::Center;
  bool m_isLaidOut = true;  // not stored
};
