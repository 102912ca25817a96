#pragma once
#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"

class StairsElement;

// A stairs is joined to a floor when the two show no faces where they meet.

// Adds those that have layers and a top.
Err getJoinedFloorIds(const StairsElement* stairs, ElementIdSet* floorIds);
// Whether the floor lies on the base level of the stairs, and the lowest run does not end on its top.
bool cannotExtendToFloor(const StairsElement* stairs, ElementId floorId);
// Keeps that warning for each joined floor of a stairs that is cast in place.
void updateCannotExtendToFloorWarnings(const StairsElement* stairs);
