#pragma once
#include "stairs/component/ComponentStep.h"

// Puts the risers of the layout in order and finds where they meet the boundaries. Runs list it.
class StairsComponentIntAndBdryInfoRegenStep : public ComponentStep {
  RUNTIME_CLASS(StairsComponentIntAndBdryInfoRegenStep, RegenStep)
 public:
  explicit StairsComponentIntAndBdryInfoRegenStep(ElementId component);

 protected:
  void addParents(const StairsRunAndLanding& component, Arr<Atom>& parents) const override;
  void work(StairsRunAndLanding& component) override;
};

// Makes the tread and run records.
class StairsComponentTreadRunInfoRegenStep : public ComponentStep {
  RUNTIME_CLASS(StairsComponentTreadRunInfoRegenStep, RegenStep)
 public:
  explicit StairsComponentTreadRunInfoRegenStep(ElementId component);

 protected:
  void addParents(const StairsRunAndLanding& component, Arr<Atom>& parents) const override;
  void work(StairsRunAndLanding& component) override;
};

// Posts a failure for each join to a component above that the two no longer bear out.
class CheckStairsRunAndLandingJoinInfoRegenStep : public ComponentStep {
  RUNTIME_CLASS(CheckStairsRunAndLandingJoinInfoRegenStep, RegenStep)
 public:
  explicit CheckStairsRunAndLandingJoinInfoRegenStep(ElementId component);

 protected:
  void addParents(const StairsRunAndLanding& component, Arr<Atom>& parents) const override;
  void work(StairsRunAndLanding& component) override;
};

// Supports whose path or type has gone may be made again.
class DetectOrphanedSupportRegenStep : public ComponentStep {
  RUNTIME_CLASS(DetectOrphanedSupportRegenStep, RegenStep)
 public:
  explicit DetectOrphanedSupportRegenStep(ElementId component);

 protected:
  bool serves(const StairsRunAndLanding& component) const override { return component.getStairsType(); }
  void addParents(const StairsRunAndLanding& component, Arr<Atom>& parents) const override;
  void work(StairsRunAndLanding& component) override;
};

// Has the missing supports made after the round.
class StairsRunAndLandingAutoSupportRegenStep : public ComponentStep {
  RUNTIME_CLASS(StairsRunAndLandingAutoSupportRegenStep, RegenStep)
 public:
  explicit StairsRunAndLandingAutoSupportRegenStep(ElementId component);

 protected:
  bool serves(const StairsRunAndLanding& component) const override { return component.getStairsType(); }
  void addParents(const StairsRunAndLanding& component, Arr<Atom>& parents) const override;
  void work(StairsRunAndLanding& component) override;
};

// Gives a run, landing or support the phases of its stairs.
class SyncStairsComponentPhaseIdsWithStairsRegenStep : public RegenStep {
  RUNTIME_CLASS(SyncStairsComponentPhaseIdsWithStairsRegenStep, RegenStep)
 public:
  explicit SyncStairsComponentPhaseIdsWithStairsRegenStep(ElementId element);
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override;
};
