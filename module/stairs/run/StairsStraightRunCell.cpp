/*
 * Lays out a straight run from a base path that must consist of exactly one line. The layout turns
 * the length of that line into a number of risers, and the support paths follow from the
 * boundaries and risers it produces, the middle ones from the two at the sides. The last two
 * methods go the other way and change the length of the line to suit a number of treads. Most
 * methods answer an unexpected path with a warning and an error or an empty result.
 */
#include "stairs/run/StairsStraightRunCell.h"

#include "Orbisk/CurveLoop.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"
#include "frame/AscendraFailures.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "stairs/element/RiserCount.h"
#include "stairs/run/BoundaryRisers.h"
#include "stairs/run/StairsRun.h"

RUNTIME_CLASS_IMPL(StairsStraightRunCell, 1)

namespace {
// The pointer returned belongs to the path, so it is good only as long as the path keeps its
// curve.
const GLine* onlyLineOf(const OwnerArr<GCurve>& path) {
  const auto fail = [](const char* text) { return warnAnd<const GLine*>(text, nullptr); };
  if (path.count() != 1) return fail("should be exactly one line in the baselines!");
  const auto* line = as<GLine>(path[0].get());
  return line ? line : fail("the base line should be a GLine!");
}
}  // namespace

const GLine* StairsStraightRunCell::getBaseLine() const { return onlyLineOf(getBasePath()); }

Owner<GLine> StairsStraightRunCell::getLocationLine() const {
  OwnerArr<GCurve> path = getLocationPath();
  // The path is local, so the line has to be taken out of it before it goes. The cast holds
  // because onlyLineOf() has just found a GLine there.
  return onlyLineOf(path) ? Owner<GLine>(static_cast<GLine*>(path[0].relinquish())) : nullptr;
}

// -- Layout

Err StairsStraightRunCell::generateLayoutOrGetParents(Arr<Atom>* parents) {
  // An answer from prepareLayout() ends the call; the curves are made only when there is none.
  if (const auto answer = prepareLayout(parents)) return *answer;
  StairsRun* run = getStairsRunFW();
  const GLine* baseLine = getBaseLine();
  if (!baseLine) return ErrCode::failed;

  const double depth = run->getActualTreadDepth();
  const int numRisers = RiserCount::whole(baseLine->approxLength(), depth) + 1;
  // One tread longer, so that the last riser surely crosses it.
  GLine path(*baseLine);
  path.extendEnd(1, depth);
  StairsRunLayoutInfo& layout = run->getCompatibleCrvInfoForWrite();
  OwnerArr<GCurve> boundaries, risers;
  if (const Err err =
          layout.generateRunLayoutCrvs(&path, zAxis, run->getActualRunWidth(), depth, numRisers, boundaries, risers))
    return err;
  std::array<OwnerArr<GCurve>, 2> sides;
  // The layout expects a list of curves for each side, and a straight run has a single curve in
  // each.
  for (std::size_t i = 0; i < 2; ++i) sides[i].append(std::move(boundaries[i]));
  return layout.generateRunLayout(sides, risers);
}

// -- Support paths

Err StairsStraightRunCell::generateRunSupportPathCurveLoopOneSide(int side, Owner<CurveLoop>& loop) const {
  const auto fail = [](const char* text) { return warnAnd(text); };
  if (side != 0 && side != 1) return warnAnd("Invalid input.", ErrCode::badArgument);
  const StairsRun* run = getStairsRun();
  if (!run) return fail("No run element.");
  Arr<BoundaryCurveRiserInfo> boundary;
  if (generateBoundaryCurveRiserInfos(*run, side, boundary) != ErrCode::ok) return fail("No boundary.");
  if (boundary.count() != 1) return fail("Straight run should have only one boundary.");
  const Arr<BoundaryRiserPoint>& risers = boundary[0].risers;
  // Without risers the result is ok but the loop is left as it came, so callers can't rely on
  // having one.
  if (risers.empty()) return ErrCode::ok;

  // Straight through the heights at the first and the last riser, as long as the boundary.
  const auto pitch = PitchLine::through(risers.front(), risers.back());
  if (!pitch) return fail("Invalid riser param.");
  const auto* line = as<GLine>(boundary[0].boundaryCurve);
  if (!line) return fail("No boundary line.");
  // The boundary may reach past the outer risers, and the pitch line is then carried on. With
  // heights 0 at parameter 0 and 5 at parameter 10, an end at parameter 11 lies at 5.5.
  const auto pointAt = [&](int end) { return atHeight(line->getEnd(end), pitch->heightAt(line->getEndParam(end))); };
  loop = makeOwner<CurveLoop>();
  loop->append(makeOwner<GLine>(pointAt(0), pointAt(1)));
  return ErrCode::ok;
}

