#pragma once
#include "TolvaneDB/ElementType.h"
#include "railing/drawing/RailingCurveLoopData.h"

class ContinuousRail;
class ContinuousRailGStep;
class DBViewPlan;

// Holds the solid, the reference faces and the outlines in plan of one continuous rail, which draws it by instances. It
// is made and deleted with its rail.
class ContinuousRailSymbol : public ElementType {
  RUNTIME_CLASS(ContinuousRailSymbol, ElementType)
 public:
  ContinuousRailSymbol() = default;  // for loading
  ContinuousRailSymbol(const ControlledDocAccess& access, ElementId railId);
  static ContinuousRailSymbol* create(ADocument* document, ElementId railId, bool transient);

  ElementId getHostId() const { return m_hostId; }
  ContinuousRail* getHostElement() const;  // null after a debug warning
  const ContinuousRailGStep* getBaseGStep() const;

  // -- Plans (RailPlanOutlines.cpp, ContinuousRailPlan.cpp). For each stretch of the path an inner and then an outer
  // outline; the outer one has the lines across the ends.
  const OwnerArr<RailingCurveLoopData>& getGRepLoops() const { return m_GRepLoops; }
  void createGRepLoopsForPlanView();
  Owner<GRep> makePlanGRep() const;  // empty, to be drawn by an instance
  // The outlines as the view cuts them, of both generations of railings. False when nothing could be drawn.
  bool addContRailPlanGRep(GRep& target, const DBViewPlan& view) const;

  // -- What the host asks
  bool hasName() const override { return false; }
  AString getName() const override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  PatternHelper* getOrCreatePatternHelper() override;
  PartitionHelper* getPartitionHelper() override;

 private:
  void finishBaseGraphics(const ContinuousRail& rail);

  OwnerArr<RailingCurveLoopData> m_GRepLoops;
  ElementId m_hostId;
};
