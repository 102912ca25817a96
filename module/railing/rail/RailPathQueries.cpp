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
  const ContinuousRailJoinInfoCell::JoinInfos joins = ContinuousRailJoinInfoCell::getJoinInfosOf(rail);
  if (joins.empty() && type.getBendRadius() <= almostZero) return {};
  return StairsRailingGeometryUtils::addFilletsToRailPath(loops, joins, type.getBendRadius(),
                                                          ProfileBounds::of(type.getProfileLoop().get()), generator);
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
