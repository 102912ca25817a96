#pragma once
#include "TolvaneDB/Cell.h"
#include "frame/StairsEnumerations.h"

class StairsRunAndLanding;
class StairsSupport;

// What the user gave to a support that has gone by itself: with an edge of its landing, with the supports of its side,
// or to be made anew.
struct SupportKeepsake {
  RUNTIME_RECORD(SupportKeepsake, NoBase)
 public:
  SupportKeepsake() = default;
  explicit SupportKeepsake(const StairsSupport& support);
  bool operator==(const SupportKeepsake&) const = default;
  void giveTo(StairsSupport& support) const;

  ElementId m_typeId;  // this and the horizontal offset are those of a support with a type of its own
  double m_horizontalOffset = 0, m_verticalOffset = 0;
  StairsSupportEndCondition::Enum m_lowerEndCut = StairsSupportEndCondition::Vertical;
  StairsSupportEndCondition::Enum m_upperEndCut = StairsSupportEndCondition::Vertical;
  StairsSupportTrim::Enum m_trimSupportAtUpper = StairsSupportTrim::DoNotTrim;
  StairsLandingSupportType::Enum m_landingSupportType = StairsLandingSupportType::LeftSupport;
};

// A run or landing has the cell while there is something in it. The support that comes back on a curve, which has its
// old tag then, takes its keepsake out.
class SupportKeepsakesCell : public Cell {
  RUNTIME_CLASS(SupportKeepsakesCell, Cell)
 public:
  static void keep(StairsRunAndLanding& host, const StairsSupport& support);
  static void giveBack(StairsRunAndLanding& host, StairsSupport& support);
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

 private:
  crs::Map<int, SupportKeepsake> m_keepsakes;
};
