#include "railing/rail/RailPathQueries.h"

#include "Tarvek/Checks.h"
#include "Velkin/Path3d.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/rail/RailPathProvider.h"
#include "railing/railpath/RailFillets.h"
#include "railing/railpath/RailPathLoops.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/ContinuousRailType.h"
#include "sweep/ProfileLoops.h"

namespace {

// In stored order, up to the first curve that is not identified.
Err forEachIdentifiedCurve(const ContinuousRail& rail,
                           const std::function<void(const RailPathCurveData&, Owner<GCurve>)>& visit) {
  if (!rail.getPathProvider()) return ErrCode::failed;
  const Path3d* path = rail.getPath3d();
  if (!path) return warnAnd("Path3d is expected!");
  for (auto& loop : path->getCurveLoops())
    for (Owner<GCurve>& curve : loop->relinquishCurves()) {
      const RailPathCurveData* data = Path3dRailPathProviderUtil::getIdentification(*path, *curve);
      if (!data) return ErrCode::failed;
      visit(*data, std::move(curve));
    }
  return ErrCode::ok;
}

// The fillet at the foot of a short upright piece, as in a gooseneck, may leave room for neither a fillet nor a mitre
// at its head; such a loop could not be swept. The fillets are those without an id.
Arr<std::pair<int, int>> findFilletsInTheWayOfMitres(const OwnerArr<CurveLoop>& loops, const RailFilletReport& report,
                                                     double profileHeight) {
  Arr<std::pair<int, int>> corners;
  for (const Owner<CurveLoop>& loop : loops)
    for (int i = 1; i + 1 < loop->numCurves(); ++i) {
      const auto* line = as<GLine>(loop->getCurve(i));
      const int up = line && line->approxLength() < profileHeight ? vecsAreParallel(line->getDirVec(), zAxis) : 0;
      if (!up || loop->getCurve(i - up)->getId() != noCurveId || !loop->getCurveArray().isValidIndex(i - 2 * up))
        continue;
      const auto cornerWith = [&](int other) {
        return std::pair<int, int>(loop->getCurve(std::min(i, other))->getId(),
                                   loop->getCurve(std::max(i, other))->getId());
      };
      if (std::ranges::count(report.failures, cornerWith(i + up))) corners.append(cornerWith(i - 2 * up));
    }
  return corners;
}

}  // namespace

Err getRailPathPieces(const ContinuousRail& rail, OwnerArr<CurveLoop>& pieces, Arr<bool>& flags) {
  const RailPathProviderBase* provider = rail.getPathProvider();
  if (!provider) return warnAnd("Cannot get Path Provider");
  OwnerArr<CurveLoop> loops;
  if (const Err err = provider->getContinuousRailPathCurves(rail.getDocAccess(), loops))
    return warnAnd("Cannot get path curves", err);
  StairsRailingGeometryUtils::splitPathLoopsAtDirectionChanges(loops, pieces, flags);
  return ErrCode::ok;
}

Err computeRailSweepPathCurves(const ContinuousRail& rail, const ContinuousRailType& type, OwnerArr<CurveLoop>& loops,
                               Arr<bool>& flags) {
  if (const Err err = getRailPathPieces(rail, loops, flags)) return err;
  addFilletsOfRail(rail, type, loops);
  return ErrCode::ok;
}

RailFilletReport addFilletsOfRail(const ContinuousRail& rail, const ContinuousRailType& type,
                                  OwnerArr<CurveLoop>& loops, GeomGenerator* generator) {
  using StairsRailingGeometryUtils::addFilletsToRailPath;
  const ProfileBounds profile = ProfileBounds::of(type.getProfileLoop().get());
  ContinuousRailJoinInfoCell::JoinInfos joins = ContinuousRailJoinInfoCell::getJoinInfosOf(rail);
  if (joins.empty() && type.getBendRadius() <= almostZero) return {};
  OwnerArr<CurveLoop> trial;
  for (const Owner<CurveLoop>& loop : loops) trial.append(loop->copy());
  const RailFilletReport tried = addFilletsToRailPath(trial, joins, type.getBendRadius(), profile.size());
  const Arr<std::pair<int, int>> inTheWay = findFilletsInTheWayOfMitres(trial, tried, profile.height());
  for (const auto& [before, after] : inTheWay) joins.insertAt(0, {0, RailJoinOption::Miter, before, after});
  RailFilletReport report = addFilletsToRailPath(loops, joins, type.getBendRadius(), profile.size(), generator);
  std::ranges::copy(inTheWay, std::back_inserter(report.failures));
  return report;
}

double computeContinuousRailOffset(const BaseRailing& railing, const BaseRailingSym& symbol,
                                   const ContinuousRailType& type, bool side, double* typeOffset) {
  const BaseRailingAttr* railingType = railing.getBaseRailingAttr();
  if (!railingType) return warnAnd("Invalid Railing Type", 0.0);
  const double ofType = symbol.isFlipped() != side ? type.getOffset() : -type.getOffset();
  assignOutput(typeOffset, ofType);
  const double ofRailing = railingType->getBalusterOffset() + railing.getPlacementOffset();
  return (symbol.isFlipped() ? ofRailing : -ofRailing) + ofType;
}

Err collectRailPathCurveDataByTag(const ContinuousRail& rail, crs::Map<int, Owner<GCurve>>& curves) {
  crs::Map<int, int> railingTags;  // by rail path index
  for (const auto& [origin, index] : rail.getRailPathIdxesMap())
    if (origin.m_pathType == RailPathCurveData::RailingPath && origin.m_firstRailingPathTag >= 0)
      railingTags[index] = origin.m_firstRailingPathTag;
  return forEachIdentifiedCurve(rail, [&](const RailPathCurveData& data, Owner<GCurve> curve) {
    const int* tag = railingTags.lookup(data.getTag());
    if (tag && data.getType() == RailPathCurveData::RailingPath) curves[*tag] = std::move(curve);
  });
}

Err collectRailPathCurveDataInOrder(const ContinuousRail& rail, OwnerArr<GCurve>& curves) {
  return forEachIdentifiedCurve(rail, [&](const RailPathCurveData& data, Owner<GCurve> curve) {
    if (!data.isExtension()) curves.append(std::move(curve));
  });
}

bool StairsRailingUtils::validateFilletAndProfile(const ContinuousRail& rail, double filletRadius) {
  if (std::abs(filletRadius) <= almostZero) return true;
  if (filletRadius < 0) return warnAnd("The fillet radius should be non-negative value.", false);
  if (!rail.getType()) return warnAnd("Failed to get profile size.", false);
  return filletRadius > ProfileBounds::of(rail.getType()->getProfileLoop().get()).width() / 2 + almostZero;
}
