#include "railing/sketch/StairsFollowing.h"

#include "Orbisk/CurveLoop.h"
#include "Orbisk/Relations.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "Velkin/SketchPlane.h"
#include "curves/CurveComparison.h"
#include "curves/DrawnCurves.h"
#include "curves/GeneratedIds.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingSwitches.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/sketch/RailingCurveData.h"

namespace {

// A curve that the sketch must have. Its id is the tag of the stairs curve.
struct WantedCurve {
  Owner<GCurve> curve;
  ElementId parentId;  // the curve element of an older stairs

  int getTag() const { return static_cast<int>(curve->getId()); }
};
using WantedCurves = std::vector<WantedCurve>;

void mergeCollinearWantedLines(WantedCurves& path) {
  for (std::size_t i = path.size(); i-- > 1;) {
    auto* line = as<GLine>(path[i].curve.get());
    const auto* before = as<GLine>(path[i - 1].curve.get());
    if (!line || !before || findDrawnSense(*before, *line) != 1) continue;
    if (vecDist(before->getEnd(1), line->getEnd(0)) > vertexTolerance) continue;
    line->setEnd(0, before->getEnd(0));
    path.erase(path.begin() + static_cast<std::ptrdiff_t>(i) - 1);
  }
}

// What follows the gap moves up to it. A line stays parallel, and ends where it did.
void dropNegligibleCurves(WantedCurves& path) {
  std::erase_if(path, [](const WantedCurve& wanted) {
    return wanted.curve->exactLengthSlowlyComputed() + almostZero < shortCurveTolerance;
  });
  for (std::size_t i = 1; i < path.size(); ++i) {
    GCurve& curve = *path[i].curve;
    const XYZ gap = path[i - 1].curve->getEnd(1) - curve.getEnd(0);
    if (vecLength(gap) <= almostZero || vecLength(gap) > 2 * shortCurveTolerance) continue;
    curve.move(gap);
    if (auto* line = as<GLine>(&curve)) line->extendEnd(1, -vecDot(gap, line->getDirVec()));
  }
}

// How far it goes on beyond that place on its carrier, at that end of it; negative when it ends before.
double findReachBeyond(const GCurve& curve, double param, int end) {
  const double beyond = end ? curve.getEndParam(1) - param : param - curve.getEndParam(0);
  return beyond * vecLength(curve.firstDerivative(param));
}

// Flights of an older stairs that became wider reach past each other's sides at the inner corner. There a railing turns
// where the sides meet, for the edge of the landing between them leads back. Also where one of them ends just before
// the other: through a cleft that is no wider than what balusters leave open nobody falls.
void cutOffLoops(WantedCurves& path) {
  constexpr double widestCleft = 4. / 12;
  for (std::size_t i = 0; i + 2 < path.size(); ++i)
    for (std::size_t j = path.size() - 1; j > i + 1; --j) {
      GCurve &before = *path[i].curve, &after = *path[j].curve;
      const auto corner = findDrawnCorner(before, after, before.getEnd(1));
      if (!corner) continue;
      const double paramA = before.settleParam(corner->paramA), paramB = after.settleParam(corner->paramB);
      const auto [less, more] = std::minmax({findReachBeyond(before, paramA, 1), findReachBeyond(after, paramB, 0)});
      const double fromFarEnds = std::min(findReachBeyond(before, paramA, 0), findReachBeyond(after, paramB, 1));
      const bool isOneEdgeBetween = j == i + 2;
      if (std::min(more, fromFarEnds) <= drawingTolerance ||
          less < -(isOneEdgeBetween ? widestCleft : drawingTolerance))
        continue;
      before.setEndParam(1, paramA);
      after.setEndParam(0, paramB);
      path.erase(path.begin() + static_cast<std::ptrdiff_t>(i) + 1, path.begin() + static_cast<std::ptrdiff_t>(j));
      break;
    }
}

// In the order of the railing's path, in the plane of its sketch.
std::optional<WantedCurves> findWantedCurves(const BaseRailing& railing) {
  const SketchPlane* sketchPlane = railing.getSketch()->getSketchPlane();
  const Plane plane = sketchPlane ? sketchPlane->getPlane() : Plane();
  HostBoundary boundary;
  if (railing.getHostBdryCurves(boundary, &plane))
    return warnAnd("Cannot get railing host boundary curves", std::nullopt);
  WantedCurves path;
  for (Owner<GCurve>& curve : boundary.projectedCurves) path.push_back({std::move(curve), invalidElementId});
  for (const Owner<BdryCurveInfo>& info : boundary.infos) {
    const auto* element = railing.getOther<CurveElem>(info->m_id);
    if (!element || !element->getGeomCurve()) {
      warn(element ? "Empty curve." : "Lack of CurveElem.");
      continue;
    }
    path.push_back({element->getGeomCurve()->copy(), info->m_id});
    path.back().curve->setId(
        static_cast<CurveId>(StairsRailingGRepConstructionUtils::registerUniqueTagForElementId(info->m_id)));
  }
  std::ranges::reverse(path);
  if (!boundary.infos.empty()) cutOffLoops(path);
  if (boundary.infos.empty() && DebugModes::ForceVer9RailingsSketchMerge.isOn() &&
      !DebugModes::ForceVer8Railings.isOn())
    mergeCollinearWantedLines(path);
  dropNegligibleCurves(path);
  return path;
}

bool isRegisteredAtAPath(const BaseRailing& railing, const RailingHostHelper& host) {
  return railing.isRegisteredRailing() && railing.getRegisteredLocation() < host.getNumRegisterLocations();
}

bool liesAsWanted(const CurveElem& element, const WantedCurve& wanted) {
  return StairsRailingGeometryUtils::areCurvesEqual(element.getGeomCurve(), wanted.curve.get(), almostZero) &&
         vecDist(element.getGeomCurve()->getEnd(0), wanted.curve->getEnd(0)) < shortCurveTolerance;
}

// Hands out the curve elements of a sketch for the wanted curves.
class SketchRebuilder {
 public:
  explicit SketchRebuilder(BaseRailing& railing)
      : m_railing(railing), m_sketch(*railing.getSketch()), m_unused(m_sketch.getAllElements()) {}

