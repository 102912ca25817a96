// How the solid of a support is made to meet its neighbour.
#include "Orbisk/Geometry.h"
#include "Orbisk/Relations.h"
#include "curves/CurveHistTypes.h"
#include "curves/DrawnCurves.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportCell.h"
#include "stairs/support/StairsSupportGeomSteps.h"
#include "stairs/support/StairsSupportUtils.h"
#include "sweep/ProfileSweep.h"

using namespace StairsSupportUtils;

std::optional<SupportJoint> SupportJoint::at(const StairsSupport& support, int end) {
  const JoinedSupport joined = support.getNonShortJoinedSupportAtEnd(end);
  if (!joined || !support.getSupportPathCurve() || !joined.support->getSupportPathCurve()) return {};
  return SupportJoint{support, *joined.support, support.getPathEnd(end), joined.support->getPathEnd(joined.end)};
}

std::optional<SupportJoin> SupportJoint::join() const {
  if (support.getJoinTypeAtEnd(own.end) != StairsSupportJoinType::MITER_JOIN ||
      neighbour.getJoinTypeAtEnd(other.end) != StairsSupportJoinType::MITER_JOIN)
    return {};
  SupportJoin join = joinSupports(own, other);
  return join.surface ? std::optional(std::move(join)) : std::nullopt;
}

namespace {

// The same support along another curve, of which no end lies at the next treads.
SupportCurveEnd alongCurve(SupportCurveEnd support, const GCurve& curve, int end) {
  support.curve = &curve;
  support.end = end;
  support.nextTreads.reset();
  return support;
}

Face* findSupportEndFace(StairsSupport& support, int end) {
  const GeomStep* base = support.getSupportBaseGStep();
  return base ? findSweptCap(*support.getGeometryForWrite(), *base, end, support.getSupportPathCurve()->getId())
              : nullptr;
}

// Lets the body of the support, which that generator swept, end at its neighbour. That of a short edge of a landing may
// reach the cut only when its other end is lengthened.
bool cutSweptEnd(const StairsSupport& support, int end, const GeomGenerator& generator, Geometry& body) {
  const auto cutAt = [&](int which) {
    const std::optional<SupportJoint> joint = SupportJoint::at(support, which);
    const auto join = joint ? joint->join() : std::nullopt;
    return join && replaceSweptCap(body, findSweptCap(body, generator, which, support.getSupportPathCurve()->getId()),
                                   *join->surface);
  };
  return cutAt(end) || (support.isLandingSupport() && cutAt(1 - end) && cutAt(end));
}

// The seam between the plane sides of a straight piece and the round ones of the helical body.
void hideSeamEdges(Geometry& solid, const Plane& seam) {
  for (Edge* edge : solid.getAllEdges()) {
    if (edge->isSingleSided() || edge->getFace(0)->isPlanar() == edge->getFace(1)->isPlanar()) continue;
    const Owner<GCurve> curve = edge->convertToCrv();
    if (as<GLine>(curve.get()) && curveLiesInPlane(*curve, seam)) edge->setVisibleType(VisibleType::Hidden);
  }
}

}  // namespace

void StairsSupportUtils::enlargeToMeetRunsBehindRisers(const StairsSupport& support,
                                                       const std::array<JoinedSupport, 2>& neighbours,
                                                       ProfileBounds& body) {
  const GCurve* path = support.getSupportPathCurve();
  if (!path || !support.isLandingSupport() || !support.isOpenCarriage()) return;
  double left = 0, right = 0;
  for (const int end : {0, 1}) {
    const JoinedSupport& joined = neighbours[end != 0];
    if (!joined || joined.support->isLandingSupport() || !joined.support->getSupportPathCurve()) continue;
    const auto lacking = getWidthLackingBehindRiser(
        joined.support->getPathEnd(joined.end),
        {.curve = path, .end = end, .body = body, .isCarriage = true, .component = support.getHostCompId()});
    left = std::max(left, lacking[0]);
    if (lacking[1] <= support.getHorizontalOffset()) {  // within the landing
      right = std::max(right, lacking[1]);
    } else if (const auto* run = as<StairsRun>(joined.support->getHostComponent())) {
      // The run's leaves the landing before it has passed the riser, so the two meet under the last tread.
      const double riser = run->getEndWithRiser() ? run->getActualRiserHeight() : 0,
                   underside = run->getTopElevation() - riser - run->getTreadThickness();
      body.minY = std::min(body.minY, underside - leastSupportContact - path->getEnd(end).z);
    }
  }
  body.minX -= left;
  body.maxX += right;
}

