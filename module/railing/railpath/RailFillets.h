#pragma once
#include "Orbisk/CurveLoop.h"
#include "Tarvek/Set.h"
#include "sweep/ProfileLoops.h"

class GeomGenerator;
struct ContinuousRailJoinInfo;

// What became of the corners of a rail's path.
struct RailFilletReport {
  Arr<std::pair<int, int>> failures;       // the tags of the two curves; they stay as they were
  bool hasBendTighterThanProfile = false;  // among the failures
  crs::Set<int> loopsWithHelix;
};

namespace StairsRailingGeometryUtils {

// Rounds each corner as its join info says, or else by the default radius; 0 is none. A corner stays where the profile
// cannot follow the bend, or where a neighbour has no room for the fillet and its other corner. Fillets may use up a
// curve whole, which leaves its loop empty if it was the only one there. With a generator each fillet gets the negated
// id of a history that names its neighbours. Lengths are in feet.
RailFilletReport addFilletsToRailPath(OwnerArr<CurveLoop>& loops, const Arr<ContinuousRailJoinInfo>& joinInfos,
                                      double defaultRadius, const ProfileBounds& profile,
                                      GeomGenerator* generator = nullptr);

}  // namespace StairsRailingGeometryUtils
