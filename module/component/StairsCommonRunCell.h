#pragma once
#include "Lumora/GCurve.h"
#include "component/StairsLogicJoin.h"
#include "run/StairsRunCellBase.h"

class MovePickPredicate;
class ShapeHandleControlData;
class StairsRunAndLanding;
class TrfInfo;

// The cell of a run that is laid out along a path: the straight, spiral and winder run cells derive from it. It keeps
// the run's centre line, the base path. The user draws the location path: the base path moved sideways as the
// justification says.
class StairsCommonRunCell : public StairsRunCellBase {
  RUNTIME_CLASS(StairsCommonRunCell, StairsRunCellBase)
 public:
  using Justification = StairsRunLocationPathJustification::Enum;

  const OwnerArr<GCurve>& getBasePath_() const { return m_baseLines; }
  const OwnerArr<GCurve>& getBasePath() const { return m_baseLines; }
  OwnerArr<GCurve>& getBasePathFW_();  // announces the change
  OwnerArr<GCurve>& getBasePathFW() { return getBasePathFW_(); }
  // All keep copies.
  void setBasePath_(const Arr<const GCurve*>& curves);
  void setBasePath(const Arr<const GCurve*>& curves) { setBasePath_(curves); }
  void setBasePath_(const OwnerArr<GCurve>& curves);
  void setBasePath(const OwnerArr<GCurve>& curves) { setBasePath_(curves); }
  void setBasePath(const GCurve* pBaseCurve);

  OwnerArr<GCurve> getLocationPath_() const { return getLocationPathInternal_(m_locationPathJustification); }
  OwnerArr<GCurve> getLocationPath() const { return getLocationPath_(); }
  OwnerArr<GCurve> getLocationPathInternal(Justification justification) const;
  OwnerArr<GCurve> getLocationPathInternal_(Justification justification) const;
  Err setBasePathBySettingLocationPath_(const OwnerArr<GCurve>& locationPath);
  Err setBasePathBySettingLocationPath(const OwnerArr<GCurve>& locationPath) {
    return setBasePathBySettingLocationPath_(locationPath);
  }

  Justification getLocationPathJustification() const { return m_locationPathJustification; }
  void setLocationPathJustification(Justification justification);
  void setLocationPathJustification_(Justification justification);
  void flipLocationPathJustification_();
  void flipLocationPathJustification() { flipLocationPathJustification_(); }

  // Fits a straight base path to the run: its height, and its length at the ends that may move.
  Err adjustBasePath(bool matchElevation, bool moveStart, bool moveEnd) {
    return adjustBasePath_(matchElevation, moveStart, moveEnd);
  }
  virtual Err adjustBasePath_(bool matchElevation, bool moveStart, bool moveEnd);
  virtual Err adjustBasePathForElevationChanged(bool flag);

  // The run's first join at that end, else null.
  const StairsLogicJoin* getLogicInfoAtEnd(EndType end) const;
  StairsLogicJoin* getLogicInfoAtEndFW(EndType end);

  Arr<const GCurve*> getStairsPath_() const override;
  void flip_() override;
  void getCurvesForAutomaticLanding_(EndType end, Owner<GCurve>& path, Owner<GCurve>& left,
                                     Owner<GCurve>& right) const override;
  Err getDataForRunWidthDimCreation_(int* curveId, int* endIndexes, Owner<GLine>* line) const override;

  void getDetermRegenSteps(const Element& element, OwnerArr<RegenStep>& steps) const override;
  void listParams_(Arr<ElementId>&) const override {}
  Owner<ParameterValue> getParameterValue_(ElementId id) const override;
  Err setParameterValue_(ElementId id, const ParameterValue& value) override;

 private:
  // The element that the cell is attached to when it is a run.
  const StairsRunAndLanding* run() const;

  OwnerArr<GCurve> m_baseLines;
  Justification m_locationPathJustification = StairsRunLocationPathJustification::Center;
};
