#pragma once
#include "TolvaneDB/SketchHelper.h"

class BaseRailing;

// What a railing has to say about the sketch of its path. During an edit it is not registered; afterwards it is again,
// unless the path has left its stairs.
class BaseRailingSketchHelper : public SketchHelper {
  RUNTIME_CLASS(BaseRailingSketchHelper, SketchHelper)
 public:
  using SketchHelper::SketchHelper;
  BaseRailing& getBaseRailing() const;

  ElementId getSketchId(int) const override;
  ResourceId getSketchBasedElementNameIDS() const override;
  bool hasLevelBasedSketch() const override { return true; }
  bool allowSketchPlane(const Sketch&, PlaneValidator* validator) const override;
  void getSketchPlanePatchInfoImpl(int documentVersion, SketchPlanePatchInfo& info) const override;

  void startEditingUpdate() override;
  void endEditingUpdate(ADocument*, bool) override;
  void updateCurveAuxData(const UserElemCurveDataAccess& curve) const override;
  TrueFalseMaybe::Enum allowCurveType_SH_impl(ElementId, CurveType type, bool isBound,
                                              ResourceId* message) const override;
  bool userWantsConstraintsOff() const override;
  bool shouldCreateEditingViewSpecificGRep(ElementId) const override;
  Owner<GRep> getEditingSketchGraphics(const DBView&) const override;  // arrows at the ends of the path
  Err updateForChangedSketch(ADocument* document, Sketch* sketch, Arr<GeomRef>*, FailureDefinitionId* failure) override;

  bool forceSketchRegen() const override { return true; }
  Err getUserParents(Arr<Atom>& parents) const override;
  Err railingRegenHack() override;
};
