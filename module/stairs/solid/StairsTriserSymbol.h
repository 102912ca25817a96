#pragma once
#include "TolvaneDB/ElementType.h"
#include "frame/Categories.h"

class StairsRunAndLanding;

// Holds the treads, risers and nosings of one run or landing, which draws it by an instance; so they have materials and
// a category of their own. It is made and deleted with its host.
class StairsTriserSymbol : public ElementType {
  RUNTIME_CLASS(StairsTriserSymbol, ElementType)
 public:
  StairsTriserSymbol() = default;
  StairsTriserSymbol(const ControlledDocAccess& access, ElementId hostId);
  // Null when the document refuses it.
  static StairsTriserSymbol* create(ADocument* document, ElementId hostId, bool transient);
  // The same for a new component, which learns its id.
  static void createFor(StairsRunAndLanding& host, bool transient);

  ElementId getHostId() const { return m_hostId; }
  StairsRunAndLanding* getHostElem() const;  // null after a debug warning

  bool hasName() const override { return false; }
  AString getName() const override;
  ElementId getCategoryId() const override { return StairsCategory::treadsAndRisers; }
  Err finishOrGetParents(Arr<Atom>* parents) override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  PatternHelper* getOrCreatePatternHelper() override;
  PartitionHelper* getPartitionHelper() override;

 private:
  ElementId m_hostId;
};
