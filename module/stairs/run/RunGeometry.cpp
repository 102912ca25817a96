/*
 * Turns lengths, angles and heights into treads and risers and back, and shifts, fillets and
 * splits the curves of runs and landings. The counting methods share one convention: a path of n
 * treads has n + 1 riser lines, less one for each end without a riser. Round paths are measured by
 * angle, with getAnglePerTread as the step, and straight ones by length. Bad arguments mostly give
 * a warning and a neutral value, so callers have to check what they get.
 */
#include "curves/CurveArrays.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLandingUtils.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/CurveLoop.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/Validation.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "stairs/element/RiserCount.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/run/RunPath.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"

using Justifications = StairsRunLocationPathJustification;

// -- Treads and risers

bool StairsRunAndLandingUtils::roundRunLocationLine(GCurve* curve, double treadDepth) {
  if (!curve || std::abs(treadDepth) <= almostZero) return warnAnd("Bad arguments!", false);
  // A line shorter than one tread is stretched to one. Otherwise the start holds and the end
  // moves: a line of 1000 with treads of 300 ends at 900.
  const int numTreads = std::max(1, RiserCount::whole(curve->approxLength(), treadDepth));
  curve->setEndParam(1, curve->getEndParam(0) + numTreads * treadDepth);
  return true;
}

double StairsRunAndLandingUtils::getAnglePerTread(double radius, double treadDepth) {
  if (std::abs(radius) <= almostZero) return 0;
  // The tread depth is taken as a chord of the circle, not as a length along it. Depth 1 at radius
  // 1 gives a sine of 0.5 and so an angle of 60 degrees.
  const double sine = treadDepth / 2 / radius;
  // No chord exceeds the diameter, and asin has no answer here, so the depth is laid along the
  // arc: depth 3 at radius 1 gives 3 radians.
  if (sine > 1) return treadDepth / radius;  // longer than the diameter
  if (sine < -1 - almostZero) reportMathProblem();
  return 2 * std::asin(std::max(sine, -1.));
}

int StairsRunAndLandingUtils::computeRiserNumber(const GCurve* path, double treadDepth, bool beginsWithRiser,
                                                 bool endsWithRiser) {
  if (!path || !DoubleValidation::isLength_(treadDepth)) return warnAnd("Base argument!", 0);
  const auto* arc = as<GArc>(path);
  const auto* helix = as<GCylindricalHelix>(path);
  const bool isRound = arc || helix;
  // The parameters of arcs and helices are angles. The length of a helix would include its climb
  // and count too many treads.
  const double extent = isRound ? std::abs(path->getEndParam(1) - path->getEndParam(0)) : path->approxLength();
  const double step = isRound ? getAnglePerTread(arc ? arc->getRadius() : helix->getRadius(), treadDepth) : treadDepth;
  // Ten treads give 11 risers with one at both ends, 10 without the last, and 9 with neither.
  return RiserCount::whole(extent, step) + 1 - !beginsWithRiser - !endsWithRiser;
}

int StairsRunAndLandingUtils::getDesiredRiserNum(const StairsRun* run) {
  if (!run) return warnAnd("invalid stairs run", 0);
  const StairsElement* stairs = run->getStairs();
  if (!stairs) return warnAnd("invalid stairs element", 0);
  const double riserHeight = stairs->getActualRiserHeight();
  const int remaining = RiserCount::whole(stairs->getStairsTopElevation() - run->getBottomElevation(), riserHeight);
  // With at most one riser left above the run's bottom, the whole height of the stairs counts
  // instead. With a top of 10 and risers of 0.5, a run that starts at 9.5 has one left and falls
  // back on this.
  return remaining > 1 ? remaining : RiserCount::whole(stairs->getStairsHeight(), riserHeight);
}

double StairsRunAndLandingUtils::getRunTotalLength(const StairsRun* run, const GCurve* curve) {
  if (!run || !curve) return warnAnd("invalid Run", 0.);
  const auto* arc = as<GArc>(curve);
  if (!arc && !as<GLine>(curve)) return warnAnd("Unexpected curve type.", 0.);
  const int numRisers = getDesiredRiserNum(run);
  if (numRisers < 1) return 0;
  const double treadDepth = run->getActualTreadDepth();
  const double step = arc ? getAnglePerTread(arc->getRadius(), treadDepth) : treadDepth;
  // The reverse of computeRiserNumber: 12 risers without one at the end stand for 12 treads. For
  // an arc the result is an angle, for a line a length.
  return step * (numRisers + !run->getBeginWithRiser() + !run->getEndWithRiser() - 1);
}

