#pragma once
#include "TolvaneDB/SketchHelper.h"

class StairsRunAndLanding;

// What a run or landing has to say about its sketch; both have a class of their own with their checks.
class StairsRunAndLandingSketchHelper : public SketchHelper {
  RUNTIME_CLASS(StairsRunAndLandingSketchHelper, SketchHelper)
 public:
  using SketchHelper::SketchHelper;
  StairsRunAndLanding* getStairsRunAndLanding() const;

  ElementId getSketchId(int) const override;
  ResourceId getSketchBasedElementNameIDS() const override;
  bool forceSketchRegen() const override { return true; }
  void getParamSetKeyData(bool& usesCategory) const override { usesCategory = true; }
  void getSketchPlanePatchInfoImpl(int, SketchPlanePatchInfo& info) const override { info = {}; }
  // Boundary lines that were not drawn with the tools only touch. Joined, they stay together when the user moves one.
  void startEditingUpdate() override;
  // A sketched run without a path gets a straight one from its first to its last riser.
  void endEditingUpdate(ADocument* document, bool remakeSupports) override;
  // Every curve that is drawn starts as a riser.
  void updateCurveAuxData(const UserElemCurveDataAccess& access) const override;
  // Lines and arcs, but no full circles.
  TrueFalseMaybe::Enum allowCurveType_SH_impl(ElementId curve, CurveType type, bool isBound,
                                              ResourceId* message) const override;

 protected:
  static std::vector<CurveElem*> findLines(const Sketch& sketch, int type);  // one of StairsCurveData
};
