/*
 * Turns a flat curve and its height line into one sweep segment, whose pieces pair a flat stretch
 * with its lifted one, and hands it to the path.
 */
#include "railing/host/SweepPathPieces.h"

#include "frame/Warn.h"
#include "railing/path/RailingSweepPath.h"

Err appendLiftedSegment(RailingSweepPath& path, const GCurve& flatCurve, const HeightLine& line, int index) {
  std::vector<LiftedPiece> pieces = liftCurve(flatCurve, line);
  // The flat curve stands in for the lifted one here, under noCurveId below. With heights, no
  // pieces means failure, and the path stays unchanged.
  if (line.empty()) pieces.push_back({flatCurve.copy(), flatCurve.copy()});
  if (pieces.empty()) return warnAnd("Cannot compute railing path 3d from the flat curve.");
  auto segment = makeOwner<RailingSweepSegment>(&flatCurve);
  for (int i = 0; auto& [flat, lifted] : pieces) {
    auto piece = makeOwner<RailingSweepSegmentProjectionData>(std::move(lifted), nullptr, std::move(flat));
    piece->setProjectionId(line.empty() ? noCurveId : makeIndexPairKey(static_cast<CurveId>(index), i++));
    segment->acquireOneSegmentProjectionData(std::move(piece));
  }
  path.appendSweepSegment(std::move(segment));
  return ErrCode::ok;
}
