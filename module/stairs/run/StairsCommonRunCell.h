#pragma once
#include <optional>

#include "Lumora/GCurve.h"
#include "TolvaneDB/PickPredicate.h"
#include "stairs/component/StairsLogicJoin.h"
#include "stairs/run/StairsRunCellBase.h"

class Face;
class ShapeHandleControlData;
class TrfInfo;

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

  // Copies; empty when the cell is not attached to a run.
  OwnerArr<GCurve> getLocationPath() const { return getLocationPathInternal(m_locationPathJustification); }
  OwnerArr<GCurve> getLocationPathInternal(Justification justification) const;
  Err setBasePathBySettingLocationPath(const OwnerArr<GCurve>& locationPath);

  Justification getLocationPathJustification() const { return m_locationPathJustification; }
  void setLocationPathJustification(Justification justification);
  void flipLocationPathJustification();
  // For a run that is reversed or mirrored: its other side comes to lie on the path.
  Err turnOntoLocationPath(const OwnerArr<GCurve>& locationPath);

  // Fits a straight base path to the run: its height, and its length at the ends that may move.
  virtual Err adjustBasePath(bool matchElevation, bool moveStart, bool moveEnd);
  // The same at the end, or at the start of a run that is joined at its end alone.
  Err adjustFreeEnd(bool matchElevation);
  // The same at both ends alike, so that a run that turns comes back when it turns again.
  Err adjustBothEnds();
  virtual Err adjustBasePathForElevationChanged(bool flag);
  // Makes this path, whose end 0 or 1 may move, as long as the treads need and takes it over. How that end moved;
  // none when the path stays as it was.
  virtual std::optional<Trf> fitBasePathToTreads(OwnerArr<GCurve> path, int movingEnd, int numTreads,
                                                 double treadDepth);

  // Whether a run of that width can still be laid out.
  virtual bool isValidRunWidth(double /*width*/) const { return true; }

  // -- Handles and temporary dimensions; see stairs/editing
  virtual void getPicks4KnownShapeHandleCtrls(crs::Set<Pick>& picks) const;
  // Whether the pick has a handle now. The data may be null.
  virtual bool getShapeHandleControlDataImpl(const ADocument* document, const DBView* view, const Pick& pick,
                                             ShapeHandleControlData* data) const;
  // The line along which the handle is dragged; 7: any.
  Err getSpecialAllowedDir(const Pick* pick, XYZ& direction, bool* flag, const DBView* view) const;
  Err createRunWidthTempDim(ADocument* ADoc, ElementId viewId, OwnerArr<Dimension>* Dims) const;
  Err createSelfDims(ADocument* document, const Pick& pick, ElementId viewId, int viewType, const DBView* view,
                     OwnerArr<Dimension>* dimensions, Arr<ElementId>* ids) const override;
  Err getRefsToDimensionFrom(bool flag, const Pick& pick, Arr<TempDimData>& references) const override;
  // The user dragged a reference face of the run.
  virtual Err genericTrfImpl(const Pick* pick, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms);

  // The run's first join at that end, else null.
  const StairsLogicJoin* getLogicInfoAtEnd(EndType end) const;
  StairsLogicJoin* getLogicInfoAtEndFW(EndType end);

  Arr<const GCurve*> getStairsPath() const override;
  void flip() override;
  void getCurvesForAutomaticLanding(EndType end, Owner<GCurve>& path, Owner<GCurve>& left,
                                    Owner<GCurve>& right) const override;
  Err getDataForRunWidthDimCreation_(int& curveId, int* endIndexes, Owner<GLine>* line) const override;

  void getDetermRegenSteps(const Element& element, OwnerArr<RegenStep>& steps) const override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void listParams_(Arr<ElementId>&) const override {}
  Owner<ParameterValue> getParameterValue_(ElementId id) const override;
  Err setParameterValue_(ElementId id, const ParameterValue& value) override;

 protected:
  explicit StairsCommonRunCell(Justification justification) : m_locationPathJustification(justification) {}

  // Names the parents of every layout, or checks that the run can be laid out. With an answer nothing is left to do.
  std::optional<Err> prepareLayout(Arr<Atom>* parents) const;
  const Face* getPickedFace(const Pick* pick) const;
  // Moves what lies beyond the join.
  void moveNeighbours(const StairsLogicJoin& join, const Trf& trf, double rise) const;
  const StairsLogicJoin* getJoinAt(int end) const;  // 0: the start
  // Lifts the bottom (0) or the top (1) of the run, alone or with what is joined there.
  void shiftEnd(int end, double rise);
  void shiftJoinedEnd(const StairsLogicJoin& join, int end, double rise);
  // That end of a line of this length is dragged upstairs; the run grows or shrinks, and the landing at its other end
  // rises or sinks.
  Err pullAgainstLanding(const StairsLogicJoin& join, int end, double upstairs, double length);

 private:
  OwnerArr<GCurve> m_baseLines;
  Justification m_locationPathJustification = StairsRunLocationPathJustification::Center;
};
