#pragma once
#include "Tarvek/ParameterValue.h"
#include "Tarvek/Set.h"

class ADocument;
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

// Members that were split in two, perhaps again and again. Each plan must get the paths of what it shows.
class SplitMembers {
 public:
  void add(ElementId stairs, ElementId other);  // nothing without the other
  void sharePaths(ADocument& document);         // once all have regenerated

 private:
  std::vector<ElementIdSet> m_families;  // by what they were split from
};

// Among stairs that were one: a path whose stairs its plan does not show goes to one that is shown and has none, and
// any other such stairs gets a path like those that are there.
void sharePathsInFloorPlans(ADocument& document, const ElementIdSet& stairsIds);
// Of a member that is about to go: the multistory stairs holds them until they are shared out among others and itself.
void leavePathsInFloorPlans(const StairsElement& stairs);