  bool keptAny() const { return m_keptAny; }

  // Curves that lie as wanted stay, though their ties do not tell: the edges of a stairs that was flipped have other
  // tags, and its paths lead the other way; a railing that comes from another stairs has no ties. Where the path comes
  // back along itself both ways fit.
  void tieCurvesInPlace(const WantedCurves& path) {
    Arr<DirectedCurveElem> chain;
    if (m_railing.gatherSketchCurves(chain, false) || chain.size() != path.size()) return;
    const auto hasTie = [&](const DirectedCurveElem& link, const WantedCurve& wanted) {
      return m_railing.getParentTagForCurveElem(link.id) == wanted.getTag();
    };
    const auto liesInPlace = [&](const DirectedCurveElem& link, const WantedCurve& wanted) {
      const CurveElem* line = m_sketch.getCurveElem(link.id);
      const GCurve* curve = line ? line->getGeomCurve() : nullptr;
      return curve && StairsRailingGeometryUtils::areCurvesEqual(curve, wanted.curve.get(), almostZero) &&
             vecDist(curve->getEnd(link.reversed), wanted.curve->getEnd(0)) < shortCurveTolerance;
    };
    const int numTies = std::transform_reduce(chain.begin(), chain.end(), path.begin(), 0, std::plus(), hasTie);
    if (numTies == chain.count()) return;
    if (numTies == 0 && m_railing.getParentTagForCurveElem(chain.front().id) != -1) turnChain(chain);
    if (!std::ranges::equal(chain, path, liesInPlace)) turnChain(chain);
    if (!std::ranges::equal(chain, path, liesInPlace)) return;
    for (std::size_t i = 0; i < path.size(); ++i) m_sketch.getCurveElem(chain[i].id)->setUserData(makeTie(path[i]));
  }

  CurveElem& place(WantedCurve& wanted) {
    CurveElem* element = takeElementFor(wanted);
    if (!element) return makeElementFor(wanted);
    if (!liesAsWanted(*element, wanted)) {
      element->detachAll();
      element->getCurveDriverForWrite()->setCurve(std::move(wanted.curve));
    }
    return *element;
  }