Err StairsSupportJoinEndGStep::generate(StairsSupport& support) {
  const std::optional<SupportJoint> joint = support.getIsShort() ? std::nullopt : SupportJoint::at(support, m_joinEnd);
  if (!joint) return ErrCode::ok;
  traceSupport("$$$Joining support %I64d and support %I64d$$$\n", support.getId().asInteger64(),
               joint->neighbour.getId().asInteger64());
  traceSupport("-------this support end %d\n", m_joinEnd);

  const StairsSupportCell* cell = support.getSupportCell();
  const bool goesStraightOn = findSupportSense(joint->own, joint->other);
  if (!cell || !cell->suppressJoinAtEnd(m_joinEnd)) {
    Err err = goesStraightOn ? joinTangentLineAndHelix(support, *joint) : ErrCode::notApplicable;
    if (err == ErrCode::notApplicable) err = endAtNeighbour(support, *joint);
    if (err) return err;
  }
  // At a corner in plan no side goes on in the neighbour, so the edges of the end are real ones.
  if (Face* face = findSupportEndFace(support, m_joinEnd); face && cell && goesStraightOn) cell->hideOverlapEdges(face);
  return ErrCode::ok;
}

Err StairsSupportJoinEndGStep::endAtNeighbour(StairsSupport& support, const SupportJoint& joint) {
  const std::optional<SupportJoin> join = joint.join();
  const GeomStep* base = support.getSupportBaseGStep();
  if (!join || !base) return ErrCode::ok;
  const bool isSwept = join->way != SupportJoin::Straight;
  if (isSwept && !cutSweptEnd(support, m_joinEnd, *base, *support.getGeometryForWrite())) return ErrCode::ok;
  // Up to a slanted mitre, which goes through the crossings of the edges, neither stands out.
  if (join->kind != SupportJoin::Mitre) trimHorizontally(support, joint);
  if (isSwept)
    if (const Err err = giveWayToNeighbours(support, joint)) return err;
  return join->way == SupportJoin::Swept ? ErrCode::ok : goOnStraight(support, joint, *join->surface);
}

void StairsSupportJoinEndGStep::trimHorizontally(StairsSupport& support, const SupportJoint& joint) const {
  const Owner<Plane> plane = support.hasCustomProfile() ? nullptr : makeSupportJoinTrimPlane(joint.own, joint.other);
  if (plane) cutWithPlane(support, *plane, m_joinEnd, static_cast<int>(joint.own.curve->getId()));
}

// Where one flight is longer than the other, its support runs back beside that of the landing and then beside that of
// the other flight. In a narrow well they have their room first. So has what lies in the circle in which the support
// winds.
Err StairsSupportJoinEndGStep::giveWayToNeighbours(StairsSupport& support, const SupportJoint& joint) {
  if (getSlopeAngle(joint.own.curve).value_or(0) < almostZero) return ErrCode::ok;
  Geometry& solid = *support.getGeometryForWrite();
  const std::vector<JoinedSupport> row = support.getStoredRow(m_joinEnd);
  for (const JoinedSupport& at : row) {
    const StairsSupport& other = *at.support;
    if (other.getIsShort() || !other.getStairsSupportType()) continue;  // without a type it goes in this round
    const SupportCurveEnd beside = other.getPathEnd(at.end);
    if (!leadsIntoCircle(joint.own, beside) && (joint.other.isOnRun || !coverEachOther(joint.own, beside))) {
      if (joint.own.is(CurveType::Line)) break;
      continue;  // what comes behind it may lie in the circle
    }
    for (const XYZ& aside : findWaysPastSides(joint.own, beside)) {
      Geometry body;
      body.setGeomGenerator(this);
      if (const Err err =
              StairsSupportBaseGStep::createSupportGeometry(other, *other.getSupportPathCurveLoop(), true, body))
        return err;
      body.move(aside);
      // In the order of its own joints. Of the other flight the far end is out of reach.
      for (const int end : {0, 1})
        if (end == at.end || &at != &row.back()) cutSweptEnd(other, end, *this, body);
      if (const Err err = booleanSolidsAbsorbSecondOperand(solid, body, BooleanKind::Difference)) return err;
    }
    hideTangentEdges(solid);  // where one cut goes on in the next
  }
  return ErrCode::ok;
}

