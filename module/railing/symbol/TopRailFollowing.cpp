#include "railing/symbol/TopRailFollowing.h"

#include "frame/Warn.h"
#include "railing/path/RailingSweepPath.h"
#include "railing/symbol/TopRailShape.h"

// Each segment of a railing's path gets the curves of the top rail over it, at which its balusters end.
//
// It would be simpler to lift the path by the height of the rail. But beside a gooseneck, or under a rail whose path
// was edited, the balusters would end below the rail or above it.

namespace {

// On a stairs the rail runs upwards, whichever way its railing was drawn.
bool runsAgainstPath(const TopRailShape& topRail, const RailingSweepPath& path) {
  for (const auto& [key, curve] : topRail.curvesByTag)
    if (const RailingSweepSegment* segment = path.getSegment(getFirstIndexOfPairKey(key))) {
      const GCurve& flat = *segment->getFlatCurve();
      const double beside = flat.closestPoint(atHeight(curve->getEnd(0), flat.getEnd(0).z), true).param;
      return vecDot(curve->unitTangent(0, true), flat.unitTangent(beside)) < 0;
    }
  return false;
}

// A transition belongs to the segments on both of its sides. A rail that has yet to follow a shortened path also has
// curves over segments that are gone; once it has followed, the balusters are laid out anew.
void distributeTopLine(const TopRailShape& topRail, RailingSweepPath& path) {
  const bool isReversed = runsAgainstPath(topRail, path);
  const auto attach = [&](RailingSweepSegment& segment, const GCurve& curve) {
    Owner<GCurve> piece = curve.copy();
    if (isReversed) piece->flip();
    segment.acquireOneSegmentProjectionData(makeOwner<RailingSweepSegmentProjectionData>(std::move(piece)));
  };
  RailingSweepSegment* current = path.getSegment(0);
  std::vector<const GCurve*> transitions;
  for (const Owner<CurveLoop>& loop : topRail.topLine)
    for (const Owner<GCurve>& curve : loop->getCurveArray()) {
      const auto isSame = [&](const Owner<GCurve>& other) { return other->getId() == curve->getId(); };
      const auto tagged =
          std::ranges::find_if(topRail.curvesByTag, [&](const auto& entry) { return isSame(entry.second); });
      if (tagged == topRail.curvesByTag.end()) {
        if (std::ranges::none_of(topRail.curvesInOrder, isSame)) continue;
        attach(*current, *curve);
        transitions.push_back(curve.get());
      } else if (RailingSweepSegment* segment = path.getSegment(getFirstIndexOfPairKey(tagged->first))) {
        current = segment;
        attach(*current, *curve);
        for (const GCurve* transition : std::exchange(transitions, {})) attach(*current, *transition);
      }
    }
}

void borrowFromNeighbours(RailingSweepPath& path, int index) {
  const int count = path.getSegmentCount();
  for (int direction : {-1, 1})
    for (int distance = 1; distance < count; ++distance) {
      const int other = index + direction * distance;
      const RailingSweepSegment* lender =
          path.getSegment(path.getSweepInfo()->isClosed() ? (count + other) % count : other);
      if (!lender) break;
      for (const auto& piece : lender->getPieces())
        path.getSegment(index)->acquireOneSegmentProjectionData(piece->copy());
      if (!lender->getPieces().empty()) break;
    }
  if (path.getSegment(index)->getPieces().empty())
    warn("Appending a projection data to the segment wasn't successful. Maybe the whole top rail wasn't generated.");
}

}  // namespace

Err updateTopSweetPathAccordingToTopRail(const TopRailShape& topRail, RailingSweepPath& upperPath) {
  for (int i = 0; i < upperPath.getSegmentCount(); ++i) upperPath.getSegment(i)->clearSegmentProjectionData();
  if (topRail.topLine.empty()) return warnAnd("Top Rail has no curve loops", ErrCode::noLoops);
  if (upperPath.getSegmentCount() > 0) distributeTopLine(topRail, upperPath);
  for (int i = 0; i < upperPath.getSegmentCount(); ++i)
    if (upperPath.getSegment(i)->getPieces().empty()) borrowFromNeighbours(upperPath, i);
  return ErrCode::ok;
}
