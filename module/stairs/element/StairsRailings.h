#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/Set.h"

class ADocument;
class CurveLoop;
class Element;
class StairsElement;

// What stairs ask of the railings, which implement it.

namespace RailingUtils {
// Makes the types that new railings take, as far as the document lacks them.
void addDefaultNewRailingSystemType(ADocument* document);
// Those on the stairs, of whatever kind, and on its runs and landings.
ElementIdSet getHostedRailings(const Element& stairs, bool skipRegistered = false);
// The indexes of the railing paths at which a railing is registered; those of several storeys may share one.
Arr<int> getTakenRailingLocations(const StairsElement& stairs);
// The railings of a stairs that becomes that instance of another one go there, with what refers to them.
void handOverRailingsOnPin(const StairsElement& from, const StairsElement& to, int storey);
// Another stairs takes the place of one without instances. The storey keeps its railings: equal ones on the same sides
// stand for them, others leave it.
void handOverStorey(const StairsElement& from, const StairsElement& to, int storey);
// For a stairs that has lost its instances: the railings of its base level serve all its storeys, the others go.
void keepRailingsOfBaseLevel(const StairsElement& stairs);
// A new instance gets the railings of the base level too.
void extendRailingsOfBaseLevel(const StairsElement& stairs, int instanceKey);
// Before the stairs, or only that run, is flipped about an elevation: pieces of its railings find their flights again.
void keepPiecesOnFlippedStairs(const StairsElement& stairs, double elevation, ElementId run = invalidElementId);
bool haveEqualRailingPaths(const StairsElement& first, const StairsElement& second);
// Before the stairs takes these railing paths: its railings go where most of their own path goes, and those that will
// run the other way round it are flipped. One whose path is gone loses its location, and dies. One whose path joins
// that of pieces would lie over them: it leaves the path, and stays where it is drawn.
void keepRailingsAtTheirPaths(const StairsElement& stairs, const OwnerArr<CurveLoop>& newPaths);
}  // namespace RailingUtils

// The type of the railings that new stairs or ramps get, or one of these.
namespace RailingsTypeChoice {
inline constexpr ElementId byDefault{-1007279}, none{-1007280};
}
ElementId getOrAssignRailingsTypeForStairs(ADocument* document, bool forRamps);
void setRailingsTypeForStairs(ADocument* document, ElementId railingTypeId, bool forRamps);