double StairsRunAndLandingUtils::getHeightAtRiser(const Element* element, int riser) {
  if (const std::optional<double> height = getHeightAtRiserOfOlderStairs(element, riser)) return *height;
  const auto* component = as<StairsRunAndLanding>(element);
  return component ? component->getHeightAtRiserNew(riser)
                   : warnAnd("Should be a legacy stairs element or new stairs component", -1.);
}

// -- Centre line and width

Owner<GCurve> StairsRunAndLandingUtils::computeRunBaseLine(const GCurve* locationLine, const StairsRun* run) {
  if (!run || (!as<GLine>(locationLine) && !as<GArc>(locationLine)))
    return warnAnd("invalid run or curve type", nullptr);
  const double offset = getRunLocationLineOffsetFromCenterLine(*run);
  // The offset is measured from the centre line to the location line, so the way back has the
  // opposite sign.
  return std::abs(offset) <= almostZero ? locationLine->copy() : locationLine->offset(-offset);
}

double StairsRunAndLandingUtils::getSpiralRunBaselineRadius(const StairsType* type, double radius,
                                                            Justification justification, bool clockwise) {
  if (!type) return warnAnd("Bad arguments: not a stairs type element!", 0.);
  // Turning clockwise, the centre is on the right, so a path on the right side is the inner one
  // and the centre line lies half a width further out. Radius 3 and width 1 give 3.5 for Right,
  // 2.5 for Left and 3 for Center; counter-clockwise, Left and Right change places.
  const bool onInside = justification == (clockwise ? Justifications::Right : Justifications::Left);
  const bool onOutside = justification == (clockwise ? Justifications::Left : Justifications::Right);
  return radius + (onInside - onOutside) * type->getMinRunWidth() / 2;
}

double StairsRunAndLandingUtils::getSpiralRunBaselineRadius(const ADocument* document, ElementId stairsId,
                                                            double radius, Justification justification,
                                                            bool clockwise) {
  const auto fail = [](const char* text) { return warnAnd(text, 0.); };
  if (!document || !stairsId.isValid()) return fail("Bad arguments!");
  const auto* stairs = document->get<StairsElement>(stairsId);
  if (!stairs) return fail("Bad arguments: not a stairs element!");
  return getSpiralRunBaselineRadius(document->get<StairsType>(stairs->getTypeId()), radius, justification, clockwise);
}

Err StairsRunAndLandingUtils::changeRunWidth(StairsRun* run, double width) {
  if (!run || !run->isCommonRun() || width < almostZero || !DoubleValidation::isLength_(width)) return ErrCode::failed;
  const double growth = width - run->getActualRunWidth();
  if (std::abs(growth) <= almostZero) return ErrCode::ok;
  StairsCommonRunCell* cell = run->getCommonRunCellFW();
  const double oldWidth = run->getActualRunWidth();
  // Width and path are kept so that both can be put back if a later step fails.
  OwnerArr<GCurve> oldPath = copyCurves(cell->getBasePath());
  run->setActualRunWidth(width);
  double offset = 0;
  // The location line stays in place while the run grows to its other side, so the centre line
  // moves by half the growth. From width 4 to 6, a left-justified run shifts by 1; a narrower
  // width shifts it back.
  switch (cell->getLocationPathJustification()) {
    case Justifications::Left:
    case Justifications::LeftExterior:
      offset = growth / 2;
      break;
    case Justifications::Right:
    case Justifications::RightExterior:
      offset = -growth / 2;
      break;
    case Justifications::Center:
      break;
  }
  Err err = std::abs(offset) > almostZero ? offsetRunPath(cell->getBasePathFW(), offset) : ErrCode::ok;
  if (!err) err = cell->adjustFreeEnd(true);
  if (err) {
    run->setActualRunWidth(oldWidth);
    cell->getBasePathFW() = std::move(oldPath);
  }
  return err;
}

// -- Curves

