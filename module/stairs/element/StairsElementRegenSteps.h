#pragma once
#include "TolvaneDB/RegenStep.h"

// The steps that keep the values of a stairs in step with its levels, its type and its components.
Owner<RegenStep> createStairsElementStairsHeightRegenStep(ElementId stairs);          // from the levels
Owner<RegenStep> createStairsElementRiserHeightRegenStep(ElementId stairs);           // from the height and the type
Owner<RegenStep> createStairsElementActualNumberOfRisersRegenStep(ElementId stairs);  // that the components span
// These keep warnings in view of the user.
Owner<RegenStep> createStairsElementCheckCalcRuleRegenStep(ElementId stairs);   // limits of the type
Owner<RegenStep> createStairsElementCheckIntegrityRegenStep(ElementId stairs);  // components reach both ends and join
// Runs and landings of a member of a multistory stairs follow its levels.
Owner<RegenStep> createUpdateMultistoryStairsWhenElevationChangedRegenStep(ElementId stairs);
