#pragma once
#include "TolvaneDB/EditScope.h"

class StairsRun;

// The way into the stairs edit mode for callers from outside: start, edit the stairs in transactions, then commit or
// cancel.
class StairsEditScope : public EditScope {
  RUNTIME_CLASS(StairsEditScope, EditScope)
 public:
  StairsEditScope(ADocument* document, const AString& transactionName);

  // A new stairs of the default type between two levels.
  ElementId start(ElementId baseLevelId, ElementId topLevelId);
  ElementId start(ElementId stairsId);

  bool isALevelId(ElementId id) const;
  bool isAStairsId(ElementId id) const;
  bool isPermittedToEdit(ElementId stairsId) const;
  bool isTopLevelHigherThanBaseLevel(ElementId baseLevelId, ElementId topLevelId) const;

  static bool isInStairsEditMode(const ADocument* document, ElementId stairsId);
  static bool isRunInStairsEditMode(const StairsRun* stairsRun);
  static bool isStairsHostInEditMode(const ADocument* document, ElementId stairsCompId);

 private:
  ElementId start_(ElementId baseLevelId, ElementId topLevelId);
  ElementId start_(ElementId stairsId);
};
