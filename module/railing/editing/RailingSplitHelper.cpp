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
    const CurveElem* element = findSketchCurveToSplit(*railing, lowerToPath(request.point), request.tolerance);
    if (!element) return {};
    // Up to a free end nothing would be left behind the gap.
    if (request.secondPoint && !findSketchCurveToSplit(*railing, lowerToPath(*request.secondPoint), request.tolerance))
      return {};
    SplitPlace place{request.point};
    const auto* view = railing->getOther<DBView>(railing->getDocument()->getCurrentViewId());
    if (element->getPlaneNorm(place.normal) && view) place.normal = -view->getLookingDirection();
    return place;
  }

  Err splitWithCurves(const SplitRequest& request, ElementId* newId) override {
    if (!getRailing()) return warnAnd("Could not find BaseRailing", ErrCode::badArgument);
    SplitRequest lowered = request;
    lowered.point = lowerToPath(request.point);
    if (request.secondPoint) lowered.secondPoint = lowerToPath(*request.secondPoint);
    return splitRailingElem(*getRailing(), lowered, newId);
  }

 private:
  virtual BaseRailing* getRailing() const { return as<BaseRailing>(getElement()); }
  virtual XYZ lowerToPath(const XYZ& pick) const { return pick; }
};

class ContinuousRailSplitHelper : public BaseRailingSplitHelper {
 public:
  using BaseRailingSplitHelper::BaseRailingSplitHelper;

 private:
  const ContinuousRail& rail() const { return static_cast<const ContinuousRail&>(*getElement()); }
  BaseRailing* getRailing() const override { return rail().getRailing(); }
  // To just above it.
  XYZ lowerToPath(const XYZ& pick) const override {
    double height = 0;
    if (rail().getHeight(&height)) height = 0;
    return pick + zAxis * (ProfileBounds::of(rail().getProfileLoop().get()).height() - height);
  }
};

const HelperImpl::HelperFactory<BaseRailingSplitHelper, SplitHelper::FactorySlot> railingSplits(
    BaseRailing::s_GetARunTimeClass());
const HelperImpl::HelperFactory<ContinuousRailSplitHelper, SplitHelper::FactorySlot> railSplits(
    ContinuousRail::s_GetARunTimeClass());

}  // namespace
