#pragma once
#include <functional>

#include "Orbisk/CurveLoop.h"
#include "frame/RailingEnumerations.h"
#include "sweep/ProfileLoops.h"

// What bridges a jump in the path of a rail. Lengths are in feet.
struct RailTransitionSettings {
  RailTransitionOption::Enum type = RailTransitionOption::None;
  double filletRadius = 0;
  ProfileBounds profile{-0.25, 0.25, -0.5, 0};
  bool is9XRailing = true;  // older ones also get a gooseneck where a slope turns in plan without a jump
};

namespace StairsRailingGeometryUtils {

// A gooseneck, for which both curves are shortened, or else one line that is no shorter than the profile is thick. An
// empty slot stands for a piece without length. `farMitres` are the lengths of those at the other ends of the two.
Err computeTransitionCurves(GCurve& before, GCurve& after, const RailTransitionSettings& settings,
                            const std::array<double, 2>& farMitres, OwnerArr<GCurve>& pieces);

// The id of a new curve, from those of its two neighbours and its number in the transition.
using TransitionIdGiver = std::function<CurveId(CurveId before, CurveId after, int number)>;
// A loop whose flag is set gets one only at its end. None closes a closed path.
void addTransitionsToRailPath(OwnerArr<CurveLoop>& loops, const Arr<bool>& onlyAtEnd,
                              const RailTransitionSettings& settings, const TransitionIdGiver& idOf);

}  // namespace StairsRailingGeometryUtils
