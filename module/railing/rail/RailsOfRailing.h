#pragma once
#include "Tarvek/ElementId.h"
#include "Tarvek/Owner.h"

class RegenStep;

// The two steps that compute the loops of rails. Callbacks make the rails and their paths from them.

// Of a railing: it has the rails that its type asks for and the user did not delete, each along its path.
Owner<RegenStep> makeAddOrUpdateRailingContinuousRailsRegenStep(ElementId railingId);
// Of one rail: its path follows its type and its state.
Owner<RegenStep> makeUpdateRailPathRegenStep(ElementId railId);
