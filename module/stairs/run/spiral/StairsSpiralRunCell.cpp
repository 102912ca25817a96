#include "stairs/run/spiral/StairsSpiralRunCell.h"

#include "Orbisk/CurveLoop.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Validation.h"
#include "curves/HelixFromArc.h"
#include "frame/AscendraFailures.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "layout/SpiralLayout.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/run/BoundaryRisers.h"
#include "stairs/run/RunPath.h"
#include "stairs/run/StairsRun.h"

RUNTIME_CLASS_IMPL(StairsSpiralRunCell, 1)

namespace {
const GCylindricalHelix* onlyHelixOf(const OwnerArr<GCurve>& path) {
  if (path.count() != 1) return warnAnd("should be exactly one line in the baselines!", nullptr);
  const auto* helix = as<GCylindricalHelix>(path[0].get());
  return helix ? helix : warnAnd("the base line should be a GCylindricalHelix!", nullptr);
}

// Lets the helix span that angle by moving one end.
void setSpan(GCurve& helix, int movingEnd, double angle) {
  helix.setEndParam(movingEnd, helix.getEndParam(1 - movingEnd) + (movingEnd == 0 ? -angle : angle));
}
}  // namespace

const GCylindricalHelix* StairsSpiralRunCell::getBaseHelix() const { return onlyHelixOf(getBasePath()); }

GCylindricalHelix* StairsSpiralRunCell::getBaseHelixFW() {
  return getBaseHelix() ? static_cast<GCylindricalHelix*>(getBasePathFW()[0].get()) : nullptr;
}

Owner<GCylindricalHelix> StairsSpiralRunCell::getLocationHelix() const {
  const OwnerArr<GCurve> path = getLocationPath();
  const GCylindricalHelix* helix = onlyHelixOf(path);
  return helix ? makeOwner<GCylindricalHelix>(*helix) : nullptr;
}

double StairsSpiralRunCell::getBasePathRadius() const {
  const GCylindricalHelix* helix = getBaseHelix();
  return helix ? helix->getRadius() : 1;
}

XYZ StairsSpiralRunCell::getBasePoint() const {
  const GCylindricalHelix* helix = getBaseHelix();
  return helix ? atHeight(helix->getBasePnt(), helix->getEnd(0).z) : XYZ();
}

bool StairsSpiralRunCell::isCCW() const { return isSpiralRunCCW(getBaseHelix()); }

bool StairsSpiralRunCell::isValidRunWidth(double width) const {
  const GCylindricalHelix* helix = getBaseHelix();
  return DoubleValidation::isPositiveLength_(width) && helix && width <= 2 * helix->getRadius() - almostZero;
}

double StairsSpiralRunCell::getAnglePerTread() const {
  return StairsRunAndLandingUtils::getAnglePerTread(getBasePathRadius(), getStairsRun()->getActualTreadDepth());
}

Owner<GArc> StairsSpiralRunCell::getCentreLine() const {
  Owner<GArc> arc = projectCylindricalHelixOntoBasePlane(*getBaseHelix());
  arc->move({0, 0, getStairsRun()->getBottomElevation() - arc->getCenter().z});
  return arc;
}

// -- Layout

Err StairsSpiralRunCell::generateLayoutOrGetParents(Arr<Atom>* parents) {
  if (const auto answer = prepareLayout(parents)) return *answer;
  StairsRun& run = *getStairsRunFW();
  const GCylindricalHelix* helix = getBaseHelix();
  if (!helix) return ErrCode::ok;
  if (!isValidRunWidth(run.getActualRunWidth()))
    return postFailure(run, AscendraFailures::ArcRunWidthTooLongFailure), ErrCode::ok;
  const double anglePerTread = getAnglePerTread();
  // The path was not fitted to treads that are deeper than its circle, so its risers stay too.
  if (run.getActualTreadDepth() > 2 * helix->getRadius() &&
      !doublesAlmostEqual(helix->getEndParams().length(), run.getActualNumberOfTreads() * anglePerTread))
    return ErrCode::ok;
  // Treads without depth cannot be laid out; the risers that were there would be stale.
  if (anglePerTread <= almostZero ||
      generateSpiralLayout(*getCentreLine(), helix->getEndParams(), anglePerTread, run.getActualRunWidth(),
                           run.getCompatibleCrvInfoForWrite()) != ErrCode::ok)
    postFailure(run, AscendraFailures::StairsCommonRunGenerateLayoutFailure);
  return ErrCode::ok;
}

