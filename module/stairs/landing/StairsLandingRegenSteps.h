#pragma once
#include "stairs/component/ComponentStep.h"
#include "stairs/landing/StairsLanding.h"

// A landing keeps its riser index when the stairs' base level, offset or riser height changes.
Owner<RegenStep> createAdjustLandingElevationByStairsElevationsStep(ElementId landing);
// A landing moves by whole risers when the run below begins or ends in another way.
Owner<RegenStep> createAdjustLandingElevationByBeginEndWithRiser(const StairsLanding& landing, const RiserShift& shift);
// An automatic landing follows the component that moved when the tread depth changed; an invalid driver means that it
// stays.
Owner<RegenStep> createAdjustAtomaticLandingByStairsTreadDepthStep(ElementId landing, ElementId driver);

// An automatic landing that lost a run becomes a sketched one; afterwards the curves of its new sketch are joined.
Owner<RegenStep> createConvertAutomaticLandingToSketchedLandingRegenStep(ElementId landing);
Owner<RegenStep> createAutojoinLandingSketchAfterConvertRegenStep(ElementId landing);

// Lays an automatic landing out between its runs, after all components have followed the tread depth. The landing's
// cell lists it.
class AutomaticLandingLayoutStep : public LandingStep {
  RUNTIME_CLASS(AutomaticLandingLayoutStep, RegenStep)
 public:
  explicit AutomaticLandingLayoutStep(ElementId landing);
  void getOrderOnlyParents(const ControlledDocAccess& access, Arr<Atom>& parents) const override;

 protected:
  bool serves(const StairsLanding& landing) const override;
  void addParents(const StairsLanding& landing, Arr<Atom>& parents) const override;
  void work(StairsLanding& landing) override;
};