  void dropUnused() {
    for (ElementId id : m_unused) {
      if (CurveElem* element = m_sketch.getCurveElem(id)) element->detachAll();
      m_railing.keepOverridesOfLostCurve(id, m_railing.getParentTagForCurveElem(id));
      m_sketch.removeCurveElem(id);
      m_sketch.getDocument()->deleteElementDeferred(id);
    }
  }

 private:
  CurveElem* takeElementFor(const WantedCurve& wanted) {
    for (ElementId id : m_unused) {
      CurveElem* element = m_sketch.getCurveElem(id);
      if (!element || !element->getGeomCurve() || m_railing.getParentTagForCurveElem(id) != wanted.getTag()) continue;
      m_keptAny = true;
      if (element->getGeomCurve()->curveType() != wanted.curve->curveType()) continue;
      std::erase(m_unused, id);
      return element;
    }
    return nullptr;
  }

  static Owner<StairsRailingCurveData> makeTie(const WantedCurve& wanted) {
    return wanted.parentId.isValid() ? makeOwner<StairsRailingCurveData>(wanted.parentId)
                                     : makeOwner<StairsRailingCurveData>(wanted.getTag());
  }

  CurveElem& makeElementFor(WantedCurve& wanted) {
    auto tie = makeTie(wanted);
    CurveElem& element = *m_sketch.addCurve(std::move(wanted.curve));
    element.setUserData(std::move(tie));
    return element;
  }

  BaseRailing& m_railing;
  Sketch& m_sketch;
  Arr<ElementId> m_unused;
  bool m_keptAny = false;
};

}  // namespace

Err followStairsPath(BaseRailing& railing) {
  auto host = RailingHostHelper::create(&railing);
  Sketch* sketch = railing.getSketch();
  if (!isStairsOrRampHost(*host) || host->isHostInEditMode() || !isRegisteredAtAPath(railing, *host) || !sketch ||
      sketch->isBeingEdited())
    return ErrCode::notApplicable;
  if (const SketchPlane* ofHost = StairsRailingHostHelper::from(host)->getHostSketchPlane())
    if (SketchPlane* own = sketch->getSketchPlane()) own->synchronizeToStairsSketchPlane(*ofHost);
  std::optional<WantedCurves> path = findWantedCurves(railing);
  if (!path) return ErrCode::notApplicable;

  SketchRebuilder rebuilder(railing);
  rebuilder.tieCurvesInPlace(*path);
  Arr<CurveElem*> elements;
  for (WantedCurve& wanted : *path) elements.append(&rebuilder.place(wanted));
  rebuilder.dropUnused();
  for (const CurveElem* element : elements)
    railing.giveOverridesBack(element->getId(), railing.getParentTagForCurveElem(element->getId()));
  for (int i = 1; i < elements.count(); ++i)
    if (!elements[i]->getCurveDriver()->isAttachedAtEndToOtherControl(0, elements[i - 1]->getId(), 1) &&
        elements[i]->attachToElem(0, *elements[i - 1], 1))
      warn("::attachToElem() failed unexpectedly");
  return rebuilder.keptAny() ? ErrCode::notApplicable : ErrCode::ok;
}

// Each curve of the stairs has its own curve element, and there is no other.
bool BaseRailing::isSketchUpToDate() const {
  const auto host = RailingHostHelper::create(this);
  if (!isStairsOrRampHost(*host) || !isRegisteredAtAPath(*this, *host) || !getSketch()) return false;
  Arr<ElementId> unmatched = getSketch()->getAllElements();
  const std::optional<WantedCurves> path = findWantedCurves(*this);
  if (!path || unmatched.empty() || path->size() != unmatched.size()) return false;
  for (const WantedCurve& wanted : *path) {
    const auto match = std::ranges::find_if(unmatched, [&](ElementId id) {
      const auto* element = getOther<CurveElem>(id);
      return element && getParentTagForCurveElem(id) == wanted.getTag() && liesAsWanted(*element, wanted);
    });
    if (match == unmatched.end()) return false;
    unmatched.erase(match);
  }
  return true;
}
