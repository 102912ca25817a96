/*
 * Builds an upright wall by offsetting a flat curve to both sides, closing the outline and
 * extruding it. When the curve is replaced, the old and new ones are compared, and the resulting
 * rigid move goes to the placement, which carries along what stands on the wall.
 */
#include "Drumvel/VWall.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/Geometry.h"
#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(CurtainWallGrid, 1, makeADDEntry("mullionIds", &Self::mullionIds))
RUNTIME_CLASS_IMPL(VWall, 1, makeADDEntry("m_curve", &Self::m_curve), makeADDEntry("m_height", &Self::m_height),
                   makeADDEntry("m_typeId", &Self::m_typeId), makeADDEntry("m_flipped", &Self::m_flipped),
                   makeADDEntry("m_grid", &Self::m_grid))

VWall::VWall(const ControlledDocAccess& access, ElementId levelId, const GCurve& curve, double height, double width)
    : HostObj(access, levelId), m_height(height) {
  setCurve(curve);
  setCompoundStructure({width, invalidElementId});
}

// The least move in the plan that lays one curve onto the other, in whichever direction that is drawn.
static Trf findMove(const GCurve& from, const GCurve& to) {
  const auto shift = [&](int end, bool reversed) { return vecDist(from.getEnd(end), to.getEnd(end != reversed)); };
  // Pairs the ends both ways and takes the pairing with the shorter total; a tie keeps the
  // direction. From 0..10 to 10..0 the sums are 0 reversed and 20 straight, so it is reversed.
  const bool reversed = shift(0, true) + shift(1, true) < shift(0, false) + shift(1, false) - almostZero;
  const int end = shift(1, reversed) < shift(0, reversed);
  const XYZ anchor = from.getEnd(end);
  const bool keepsLength = doublesAlmostEqual(from.approxLength(), to.approxLength());
  // With a new length, the nearest point to the anchor is the target. A wall from 0..10 to 0..15
  // keeps its end at 0, so the move is nil.
  const double param = keepsLength ? to.getEndParam(end != reversed) : to.closestPoint(anchor, true).param;
  const XYZ direction = to.unitTangent(param) * (reversed ? -1 : 1);
  Trf turn, trf;
  turn.setToRotationAtPoint(anchor, zAxis, vecAngle(from.unitTangent(end, true), direction, zAxis));
  trf.setToTranslation(to.evaluate(param) - anchor);
  // The turn goes first: it leaves the anchor in place, and the shift then takes the anchor to its
  // target.
  return Trf::concatTrf(trf, turn);
}

void VWall::setCurve(const GCurve& curve) {
  preTouchElement();
  // The old curve is held for the comparison; a first curve has none and moves nothing.
  const Owner<GCurve> before = std::exchange(m_curve, projectCurveOnToPlane(curve, Plane()));
  if (before && m_curve) movePlacement(findMove(*before, *m_curve));
  markAtomTouched(AtomKind::redoGeometry);
}

void VWall::setCurtainWallGrid_Old_(CurtainWallGrid grid) {
  preTouchElement();
  m_grid = std::move(grid);
}

Err VWall::buildBody(Geometry& body) const {
  const double half = getStructure().getWidth() / 2;
  Owner<GCurve> right = m_curve ? m_curve->offset(half) : nullptr, left = m_curve ? m_curve->offset(-half) : nullptr;
  if (!right || !left) return ErrCode::noGeometry;
  // Flipped so that the four curves run round in one sense; the left side then starts at the far
  // end of the wall. Copies are appended because the end caps still read both sides.
  left->flip();
  CurveLoop outline;
  outline.appendCopy(*right);
  outline.append(makeOwner<GLine>(right->getEnd(1), left->getEnd(0)));
  outline.appendCopy(*left);
  outline.append(makeOwner<GLine>(left->getEnd(1), right->getEnd(0)));
  outline.updateOpenStatus();
  // Ids follow the order of appending: right 0, far cap 1, left 2, near cap 3.
  for (int i = 0; i < outline.numCurves(); ++i) outline.getCurve(i)->setId(static_cast<CurveId>(i));
  outline.move({0, 0, getReferenceElevation()});
  return body.extrudeCurveLoop(outline, zAxis, m_height, -1, -1, -1, -1, invalidElementId,
                               getStructure().getStructuralMaterialId());
}

Err VWall::transformInPlan(const Trf& trf, const MovePickPredicate&) {
  return m_curve ? m_curve->transform(trf) : ErrCode::failed;
}
