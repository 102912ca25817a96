#pragma once
#include "Tarvek/ParameterValue.h"
#include "Tarvek/Set.h"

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