// Level with the neighbour. But a carriage that winds climbs on under the next treads: they lie a riser higher, so that
// a level piece would not hang on it.
Err StairsSupportJoinEndGStep::goOnStraight(StairsSupport& support, const SupportJoint& joint, const Surface& cut) {
  const bool climbs = m_joinEnd == 1 && joint.own.is(CurveType::CylindricalHelix);
  const XYZ end = climbs ? joint.own.point() : atHeight(joint.own.point(), joint.other.point().z),
            ahead = climbs ? joint.own.tangent() : joint.own.planDirection();
  auto line = makeOwner<GLine>(end + ahead * (m_joinEnd ? 1 : -1), end);
  const std::optional<double> start = intersectSurfWithCurveNearEnd(cut, *line, 0);
  if (!start || *start > line->getEndParam(1) - almostZero) return ErrCode::ok;
  line->setEndParam(0, *start);
  return addStraightPiece(support, std::move(line), cut);
}

// The helical support goes straight on along its tangent until it meets the line, and the two are mitred there.
Err StairsSupportJoinEndGStep::joinTangentLineAndHelix(StairsSupport& support, const SupportJoint& joint) {
  using enum CurveType;
  const bool isLine = joint.own.is(Line);
  if (!(isLine ? joint.other : joint.own).is(CylindricalHelix) || !(isLine ? joint.own : joint.other).is(Line) ||
      areSupportsOnDifferentRuns(support, joint.neighbour))
    return ErrCode::notApplicable;
  const SupportCurveEnd &lineEnd = isLine ? joint.own : joint.other, &helixEnd = isLine ? joint.other : joint.own;

  // All three run from the line towards the helix.
  Owner<GCurve> line = makeOwner<GLine>(
                    settleInto(helixEnd.point(), helixEnd.planDirection(), *lineEnd.curve, lineEnd.end)),
                helix = helixEnd.curve->copy();
  if (lineEnd.end == 0) line->flip();
  if (helixEnd.end == 1) helix->flip();
  const CurveMeetings meetings =
      intersectCurves(GLine::unbounded(helix->getEnd(0), -helix->unitTangent(0, true)), *line, false, true);
  if (meetings.relation != CurveRelation::Points || meetings.count() != 1) return ErrCode::notApplicable;
  line->setEndParam(1, meetings.paramsB[0]);
  auto link = makeOwner<GLine>(meetings.points[0], helix->getEnd(0));
  // A short line would be gone before its other end, and the helical one lie in what follows. Then they just abut.
  const auto far = SupportJoint::at(isLine ? support : joint.neighbour, 1 - lineEnd.end);
  if (meetings.paramsA[0] < almostZero ||
      isSupportPathCurveTooShort(alongCurve(helixEnd, *link, 0), alongCurve(lineEnd, *line, 1),
                                 alongCurve(helixEnd, *helix, 0)) ||
      isSupportPathCurveTooShort(alongCurve(lineEnd, *line, 0), far ? far->other : SupportCurveEnd(),
                                 alongCurve(helixEnd, *link, 0)))
    return ErrCode::notApplicable;

  const Owner<Surface> mitre = getMiterSurface(*line, *link);
  if (!mitre) return ErrCode::notApplicable;
  if (isLine) {
    const Face* cap = findSupportEndFace(support, m_joinEnd);
    replaceSweptCap(*support.getGeometryForWrite(), cap, *mitre);
    return cap ? ErrCode::ok : ErrCode::notApplicable;
  }
  return addStraightPiece(support, std::move(link), *mitre);
}

// The line leads from the mitre to the end of the support.
Err StairsSupportJoinEndGStep::addStraightPiece(StairsSupport& support, Owner<GLine> line, const Surface& mitre) {
  if (m_joinEnd == 1) line->flip();
  const int pathId = static_cast<int>(support.getSupportPathCurve()->getId());
  line->setId(static_cast<CurveId>(updateForCurve(line.get(), {CurveHistType::supportPath, pathId, 1})));
  CurveLoop path;
  path.append(std::move(line));
  Geometry piece;
  piece.setGeomGenerator(this);
  if (const Err err = StairsSupportBaseGStep::createSupportGeometry(support, path, false, piece)) return err;
  Geometry& solid = *support.getGeometryForWrite();
  if (!replaceSweptCap(piece, findSweptCap(piece, *this, m_joinEnd, path.first()->getId()), mitre) ||
      booleanSolidsAbsorbSecondOperand(solid, piece, BooleanKind::Union) != ErrCode::ok)
    return ErrCode::ok;
  hideTangentEdges(solid);
  const SupportCurveEnd at = support.getPathEnd(m_joinEnd);
  hideSeamEdges(solid, Plane(at.point(), at.planDirection()));
  return ErrCode::ok;
}