Err StairsRunAndLandingUtils::FilletStairsPath(const CurveLoop* path, double radius, Owner<CurveLoop>* filleted) {
  if (!path || radius < almostZero || !path->isValid()) return ErrCode::failed;
  Owner<CurveLoop> result = path->copy();
  const auto middleOf = [](const GCurve& curve) { return curve.rawParam(0.5); };
  const auto isInside = [](const GCurve& curve, double param) {
    return curve.getEndParam(0) - almostZero < param && param < curve.getEndParam(1) + almostZero;
  };
  // Only curves that follow each other in the list are joined; the corner between the last and the
  // first stays as it is.
  for (int i = 0; i + 1 < result->numCurves(); ++i) {
    GCurve &before = *result->getCurve(i), &after = *result->getCurve(i + 1);
    Owner<GArc> arc = computeArcGivenRadius(before, after, radius, middleOf(before), middleOf(after));
    if (!arc) continue;
    const auto onBefore = before.projectPoint(arc->getEnd(0)), onAfter = after.projectPoint(arc->getEnd(1));
    if (!onBefore || !onAfter) {
      warn("Failed to project end point of arc to line");
      continue;
    }
    // An arc that would touch beyond the end of either curve is dropped and the corner stays
    // sharp. The start of before may already have been cut by the previous arc, so two arcs on one
    // short curve cannot overlap.
    if (!isInside(before, onBefore->param) || !isInside(after, onAfter->param)) continue;
    before.setEndParam(1, onBefore->param);
    after.setEndParam(0, onAfter->param);
    result->insertAfter(i, std::move(arc));
    // Steps over the new arc: A, B becomes A, arc, B, and the next round starts at B.
    ++i;
  }
  if (filleted) *filleted = std::move(result);
  return ErrCode::ok;
}

void StairsRunAndLandingUtils::clearCurveTags(CurveLoop* loop) {
  if (!loop) return;
  for (auto& curve : loop->getCurveArray())
    if (curve) curve->setId(noCurveId);
}

bool StairsRunAndLandingUtils::pointOnCurveLoop(const CurveLoop& loop, const XYZ& point) {
  return std::ranges::any_of(loop.getCurveArray(), [&](const Owner<GCurve>& curve) {
    const auto foot = curve ? curve->projectPoint(point) : std::nullopt;
    // A foot on the extension of a curve does not count, hence the test of within.
    return foot && foot->within && foot->distance < almostZero;
  });
}

OwnerArr<GArc> StairsRunAndLandingUtils::cylindricalHelixToArc(const GCylindricalHelix* helix, double step,
                                                               OwnerArr<GCylindricalHelix>* pieces) {
  OwnerArr<GArc> arcs;
  if (!helix || step < almostZero) return arcs;
  const auto [start, end] = helix->getEndParams();
  // The last piece takes what is left; a rest that is nothing but a rounding error is no piece.
  const int numPieces = std::max(1, static_cast<int>(std::ceil((end - start) / step - almostZero)));
  for (int i = 0; i < numPieces; ++i) {
    auto piece = makeOwner<GCylindricalHelix>(*helix);
    piece->boundCurve(start + i * step, i + 1 < numPieces ? start + (i + 1) * step : end);
    // A piece that cannot be projected has no arc but is still added to pieces, so the two arrays
    // need not match index by index.
    if (Owner<GArc> arc = projectCylindricalHelixOntoBasePlane(*piece)) arcs.append(std::move(arc));
    if (pieces) pieces->append(std::move(piece));
  }
  return arcs;
}

Err StairsRunAndLandingUtils::getPatternPlacement(const StairsRunAndLanding* component, XYZ& origin, XYZ& side,
                                                  XYZ& direction) {
  if (!component) return ErrCode::notApplicable;
  // Keeps the copied path alive, since curve points into it until the end of the method.
  Owner<CurveLoop> path;  // of a landing
  const GCurve* curve = nullptr;
  if (const auto* run = as<StairsRun>(component)) {
    const BoundaryChain* left = run->getCompatibleCrvInfo().getLeftBdryPtr();
    const ControlledDocAccess access = run->getDocAccess();
    if (left && left->numSegments() > 0) curve = left->findCurve(&access, 0);
  } else {
    path = component->getStairsPath();
    if (path) curve = path->first();
  }
  if (!curve) return ErrCode::notApplicable;
  origin = curve->getEnd(0);
  direction = curve->unitTangent(0, true);
  // For a vertical direction the cross product with the z axis would vanish, so the x axis stands
  // in. A direction along x gives a side along y.
  side = vecCross(vecsAreParallel(zAxis, direction) ? XYZ(1, 0, 0) : zAxis, direction);
  return ErrCode::ok;
}
