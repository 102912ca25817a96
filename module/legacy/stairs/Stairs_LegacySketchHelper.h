#pragma once

#include "Lumora/Pick.h"
#include "TolvaneDB/SketchHelper.h"
#include "TolvaneDBCore/FailureDefinitionId.h"

class Stairs_Legacy;

// What an older stairs or ramp allows in its sketch, and makes of it when the user has finished.
class Stairs_LegacySketchHelper : public SketchHelper {
  RUNTIME_CLASS(Stairs_LegacySketchHelper, SketchHelper)
 public:
  using SketchHelper::SketchHelper;
  Stairs_Legacy& getStairs_Legacy() const;

  ElementId getSketchId(int index) const override;
  ResourceId getSketchBasedElementNameIDS() const override;
  bool hasLevelBasedSketch() const override { return true; }
  bool allowSketchPlane(const Sketch& sketch, PlaneValidator* validator) const override;
  void getSketchPlanePatchInfoImpl(int documentVersion, SketchPlanePatchInfo& info) const override;
  void getParamSetKeyData(bool& usesCategory) const override { usesCategory = true; }
  void updateCurveAuxData(const UserElemCurveDataAccess& access) const override;  // a new curve starts as a riser
  TrueFalseMaybe::Enum allowCurveType_SH_impl(ElementId curve, CurveType type, bool isBound,
                                              ResourceId* message) const override;
  // Takes the lines of the sketch over, and gives the stairs its first railings.
  Err updateForChangedSketch(ADocument* document, Sketch* sketch, Arr<GeomRef>* references,
                             FailureDefinitionId* failure) override;
  void updateForNewSketchPlane(ADocument* document, Sketch* sketch, ElementId planeId) override;
  bool forceSketchRegen() const override { return true; }
  Err getUserParents(Arr<Atom>& parents) const override;
};

// All three serve the repair of older documents.
struct SketchUpdateOptions {
  bool flipLead = false;
  bool rejoin = false;  // only a sketch whose boundaries have come apart is changed
  bool simpleLeadTestFirst = false;
};

struct SketchUpdate {
  FailureDefinitionId failure;  // invalid when the sketch is good
  Arr<GeomRef> references;      // the lines at fault
  bool lastBoundaryIsOffLead = true;
};

// Turns the lines of the sketch so that both boundaries and the runs lead upwards, and the risers from left to right.
// What was turned or joined before a failure stays so.
SketchUpdate updateStairsFromSketch(Stairs_Legacy& stairs, const SketchUpdateOptions& options = {});
