/*
 * Decides whether a run winds evenly about an axis and, if so, splits its wound body by the steps.
 * splitAtSpiralSteps asks findAnglePerTread for the turn of one tread; a sketched run must first
 * pass isHelix, which checks the risers, and hasRoundSides, which checks the edges. An empty
 * optional means that the body is not split here.
 */
#include "stairs/solid/SpiralSteps.h"

#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "stairs/run/StairsRun.h"
#include "sweep/tread/CutterPieces.h"

bool isHelix(const StairsRunInfo& record, const StairsRun& run, double tolerance) {
  if (record.m_runType != StairsRunInfoType::Spiral || record.m_bndBox.getMin().u < leastHelixRadius) return false;
  const double low = record.m_bndBox.getMin().v, high = record.m_bndBox.getMax().v;
  const int first = record.m_firstRiser, last = record.m_lastRiser;
  for (int i = first; i <= last; ++i) {
    const GCurve& riser = *run.getCompatibleCrvInfo().getRiserItorAtIdx(i).get()->getCurve(0);
    const XYZ arm = riser.evaluate(0.5, true) - record.m_origin;
    // Where the riser should lie in the range of angles, counted from the far end when flipped:
    // riser 3 of 0 to 10 gives 0.3, or 0.7. An angle from atan2 stays within one turn, so the
    // expected angle is needed to find the right turn: at 7.2 radians atan2 answers about 0.92.
    const double share = static_cast<double>(record.m_flipped ? last - i : i - first) / (last - first);
    const double angle = putInRange(std::atan2(arm.y, arm.x), std::lerp(low, high, share), twoPi);
    const double height = record.m_zeroHeight + (record.m_flipped ? -angle : angle) * record.m_slope;
    if (std::abs(height - run.getHeightAtRiserNew(i)) > tolerance) return false;
  }
  return true;
}

static bool hasRoundSides(const StairsRun& run, const StairsRunInfo& helix) {
  const auto isRound = [&](const CurveLoop& side, double radius) {
    return std::ranges::all_of(side.getCurveArray(), [&](const Owner<GCurve>& curve) {
      // Both ends of a chord lie on the circle, so the middle tells it from an arc: with radius 10
      // and a chord of 12 the middle lies at 8.
      return std::ranges::all_of(std::array{0., 0.5, 1.}, [&](double part) {
        return std::abs(vecLength2d(curve->evaluate(part, true) - helix.m_origin) - radius) < drawingTolerance;
      });
    });
  };
  double left = helix.m_bndBox.getMin().u, right = helix.m_bndBox.getMax().u;
  // Unflipped, the left side is the inner one.
  if (helix.m_flipped) std::swap(left, right);
  return std::ranges::all_of(run.getTreadContours(), [&](const TreadContour& tread) {
    return isRound(*tread.left, left) && isRound(*tread.right, right);
  });
}

// As the steps are laid out: a radius that is too small leaves them as they were. None where treads differ, as about a
// square newel.
static std::optional<double> findAnglePerTread(const StairsRun& run) {
  const OwnerArr<StairsRunInfo>& records = run.getStairsRunInfos();
  if (records.empty() || records[0]->m_runType != StairsRunInfoType::Spiral) return {};
  const bool isRound =
      run.isSpiralRun() || (run.isSketchedRun() && records.count() == 1 && isHelix(*records[0], run, vertexTolerance) &&
                            hasRoundSides(run, *records[0]));
  // The slope is height per radian: a riser of 0.5 on a slope of 2 turns by 0.25.
  return isRound ? std::optional(run.getActualRiserHeight() / records[0]->m_slope) : std::nullopt;
}

// The blocks of the filler differ where the floor cuts them, at the first riser and at the last one.
std::optional<WoundParts> splitAtSpiralSteps(const Geometry& wound, const StairsRunAndLanding& component) {
  const auto* run = as<StairsRun>(&component);
  const std::optional<double> angle = run ? findAnglePerTread(*run) : std::nullopt;
  if (!angle) return {};
  const double riser = run->getActualRiserHeight();
  return WoundParts::split(wound, {*angle,
                                   riser,
                                   {std::max(run->getCutPlaneElev(), run->getHeightAtRiserNew(0) - riser),
                                    run->getHeightAtRiserNew(run->getNumberOfTreads())},
                                   run->getStairsRiserIsSlanted()});
}
