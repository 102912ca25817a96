#include "railing/host/KBZ_StairsRailingHostHelper.h"

#include "Orbisk/CurveLoop.h"
#include "frame/NotBuiltYet.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingUtils.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/reference/StairsElementRefGStep.h"

namespace {
const HelperImpl::HelperFactory<KBZ_StairsRailingHostHelper, RailingHostHelper::FactorySlot> stairsAsHost(
    StairsElement::s_GetARunTimeClass());
}

StairsElement* KBZ_StairsRailingHostHelper::getStairsElement() const {
  auto* stairs = as<StairsElement>(getHost());
  return stairs ? stairs : warnAnd("Where is my stairs?", nullptr);
}

bool KBZ_StairsRailingHostHelper::isHostInEditMode() const {
  const StairsElement* stairs = getStairsElement();
  return stairs && isStairsInEditing(stairs->getDocument(), stairs->getId());
}

void KBZ_StairsRailingHostHelper::addHostParents(Arr<Atom>& parents, const BaseRailing&) const {
  const StairsElement* stairs = getStairsElement();
  if (const auto* step = stairs ? stairs->getGeomSteps().find<StairsElementRefGStep>() : nullptr)
    parents.append(Atom(AtomKind::geomStep, stairs->getId(), step->getNumber()));
  notBuiltYet("solids of the components as parents of railings");
}

void KBZ_StairsRailingHostHelper::registerRailing(const BaseRailing& railing) {
  if (StairsElement* stairs = getStairsElement()) stairs->registerRailing(railing.getId());
}

void KBZ_StairsRailingHostHelper::unregisterRailing(const BaseRailing& railing) {
  if (StairsElement* stairs = getStairsElement()) stairs->unregisterRailing(railing.getId());
}

double KBZ_StairsRailingHostHelper::getHostHeight() const {
  const StairsElement* stairs = getStairsElement();
  return stairs ? stairs->getStairsHeight() : 0;
}

int KBZ_StairsRailingHostHelper::getRailingPaths(Arr<bool>* flags, bool version8) const {
  const StairsElement* stairs = getStairsElement();
  if (!stairs) return warnAnd("stairs element is gone", -1);
  const OwnerArr<CurveLoop>& paths = stairs->getStairsRailingPaths();
  if (flags) flags->clear();
  for (int i = 0; flags && i < paths.count(); ++i)
    flags->append(RailingUtils::getRailingPathLocation(paths, i, version8));
  return paths.count();
}

OwnerArr<GCurve> KBZ_StairsRailingHostHelper::getBoundaryCurveInfos(int location, OwnerArr<BdryCurveInfo>* infos,
                                                                    bool version8) const {
  if (location < 0 || location >= getRailingPaths(nullptr, false))
    return warnAnd("Index out of range", OwnerArr<GCurve>());
  const OwnerArr<CurveLoop>& paths = getStairsElement()->getStairsRailingPaths();
  Owner<CurveLoop> path = paths[location]->copy();
  if (RailingUtils::getRailingPathLocation(paths, location, version8)) path->flip();
  OwnerArr<GCurve> curves = path->relinquishCurves();
  if (infos) {
    infos->clear();
    for (const Owner<GCurve>& curve : curves) {
      infos->append(makeOwner<BdryCurveInfo>());
      infos->back()->setCurve(*curve);
    }
  }
  std::ranges::reverse(curves);
  return curves;
}

int KBZ_StairsRailingHostHelper::findRailingPathIndex(const Arr<const GCurve*>&, OwnerArr<GCurve>*, bool) const {
  notBuiltYet("findRailingPathIndex");
  return -1;
}

Err KBZ_StairsRailingHostHelper::getNumFlights(int& count) const {
  const StairsElement* stairs = getStairsElement();
  if (stairs) count = stairs->getNumberOfStories();
  return stairs ? ErrCode::ok : ErrCode::failed;
}

Err KBZ_StairsRailingHostHelper::getNumInstances(int& count) const {
  const StairsElement* stairs = getStairsElement();
  if (stairs) count = stairs->getNumberOfInstances();
  return stairs ? ErrCode::ok : ErrCode::failed;
}

Trf KBZ_StairsRailingHostHelper::getFlightTransform(int flightIndex) const {
  Trf trf;
  if (flightIndex > 0) trf.setToTranslation({0, 0, flightIndex * getHostHeight()});
  return trf;
}
