/*
 * Collects, for one side of a run, a record per boundary curve with its neighbours and the risers
 * that meet it, and fits an even rise through two such risers. The curves are laid out first, so
 * that each riser can then be filed under its segment index. The result is built aside and handed
 * over whole, so a failure leaves the caller's records untouched.
 */
#include "stairs/run/BoundaryRisers.h"

#include "Tarvek/Vectors.h"
#include "frame/Warn.h"
#include "stairs/run/StairsRun.h"

std::optional<PitchLine> PitchLine::through(const BoundaryRiserPoint& first, const BoundaryRiserPoint& last) {
  const double span = last.param - first.param;
  // The span is a divisor. Risers at parameters 2 and 6 with heights 1 and 3 give a slope of 0.5.
  if (std::abs(span) <= almostZero) return std::nullopt;
  return PitchLine{first.param, first.height, (last.height - first.height) / span};
}

Err generateBoundaryCurveRiserInfos(const StairsRun& run, int side, Arr<BoundaryCurveRiserInfo>& records) {
  if (side != 0 && side != 1) return ErrCode::badArgument;
  const bool left = side == 0;
  const StairsRunLayoutInfo& layout = run.getCompatibleCrvInfo();
  const BoundaryChain* boundary = left ? layout.getLeftBdryPtr() : layout.getRightBdryPtr();
  const auto fail = [] { return warnAnd("No boundary curve."); };
  if (!boundary) return fail();

  const ControlledDocAccess access = run.getDocAccess();
  Arr<BoundaryCurveRiserInfo> found;
  for (int i = 0; i < boundary->numSegments(); ++i) {
    BoundaryCurveRiserInfo record;
    record.boundaryCurve = boundary->findCurve(&access, i);
    if (!record.boundaryCurve) return fail();
    record.riserHeight = run.getActualRiserHeight();
    if (i > 0) {
      record.previousCurve = found.back().boundaryCurve;
      found.back().nextCurve = record.boundaryCurve;
    }
    found.append(std::move(record));
  }
  for (auto riser = layout.begin(); !riser.isDone(); ++riser) {
    const RiserIntersectionInfo* meeting = layout.getRiserIntInfoPtr(riser, left);
    // A riser that misses this side, or names a segment outside the chain, is passed over without
    // failing.
    if (!meeting || !found.isValidIndex(meeting->boundarySegId)) continue;
    BoundaryCurveRiserInfo& record = found[static_cast<std::size_t>(meeting->boundarySegId)];
    const double height = run.getHeightAtRiserNew(riser.position());
    record.risers.append({riser.position(), meeting->boundaryParam, height,
                          atHeight(record.boundaryCurve->evaluate(meeting->boundaryParam), height)});
  }
  records = std::move(found);
  return ErrCode::ok;
}