// -- Support paths

Err StairsSpiralRunCell::generateRunSupportPathCurveLoopOneSide(int side, Owner<CurveLoop>& loop) const {
  if (side != 0 && side != 1) return warnAnd("Invalid input.", ErrCode::badArgument);
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("No run element.");
  Arr<BoundaryCurveRiserInfo> boundary;
  if (generateBoundaryCurveRiserInfos(*run, side, boundary) != ErrCode::ok || boundary.empty())
    return warnAnd("No boundary.");
  loop = makeOwner<CurveLoop>();
  const auto *first = as<GArc>(boundary.front().boundaryCurve), *last = as<GArc>(boundary.back().boundaryCurve);
  if (!first || !last) return warnAnd("No arc boundary.");
  if (boundary.front().risers.empty() || boundary.back().risers.empty()) return warnAnd("No riser on boundary.");

  // The arcs share one circle and its angles, so one helix runs along them all.
  const auto pitch = PitchLine::through(boundary.front().risers.front(), boundary.back().risers.back());
  if (!pitch) return warnAnd("Invalid riser param.");
  const Interval range{first->getEndParam(0), last->getEndParam(1)};
  Owner<GCylindricalHelix> helix =
      generateHelixFromArc(*first, pitch->heightAt(range.start), pitch->heightAt(range.end), range);
  if (!helix) return ErrCode::failed;
  loop->append(std::move(helix));
  return ErrCode::ok;
}

Err StairsSpiralRunCell::generateMiddleSupportPathLoop(GeomGenerator& generator, int count, int index,
                                                       Owner<CurveLoop>& loop) const {
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("No run element.");
  const OwnerArr<CurveLoop>& sides = run->getAllSupportPathCurveLoops();
  if (sides.count() != 2) return warnAnd("Run should have two support path curve loops.");
  const auto helixOf = [](const Owner<CurveLoop>& side) {
    return side ? as<GCylindricalHelix>(side->first()) : nullptr;
  };
  const GCylindricalHelix *left = helixOf(sides[0]), *right = helixOf(sides[1]);
  if (!left || !right) return warnAnd("No support path curves.");

  // The first one lies next to the right side.
  const double radius = std::lerp(right->getRadius(), left->getRadius(), (index + 1.) / (count + 1.));
  if (radius <= almostZero) return warnAnd("Invalid radius.");
  auto helix = makeOwner<GCylindricalHelix>(*left);
  helix->setRadius(radius);
  loop = makeOwner<CurveLoop>();
  return appendMiddleSupportCurve(generator, index, std::move(helix), *loop);
}

// -- Fitting the helix to the run

void StairsSpiralRunCell::setBaseHelix(GCylindricalHelix helix, double startHeight) {
  const StairsRun& run = *getStairsRun();
  const double anglePerTread = StairsRunAndLandingUtils::getAnglePerTread(helix.getRadius(), run.getActualTreadDepth());
  if (anglePerTread > almostZero) helix.setUpwardRise(run.getActualRiserHeight() / anglePerTread);
  helix.move({0, 0, startHeight - helix.getEnd(0).z});
  const GCylindricalHelix* old = getBaseHelix();
  const auto isKept = [&](double at) { return vecAlmostEqual(old->evaluate(at, true), helix.evaluate(at, true)); };
  if (!old || !doublesAlmostEqual(old->getEndParams().length(), helix.getEndParams().length()) || !isKept(0) ||
      !isKept(0.4) || !isKept(1))
    setBasePath(&helix);
}

