#pragma once
#include <functional>
#include <vector>

#include "Tarvek/ParameterValue.h"
#include "Tarvek/Set.h"

class ADocument;
class DBView;
class MultistoryStairs;
class StairsElement;

// What aligning and pinning do with one member of a multistory stairs.
namespace Members {

ElementIdSet placementLevels(const StairsElement& stairs);
double storeyHeight(const StairsElement& stairs);  // for which it is made, from level to level
ElementIdSet levelLandings(const StairsElement& stairs);

// A new member without instances; null after a debug warning.
StairsElement* copy(const StairsElement& stairs, ElementId baseLevel, ElementId topLevel,
                    crs::Map<ElementId, ElementId>* copiedIds = nullptr);
// Answers the tag of the instance. With the first one the stairs itself becomes instance 0, for all that refers to it.
int addInstance(StairsElement& stairs, ElementId level);
// With the last one the stairs is a plain one again, and what belonged to instance 0 is its own.
void removeInstance(StairsElement& stairs, ElementId level);
void removeAllInstances(StairsElement& stairs);

// The values of the parameters that the project gives to stairs. Each instance has its own; a stairs without instances
// holds them itself, whatever the tag.
using BoundValues = crs::Map<ElementId, ParameterValue>;
BoundValues getBoundValues(const StairsElement& stairs, int tag);
void setBoundValues(StairsElement& stairs, int tag, const BoundValues& values);

}  // namespace Members

// Members that get other storeys, for which they may be split. Afterwards each plan has its paths, as the user made
// them, for the stairs that it shows then; one that he deleted stays away.
class ChangingMembers {
 public:
  explicit ChangingMembers(const MultistoryStairs& multistory);
  // Which of the two is new does not matter; nothing without the other. One that goes leaves its paths to the
  // multistory stairs, which then counts as the other.
  void addSplit(ElementId stairs, ElementId other);
  void sharePaths(ADocument& document);  // once all have regenerated

  // What was one stairs, and the levels at which its storeys began or ended.
  struct Family {
    ElementIdSet stairs, levels;
  };

 private:
  ElementId m_multistoryId;
  std::vector<Family> m_families;
};

// Among stairs that were one, or that all take part: a path whose stairs its plan does not show goes to one that is
// shown and has none, and any other such stairs gets a path like those that are there.
using StairsInPlanPredicate = std::function<bool(ElementId stairs, const DBView& plan)>;
void sharePathsInFloorPlans(ADocument& document, const ElementIdSet& stairsIds,
                            const StairsInPlanPredicate& takesPart = nullptr);
// Of a member that is about to go: the multistory stairs holds them until they are shared out or deleted.
void leavePathsInFloorPlans(const StairsElement& stairs);
// The same while it is being deleted: its paths go with it, and others like them are left.
void leavePathsInFloorPlans(const StairsElement& stairs, const ElementIdPredicate& isDeleted);
void deleteLeftPaths(const MultistoryStairs& multistory);

// What was hung on a stairs without instances, and its bound values, go to the one that takes its place on its level.
void handOverStorey(const StairsElement& from, StairsElement& to);
