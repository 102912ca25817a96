#include "railing/rail/Path3dRailPathMultiPlaneJoinData.h"

#include "Orbisk/Relations.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/Path3d.h"
#include "Velkin/SketchPlane.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathCurveData.h"

RUNTIME_CLASS_IMPL(Path3dRailPathMultiPlaneJoinData, 0)

namespace {

struct JoinedEnd {
  CurveElem& element;
  int end;
  RailPathCurveData::IdentificationType type;

  const GCurve& curve() const { return *element.getGeomCurve(); }
  XYZ point() const { return curve().getEnd(end); }
  bool followsRailing() const { return type == RailPathCurveData::RailingPath; }  // then it never moves
};

class Path3dRailPathMultiPlaneJoinHandler : public AfterExecutionCallback {
 public:
  Path3dRailPathMultiPlaneJoinHandler(ElementId path3dId, Arr<CDJoin> joins)
      : m_path3dId(path3dId), m_joins(std::move(joins)) {}

  Err run(ADocument* document) override {
    auto* path = document->get<Path3d>(m_path3dId);
    if (!path) return warnAnd("Path3d is expected!");
    Arr<EndInfo> joined;
    Arr<CDJoin> invalid;
    for (const CDJoin& join : m_joins) {
      if (m_vanished.contains(join.first.id) || m_vanished.contains(join.second.id)) continue;
      const bool isTaken = std::ranges::count(joined, join.first) || std::ranges::count(joined, join.second);
      if (isTaken ? warnAnd("Multiple joins at one end are not allowed for rail path")
                  : processRailPathJoin(*path, join.second, join.first))
        invalid.append(join);
      else
        joined.insert(joined.end(), {join.first, join.second});
    }
    document->deleteElementsAndChildren(m_vanished);
    MultiPlaneJoinData::postInvalidJoinsError(document, invalid);
    return path->joinCurveEnds();
  }

 private:
  Err processRailPathJoin(Path3d& path, const EndInfo& endA, const EndInfo& endB) {
    CurveElem *first = path.getCurveElem(endA.id), *second = path.getCurveElem(endB.id);
    // The callback of the other curve may have deleted one.
    if (!path.getOtherElement(endA.id) || !path.getOtherElement(endB.id)) return ErrCode::ok;
    if (!first || !second) return warnAnd("CurveElem is expected!");
    if (endA.end > 1 || endB.end > 1) return warnAnd("End join is expected!", ErrCode::ok);
    const auto meet = [&] { return MultiPlaneJoinData::areTwoEndsIntersect(*path.getDocument(), endA, endB); };
    if (!first->getCurveDriver()->isAttachedAtEndToOtherControl(endA.end, endB.id, endB.end) || meet())
      return ErrCode::ok;
    const auto *dataA = first->getCell<RailPathCurveData>(), *dataB = second->getCell<RailPathCurveData>();
    if (!dataA || !dataB) return warnAnd("RailPathCurveData is expected");

    const JoinedEnd a{*first, endA.end, dataA->getType()}, b{*second, endB.end, dataB->getType()};
    if (!curvesAreCoincident(a.curve(), b.curve()))
      moveEndsToCrossing(a, b);
    else if (!a.followsRailing() || !b.followsRailing())
      return b.followsRailing() ? moveEndAlongCarrier(a, b.point()) : moveEndAlongCarrier(b, a.point());
    const bool isDone = meet() || m_vanished.contains(endA.id) || m_vanished.contains(endB.id);
    return isDone ? ErrCode::ok : addConnector(path, a, b);
  }

  Err moveEndAlongCarrier(const JoinedEnd& moved, const XYZ& point) {
    const std::optional<CurveProjection> foot = moved.curve().projectPoint(point);
    if (foot) moveEnd(moved, foot->param);
    return foot ? ErrCode::ok : ErrCode::failed;
  }

  // Not when the crossing lies inside a curve that cannot give way.
  void moveEndsToCrossing(const JoinedEnd& a, const JoinedEnd& b) {
    const std::optional<CurveMeeting> crossing = findDrawnCorner(a.curve(), b.curve(), a.point());
    const auto liesInside = [](const JoinedEnd& end, double param) {
      int atEnd = -1;
      return end.followsRailing() && end.curve().isParamWithin(param, &atEnd) && atEnd < 0;
    };
    if (!crossing || liesInside(a, crossing->paramA) || liesInside(b, crossing->paramB)) return;
    if (!a.followsRailing()) moveEnd(a, crossing->paramA);
    if (!b.followsRailing()) moveEnd(b, crossing->paramB);
  }

  void moveEnd(const JoinedEnd& moved, double param) {
    const double span = (param - moved.curve().getEndParam(1 - moved.end)) * (moved.end ? 1 : -1);
    if (span * vecLength(moved.curve().firstDerivative(param)) < shortCurveTolerance)
      m_vanished.insert(moved.element.getId());
    else
      CDUtil::setCurveEndParam(moved.element, moved.end, param);
  }

  static Err addConnector(Path3d& path, const JoinedEnd& a, const JoinedEnd& b) {
    auto* rail = as<ContinuousRail>(path.getUser());
    if (!rail) return warnAnd("rail path not in the rail?");
    const GLine line(a.point(), b.point());
    const auto runsAlong = [&](const JoinedEnd& end) { return !findDrawnOverlaps(line, end.curve()).empty(); };
    if (line.isTooShort() || runsAlong(a) || runsAlong(b)) return ErrCode::failed;
    ElementId planeId;
    for (ElementId id : {a.element.getSketchPlaneId(), b.element.getSketchPlaneId()})
      if (const auto* plane = path.getOther<SketchPlane>(id); plane && curveLiesInPlane(line, plane->getPlane()))
        planeId = id;

    a.element.detachFrom(a.end, b.element, b.end);
    const auto type = a.followsRailing() ? b.type : a.type;
    const int index = rail->reserveOrGetRailPathIdx(type, a.element.getId(), b.element.getId(), 0);
    using namespace Path3dRailPathProviderUtil;
    addRailPathProvderNeededCells(&addRailCurveElem(path, line, planeId), type, index, true);
    return ErrCode::ok;
  }

  ElementId m_path3dId;
  Arr<CDJoin> m_joins;
  ElementIdSet m_vanished;
};

}  // namespace

Owner<AfterExecutionCallback> Path3dRailPathMultiPlaneJoinData::makeJoinsCallback(const Arr<CDJoin>& joins) const {
  return makeOwner<Path3dRailPathMultiPlaneJoinHandler>(getJoinsPath3dId(), joins);
}

ElementId Path3dRailPathMultiPlaneJoinData::getJoinsPath3dId() const {
  const auto* element = as<CurveElem>(getElement());
  if (!element) return warnAnd("Not a curve element!", invalidElementId);
  return element->hasPath3d() ? element->getPath3dId() : warnAnd("Path3d is expected!", invalidElementId);
}