bool StairsSpiralRunCell::setRadius(double radius) {
  const StairsRun* run = getStairsRun();
  if (!run || !getBaseHelix() || !(radius > almostZero && DoubleValidation::isPositiveLength_(radius))) return false;
  const double span =
      run->getActualNumberOfTreads() * StairsRunAndLandingUtils::getAnglePerTread(radius, run->getActualTreadDepth());
  if (span <= almostZero) return warnAnd("Failed to create location path for spiral run.", false);
  GCylindricalHelix helix(*getBaseHelix());
  const double start = helix.getEndParam(0) + helix.getEndParams().length() * (1 - helix.getRadius() / radius) / 2;
  helix.setRadius(radius);
  helix.boundCurve(start, start + span);
  setBaseHelix(helix, getBasePoint().z);
  return true;
}

// The reversed helix would lead down.
void StairsSpiralRunCell::flip() {
  StairsCommonRunCell::flip();
  if (getStairsRun() && getBaseHelix()) setBaseHelix(*getBaseHelix(), getStairsRun()->getBottomElevation());
}

Err StairsSpiralRunCell::adjustBasePath(bool matchElevation, bool moveStart, bool moveEnd) {
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("Where is the stairs run?");
  if (run->isDummy() || run->isUnderCreation()) return ErrCode::ok;
  if (!getBaseHelix()) return warnAnd("Where is the base helix path?");
  const double anglePerTread = getAnglePerTread();
  if (anglePerTread < almostZero) return ErrCode::failed;

  GCylindricalHelix helix(*getBaseHelix());
  const double span = run->getActualNumberOfTreads() * anglePerTread;
  if (moveStart || moveEnd) {
    if (span <= almostZero) return ErrCode::failed;
    if (moveStart && moveEnd) setSpan(helix, 0, (helix.getEndParams().length() + span) / 2);
    setSpan(helix, moveEnd, span);
  }
  setBaseHelix(helix, matchElevation ? run->getBottomElevation() : helix.getEnd(0).z);
  if (!doublesAlmostEqual(helix.getEndParams().length(), span)) warn("Self-check failed after adjusting base path.");
  return ErrCode::ok;
}

Err StairsSpiralRunCell::adjustBasePathForElevationChanged(bool keepEnd) {
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("should not happen");
  if (!getBaseHelix()) return warnAnd("expect one line in the location path");
  if (getBasePathRadius() < almostZero) {
    postFailure(*run, AscendraFailures::StairsCommonRunGenerateLayoutFailure);
    return warnAnd("the spiral radius is too small.", ErrCode::ok);
  }
  if (run->getActualTreadDepth() > 2 * getBasePathRadius())
    return postFailure(*run, AscendraFailures::TreadDepthTooBigFailure), ErrCode::failed;
  if (run->getActualNumberOfTreads() < 1)
    return postFailure(*run, AscendraFailures::HeightOfRunIsTooSmall), ErrCode::failed;
  GCylindricalHelix helix(*getBaseHelix());
  setSpan(helix, keepEnd ? 0 : 1, run->getActualNumberOfTreads() * getAnglePerTread());
  setBaseHelix(helix, run->getBottomElevation());
  return ErrCode::ok;
}

std::optional<Trf> StairsSpiralRunCell::fitBasePathToTreads(OwnerArr<GCurve> path, int movingEnd, int numTreads,
                                                            double treadDepth) {
  const StairsRun* run = getStairsRun();
  const GCylindricalHelix* before = onlyHelixOf(path);
  if (!run || !before) return warnAnd("error in the location path", std::nullopt);
  const double radius = before->getRadius();
  if (radius < almostZero) return postFailure(*run, AscendraFailures::SpiralRunRadiusTooSmallFailure), std::nullopt;
  if (treadDepth > 2 * radius) return postFailure(*run, AscendraFailures::TreadDepthTooBigFailure), std::nullopt;
  GCylindricalHelix helix(*before);
  setSpan(helix, movingEnd, numTreads * StairsRunAndLandingUtils::getAnglePerTread(radius, treadDepth));
  setBaseHelix(helix, before->getEnd(0).z);
  return findWayOnRunPath(*before, helix, movingEnd);
}
