#pragma once
#include "Orbisk/CurveLoop.h"
#include "Tarvek/Set.h"
#include "railing/railpath/RailFillets.h"

class BaseRailing;
class BaseRailingSym;
class ContinuousRail;
class ContinuousRailType;

// The rail's path, split where it changes between upright and level bends; the flag of a helix is false.
Err getRailPathPieces(const ContinuousRail& rail, OwnerArr<CurveLoop>& pieces, Arr<bool>& flags);
// The same with fillets: the loops along which the rail is swept.
Err computeRailSweepPathCurves(const ContinuousRail& rail, const ContinuousRailType& type, OwnerArr<CurveLoop>& loops,
                               Arr<bool>& flags);

// Rounds the corners as the type and the rail's overrides say.
RailFilletReport addFilletsOfRail(const ContinuousRail& rail, const ContinuousRailType& type,
                                  OwnerArr<CurveLoop>& loops, GeomGenerator* generator = nullptr);

// Sideways from the railing's path, in feet. The side is false for a left rail; `typeOffset` gets the share of the
// type.
double computeContinuousRailOffset(const BaseRailing& railing, const BaseRailingSym& symbol,
                                   const ContinuousRailType& type, bool side, double* typeOffset = nullptr);

// Copies of the rail's curves. What was found before a failure stays.
// Those that follow a curve of the railing's path, by the id of that curve.
Err collectRailPathCurveDataByTag(const ContinuousRail& rail, crs::Map<int, Owner<GCurve>>& curves);
// Those and the transitions, in order.
Err collectRailPathCurveDataInOrder(const ContinuousRail& rail, OwnerArr<GCurve>& curves);

namespace StairsRailingUtils {
// Whether the profile of the rail's type can follow such a bend; 0 is none.
bool validateFilletAndProfile(const ContinuousRail& rail, double filletRadius);
}  // namespace StairsRailingUtils