Err StairsStraightRunCell::generateMiddleSupportPathLoop(GeomGenerator& generator, int count, int index,
                                                         Owner<CurveLoop>& loop) const {
  const auto fail = [](const char* text) { return warnAnd(text); };
  const StairsRun* run = getStairsRun();
  if (!run) return fail("No run element.");
  const OwnerArr<CurveLoop>& sides = run->getAllSupportPathCurveLoops();
  // The paths of both sides must have been made before this is called, since the middle ones lie
  // between them.
  if (sides.count() != 2) return fail("Run should have two support path curve loops.");
  const auto lineOf = [](const Owner<CurveLoop>& side) { return side ? as<GLine>(side->first()) : nullptr; };
  const GLine *left = lineOf(sides[0]), *right = lineOf(sides[1]);
  if (!left || !right) return fail("No support path lines.");

  // The first one lies next to the right side.
  const double share = (index + 1.) / (count + 1.);
  const auto pointAt = [&](int end) { return left->getEnd(end) * share + right->getEnd(end) * (1 - share); };
  loop = makeOwner<CurveLoop>();
  return appendMiddleSupportCurve(generator, index, makeOwner<GLine>(pointAt(0), pointAt(1)), *loop);
}

// -- Length of the base line

Err StairsStraightRunCell::adjustBasePathForElevationChanged(bool keepEnd) {
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("should not happen");
  if (getBasePath().count() != 1) return warnAnd("expect one line in the location path");
  const double depth = run->getActualTreadDepth(), length = run->getActualNumberOfTreads() * depth;
  // A run needs at least one tread. With no treads the length is 0, which is less than the depth,
  // so the failure is posted and the path stays as it was.
  if (depth - almostZero > length) {
    postFailure(*run, AscendraFailures::HeightOfRunIsTooSmall);
    return ErrCode::failed;
  }
  const auto* line = as<GLine>(getBasePath()[0].get());
  if (!line) return warnAnd("it should be a line", ErrCode::ok);
  if (!doublesAlmostEqual(line->approxLength(), length)) {
    GLine fitted(*line);
    // The difference may be negative and then shortens the line. Ten treads of 0.9 need 9, so a
    // line of 10 changes by -1, at its start if the end is to be kept and at its end otherwise.
    fitted.extendEnd(keepEnd ? 0 : 1, length - line->approxLength());
    setBasePath(&fitted);
  }
  // Called even when the length already fitted, so this part doesn't depend on a change above.
  adjustBasePath(true, false, false);
  return ErrCode::ok;
}

std::optional<Trf> StairsStraightRunCell::fitBasePathToTreads(OwnerArr<GCurve> path, int movingEnd, int numTreads,
                                                              double treadDepth) {
  auto* line = path.count() == 1 ? as<GLine>(path[0].get()) : nullptr;
  if (!line) return warnAnd("error in the location path", std::nullopt);
  // Copied before the line changes, because the shift is measured from the old place of this end.
  const XYZ before = line->getEnd(movingEnd);
  line->extendEnd(movingEnd, numTreads * treadDepth - line->approxLength());
  Trf shift;
  // The result tells how far the moving end went. Going from 10 treads to 8 with a depth of 1
  // moves it by 2 towards the other end. It is worked out before the path is handed on, as the
  // line belongs to that path.
  shift.setToTranslation(line->getEnd(movingEnd) - before);
  setBasePath(path);
  return shift;
}
