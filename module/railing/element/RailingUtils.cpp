#include "railing/element/RailingUtils.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/CurveLoop.h"
#include "Orbisk/Plane.h"
#include "TolvaneDB/ElemDepFunctions.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/support/StairsSupportType.h"

namespace {
bool isOneOfTheRails(int index, std::initializer_list<int> rails) {
  if (!RailingUtils::isValidRailIndex(index)) return warnAnd("Invalid rail index.", false);
  return std::ranges::count(rails, index) > 0;
}
}  // namespace

bool RailingUtils::isTopRail(int index) { return isOneOfTheRails(index, {RailIndex::Top}); }
bool RailingUtils::isHandRail(int index) { return !isTopRail(index) && isValidRailIndex(index); }
bool RailingUtils::isLeftRail(int index) {
  return isOneOfTheRails(index, {RailIndex::LeftPrimary, RailIndex::LeftSecondary});
}
bool RailingUtils::isRightRail(int index) {
  return isOneOfTheRails(index, {RailIndex::RightPrimary, RailIndex::RightSecondary});
}

ElementIdSet RailingUtils::getHostedRailings(const Element& stairs, bool skipRegistered) {
  if (!stairs.getDocument()) return warnAnd("Where is the Document?", ElementIdSet());
  ElementIdSet railings;
  for (ElementId id : ElemDepFunctions::getChildren(*stairs.getDocument(), stairs.getId())) {
    const auto* railing = stairs.getOther<BaseRailing>(id);
    if (railing && (railing->getHost() == &stairs || railing->getHostingStairsElement() == &stairs) &&
        !(skipRegistered && railing->isRegisteredRailing()))
      railings.insert(id);
  }
  return railings;
}

Arr<int> RailingUtils::findPathsWithPieces(const StairsElement& stairs, const OwnerArr<CurveLoop>& paths) {
  const auto addInPlan = [](const CurveLoop& path, OwnerArr<GCurve>& flat) {
    for (const Owner<GCurve>& curve : path.getCurveArray())
      if (Owner<GCurve> inPlan = projectCurveOnToPlane(*curve, Plane())) flat.append(std::move(inPlan));
  };
  OwnerArr<GCurve> pieces;
  for (ElementId id : getHostedRailings(stairs, true))
    if (const Owner<CurveLoop> piece = stairs.getOther<BaseRailing>(id)->getPathLoop(false, true))
      addInPlan(*piece, pieces);
  Arr<int> found;
  for (int i = 0; i < paths.count() && !pieces.empty(); ++i) {
    OwnerArr<GCurve> path;
    addInPlan(*paths[i], path);
    const auto hasPiece = [&](const Owner<GCurve>& curve) {
      return std::ranges::any_of(pieces, [&](const auto& piece) { return !findDrawnOverlaps(*piece, *curve).empty(); });
    };
    if (std::ranges::any_of(path, hasPiece)) found.append(i);
  }
  return found;
}

bool RailingUtils::getRailingPathLocation(const OwnerArr<CurveLoop>& paths, int index, bool useFirstPath) {
  if (!paths.isValidIndex(index)) return warnAnd("Railing path index is out of range.", false);
  const CurveLoop* path = paths[useFirstPath ? 0 : index].get();
  if (!path || !path->first() || !path->last()) return warnAnd("At least one curve in loop is expected.", false);
  const double rise = path->last()->getEnd(1).z - path->first()->getEnd(0).z;
  return useFirstPath ? (rise > almostZero) == (index % 2 == 1) : rise < -almostZero;
}

const StairsSupportType* getStairsSideSupportType(const StairsElement* stairs, bool left) {
  if (!stairs) return warnAnd("invalid stairs", nullptr);
  const auto* type = stairs->getOther<StairsType>(stairs->getTypeId());
  if (!type) return warnAnd("Can't get StairsType!", nullptr);
  return stairs->getOther<StairsSupportType>(left ? type->getLeftSideSupportTypeId()
                                                  : type->getRightSideSupportTypeId());
}
