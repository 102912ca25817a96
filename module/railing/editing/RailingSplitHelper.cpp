#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/CurveElem.h"
#include "Velkin/DBView.h"
#include "Velkin/Path3d.h"
#include "frame/Warn.h"
#include "railing/editing/RailingSplit.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "sweep/ProfileLoops.h"

// The split tool on a railing, and on one of its rails, which splits the railing.

namespace {

double distanceTo(const CurveElem& element, const XYZ& point) {
  return element.getGeomCurve()->closestPoint(point, false).distance;
}

// Of the paths that rails have of their own, the nearest curve that could be split there.
const CurveElem* findRailPathCurveAtPick(const BaseRailing& railing, const SplitRequest& request) {
  const CurveElem* nearest = nullptr;
  for (const ContinuousRail* rail : railing.getContinuousRails()) {
    const Path3d* path = rail->getPath3d();
    for (ElementId id : path ? path->getAllElements() : Arr<ElementId>()) {
      const CurveElem* element = path->getCurveElem(id);
      if (!element || !element->canSplitCurveElem(request.point, request.tolerance)) continue;
      if (!nearest || distanceTo(*element, request.point) < distanceTo(*nearest, request.point)) nearest = element;
    }
  }
  return nearest;
}

class BaseRailingSplitHelper : public SplitHelper {
 public:
  using SplitHelper::SplitHelper;
  bool canSplit() const override { return true; }

  // To both ends of the line of the rail.
  Arr<TempDimData> computeSplitTempDims(const SplitRequest& request, XYZ* direction) const override {
    const BaseRailing* railing = getRailing();
    if (!railing) return warnAnd("No Base Railing", Arr<TempDimData>());
    const CurveElem* element = findRailPathCurveAtPick(*railing, request);
    const auto* line = element ? as<GLine>(element->getGeomCurve()) : nullptr;
    if (!line || !railing->getSketch() || !vecsAreOrthogonal(line->getDirVec(), railing->getSketch()->getTrf().z))
      return {};
    if (direction) *direction = line->getDirVec();
    const double offset = dimOffsetSetting(5, railing->getDocument()->getAUnits_()) + 1;
    Arr<TempDimData> dimensions;
    for (int end : {0, 1})
      dimensions.append({SegInPlaneRef(GeomRef(element->getId(), static_cast<int>(line->getId()), end)),
                         line->getDirVec() * (end ? 1 : -1), false, offset});
    return dimensions;
  }

  std::optional<SplitPlace> checkSplit(const SplitRequest& request) const override {
    const BaseRailing* railing = getRailing();
    if (!railing) return warnAnd("No Base Railing", std::nullopt);
    if (railing->isLocked() || railing->isElementGroupMember()) return {};
    const bool liesOnRail = findRailPathCurveAtPick(*railing, request);
    const CurveElem* element = findSketchCurveToSplit(*railing, request, liesOnRail);
    if (!element) return {};
    SplitPlace place{request.point};
    const auto* view = railing->getOther<DBView>(railing->getDocument()->getCurrentViewId());
    if (element->getPlaneNorm(place.normal) && view) place.normal = -view->getLookingDirection();
    return place;
  }

  Err splitWithCurves(const SplitRequest& request, ElementId* newId) override {
    return splitRailingElem(*getRailing(), request, newId);
  }

 protected:
  virtual BaseRailing* getRailing() const { return as<BaseRailing>(getElement()); }
};

class ContinuousRailSplitHelper : public BaseRailingSplitHelper {
 public:
  using BaseRailingSplitHelper::BaseRailingSplitHelper;

  // The picks are brought down to just above the path.
  Err splitWithCurves(const SplitRequest& request, ElementId* newId) override {
    if (!getRailing()) return warnAnd("Could not find BaseRailing", ErrCode::badArgument);
    double height = 0;
    if (rail().getHeight(&height)) height = 0;
    const XYZ down = zAxis * (ProfileBounds::of(rail().getProfileLoop().get()).height() - height);
    SplitRequest lowered = request;
    lowered.point = lowered.point + down;
    if (lowered.secondPoint) lowered.secondPoint = *lowered.secondPoint + down;
    return BaseRailingSplitHelper::splitWithCurves(lowered, newId);
  }

 private:
  const ContinuousRail& rail() const { return static_cast<const ContinuousRail&>(*getElement()); }
  BaseRailing* getRailing() const override { return rail().getRailing(); }
};

const HelperImpl::HelperFactory<BaseRailingSplitHelper, SplitHelper::FactorySlot> railingSplits(
    BaseRailing::s_GetARunTimeClass());
const HelperImpl::HelperFactory<ContinuousRailSplitHelper, SplitHelper::FactorySlot> railSplits(
    ContinuousRail::s_GetARunTimeClass());

}  // namespace
