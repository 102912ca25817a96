#pragma once
#include "Tarvek/ElementId.h"

// The built-in categories of the module, and those of the host in which it draws.

// A plan draws each kind of line in one category below its cut and in another above it.
struct CategoryPair {
  ElementId below, above;
  constexpr ElementId of(bool isBelow) const { return isBelow ? below : above; }
};

namespace StairsCategory {
inline constexpr ElementId stairs{-2000120}, multistoryStairs{-2000980};
inline constexpr ElementId runs{-2000919}, landings{-2000920}, treadsAndRisers{-2000921}, supportElements{-2000123};
inline constexpr CategoryPair supports{ElementId(-2000952), ElementId(-2000124)};
inline constexpr CategoryPair cutMarks{ElementId(-2000930), ElementId(-2000931)};
inline constexpr CategoryPair nosingLines{ElementId(-2000932), ElementId(-2000933)};
inline constexpr CategoryPair outlines{ElementId(-2000934), ElementId(-2000935)};
inline constexpr CategoryPair riserLines{ElementId(-2000936), ElementId(-2000937)};
inline constexpr CategoryPair paths{ElementId(-2000938), ElementId(-2000939)};
inline constexpr ElementId pathsGoingUp{-2000130}, pathsGoingDown{-2000131}, upTexts{-2000125}, downTexts{-2000129};
inline constexpr ElementId modelPaths{-2000945}, centreLines{-2000896}, treadNumbers{-2000944};
inline constexpr ElementId allAboveCut{-2000122}, incomplete{-2000121};  // of older documents
}  // namespace StairsCategory

namespace RampCategory {
inline constexpr ElementId ramps{-2000180}, incomplete{-2003301}, outlinesAboveCut{-2003302};
inline constexpr CategoryPair supports{ElementId(-2003303), ElementId(-2003304)};
inline constexpr ElementId upTexts{-2003305}, downTexts{-2003306}, pathsGoingUp{-2003307}, pathsGoingDown{-2003308};
}  // namespace RampCategory

namespace RailingCategory {
inline constexpr ElementId railings{-2000126}, balusters{-2000127}, continuousRails{-2000914};
inline constexpr ElementId supports{-2000948}, terminations{-2000949};
inline constexpr CategoryPair rails{ElementId(-2000128), ElementId(-2000132)};  // those that are not continuous
inline constexpr CategoryPair topRails{ElementId(-2000946), ElementId(-2000950)};
inline constexpr CategoryPair handRails{ElementId(-2000947), ElementId(-2000951)};
inline constexpr ElementId railPaths{-2000953}, railPathLines{-2000954};
}  // namespace RailingCategory

// Lines of sketches, and what is shown while something is edited.
namespace SketchCategory {
inline constexpr ElementId runLines{-2000069}, boundaries{-2000067}, risers{-2000068}, others{-2000070};
inline constexpr ElementId controls{-2000056}, arrowControls{-2000057}, directionControls{-2009025};
inline constexpr ElementId referenceLines{-2000048}, borders{-2000089};
}  // namespace SketchCategory
