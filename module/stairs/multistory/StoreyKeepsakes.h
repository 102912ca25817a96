#pragma once
#include "frame/Keepsakes.h"

class MultistoryStairs;
class StairsElement;

// What the user gave to the stairs of a storey that another level divides now, so that it got other stairs.
struct StoreyKeepsake {
  RUNTIME_RECORD(StoreyKeepsake, NoBase)
 public:
  StoreyKeepsake() = default;
  explicit StoreyKeepsake(const StairsElement& stairs);
  bool isEmpty() const { return false; }

  double m_askedRiserHeight = 0, m_baseLevelOffset = 0, m_topLevelOffset = 0;
};

// In a multistory stairs, by the levels between which the storey lay.
class StoreyKeepsakesCell : public KeepsakesCell<StoreyKeepsakesCell, std::pair<ElementId, ElementId>, StoreyKeepsake> {
  RUNTIME_CLASS(StoreyKeepsakesCell, Cell)
 public:
  // To the stairs that reaches over the whole storey again, because the level between is gone.
  static void giveTo(StairsElement& stairs, MultistoryStairs& multistory);

  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;
};
