#include <numeric>

#include "Tarvek/DebugLog.h"
#include "Tarvek/Vectors.h"
#include "layout/SketchCurvesJoin.h"
#include "layout/SketchRecognition.h"
#include "layout/StairsRunLayoutInfo.h"

// Filling a run layout from a sketch or from curves, and checking it.

namespace {

bool isWalkedAsGiven(const Arr<int>& order) {
  for (std::size_t k = 0; k < order.size(); ++k)
    if (order[k] != static_cast<int>(k)) return false;
  return true;
}

// Whether every riser stands once in the order.
bool isPermutation(Arr<int> order) {
  std::ranges::sort(order);
  return isWalkedAsGiven(order);
}

bool shareSketchLine(const BoundaryChain& a, const BoundaryChain& b) {
  for (int i = 0; i < a.numSegments(); ++i)
    for (int j = 0; j < b.numSegments(); ++j)
      if (const auto line = a.curveElems.getCurveData(i)->curveElemId();
          line >= 0 && line == b.curveElems.getCurveData(j)->curveElemId())
        return true;
  return false;
}

}  // namespace

void StairsRunLayoutInfo::takeOver(RecognisedRun run) {
  m_bdries = std::move(run.boundaries);
  m_risers = std::move(run.risers);
  m_sortedRiserIdxes = std::move(run.walk.order[0]);
  m_leadingIsLeft = run.walk.leadingIsLeft;
  copyIntInfoArrArr(run.walk.meetings);
  validate();  // only reports
}

Err StairsRunLayoutInfo::generateRunLayout(std::array<OwnerArr<GCurve>, 2>& boundaryCurves,
                                           OwnerArr<GCurve>& riserCurves) {
  Arr<BoundaryChain> boundaries(2);
  for (std::size_t side : {0, 1})
    for (Owner<GCurve>& curve : boundaryCurves[side])
      boundaries[side].acquireToBack(std::move(curve), -1, -1, false, false);
  Arr<RiserChain> risers(riserCurves.size());
  for (std::size_t i = 0; i < risers.size(); ++i)
    risers[i].acquireToBack(std::move(riserCurves[i]), -1, -1, false, false);

  RiserWalk walk;
  const Err err = orderRisersOnBoundaries(nullptr, risers, boundaries, false, walk, nullptr);
  if (err || walk.order.size() != boundaries.size() || walk.order[0].size() != risers.size())
    return warnAnd("Unexpected sorted result.");

  m_leadingIsLeft = std::ranges::all_of(walk.order, isWalkedAsGiven);
  if (!m_leadingIsLeft) warn("We need the NORMAL direction of the layout plane. What would you have provided?");

  // A riser keeps its place in the array, because other data are found by it.
  Arr<int> places = m_sortedRiserIdxes;
  places.resize(std::min(places.size(), risers.size()));
  for (int place = places.count(); place < risers.count(); ++place) places.append(place);
  if (!isPermutation(places)) std::iota(places.begin(), places.end(), 0);

  m_risers.resize(risers.size());
  copyIntInfoArrArr(walk.meetings);
  for (std::size_t i = 0; i < risers.size(); ++i) m_risers[static_cast<std::size_t>(places[i])].swap(risers[i]);
  for (RiserIntersectionInfos& infos : m_riserIntInfosArr) {
    const Arr<RiserIntersectionInfo> given = infos.arr;
    for (std::size_t i = 0; i < given.size(); ++i) {
      RiserIntersectionInfo& info = infos.arr[static_cast<std::size_t>(places[i])];
      info = given[i];
      info.riserIdx = places[i];
    }
  }
  m_sortedRiserIdxes = std::move(places);
  m_bdries = std::move(boundaries);
  return ErrCode::ok;
}

void StairsRunLayoutInfo::turnBoundary(bool left) {
  const std::size_t side = left == m_leadingIsLeft ? 0 : 1;
  m_bdries[side].flipWithGCurves();
  const int last = m_bdries[side].numSegments() - 1;
  for (RiserIntersectionInfo& meeting : m_riserIntInfosArr[side].arr) {
    meeting.boundarySegId = last - meeting.boundarySegId;
    meeting.boundaryParam = -meeting.boundaryParam;
  }
}

void StairsRunLayoutInfo::keepWaysOfBoundaries(const StairsRunLayoutInfo& before, bool mirrored) {
  const auto hasWays = [](const StairsRunLayoutInfo& layout) {
    return layout.m_bdries.size() == 2 && layout.numRisers() > 1;
  };
  if (!hasWays(before) || !hasWays(*this)) return;
  // Where all lines were drawn again the tags tell the sides.
  const auto wasLeft = [&](bool left) {
    for (const bool side : {true, false})
      if (shareSketchLine(*getBdryPtr(left), *before.getBdryPtr(side))) return side;
    const GCurve* curve = before.getBdryPtr(true)->getCurve(0);
    return (curve && isLeftBdryCrv(curve->getId(), mirrored)) == left;
  };
  for (const bool left : {true, false})
    if (doesBoundaryGoUpstairs(left) != before.doesBoundaryGoUpstairs(wasLeft(left))) turnBoundary(left);
}

void StairsRunLayoutInfo::takeOverInSequence(Arr<StairsRunLayoutInfo> parts) {
  *this = parts.front();
  for (int i = 1; i < parts.count(); ++i) {
    StairsRunLayoutInfo& part = parts[i];
    for (int side : {0, 1}) {
      const int firstSegment = m_bdries[side].numSegments();
      m_bdries[side].merge(nullptr, part.m_bdries[side], false);
      for (int riser = 1; riser < part.numRisers(); ++riser) {
        RiserIntersectionInfo meeting = part.m_riserIntInfosArr[side].arr[riser];
        meeting.boundarySegId += firstSegment;
        meeting.riserIdx = numRisers() + riser - 1;
        m_riserIntInfosArr[side].arr.append(meeting);
      }
    }
    for (int riser = 1; riser < part.numRisers(); ++riser) updateOrCreateRiser(part.m_risers[riser], -1);
  }
}

Err StairsRunLayoutInfo::generateRunLayoutCrvs(const GCurve* path, const XYZ& normal, double width, double treadDepth,
                                               int riserCount, OwnerArr<GCurve>& boundaryCurves,
                                               OwnerArr<GCurve>& riserCurves) const {
  boundaryCurves.clear();
  riserCurves.clear();
  XYZ up;
  if (!path || width <= almostZero || treadDepth <= almostZero || riserCount < 1 || !vecUnit(normal, up))
    return ErrCode::badArgument;
  if (riserCount > mostRisers) return warnAnd("A run cannot have as many risers.", ErrCode::badArgument);
  // The tread depth is a step of the path's parameter: a length on a line, an angle on an arc.
  const auto [start, end] = path->getEndParams();
  const double span = riserCount * treadDepth;
  if (span > end - start + almostZero && !doublesAlmostEqual(span, end - start))
    return warnAnd("The given path is shorter than expected.", ErrCode::badArgument);

  // A riser stands square to the chord between the middles of its neighbouring treads.
  Owner<GCurve> extended = path->copy();
  extended->boundCurve(start - treadDepth, end + treadDepth);
  for (int i = 0; i < riserCount; ++i) {
    const double at = start + i * treadDepth;
    const XYZ chord = extended->evaluate(at + treadDepth / 2) - extended->evaluate(at - treadDepth / 2);
    auto riser = makeOwner<GLine>(GLine::unbounded(extended->evaluate(at), vecCross(chord, up)));
    riser->boundCurve(-width / 2, width / 2);
    riserCurves.append(std::move(riser));
  }

  const double stepped = (riserCount - 1) * treadDepth;
  Owner<GCurve> line = path->copy();
  line->boundCurve(start, start + stepped);
  for (double side : {-width / 2, width / 2})
    if (Owner<GCurve> boundary = line->offset(side, up)) boundaryCurves.append(std::move(boundary));
  if (boundaryCurves.empty()) return ErrCode::failed;

  Arr<SketchCurve> sketched;
  for (const Owner<GCurve>& curve : boundaryCurves) sketched.append({curve.get()});
  Arr<BoundaryChain> boundaries;
  const Err err = connectBoundaryCurves(sketched, false, false, boundaries, nullptr);
  return path->isParamCyclic() && stepped > twoPi + almostZero ? ErrCode::failed : err;
}

Err StairsRunLayoutInfo::validate() const {
  if (m_risers.size() < 2) return warnAnd("Less than 2 risers is not a valid case.");
  if (m_bdries.empty() || m_bdries.size() > 2) return warnAnd("Other than 1 or 2 boundaries is not a valid case.");

  const auto checkEnd = [&](const RiserIterator& at, bool left) -> const char* {
    const BoundaryChain* boundary = left ? getLeftBdryPtr() : getRightBdryPtr();
    if (!boundary) return "Unable to obtain the boundary is not a valid case.";
    const RiserIntersectionInfo* info = getRiserIntInfoPtr(at, left);
    if (!info) return "Unable to obtain the boundary intersection information is not a valid case.";
    const RiserChain* riser = at.get();
    if (!riser || riser->numSegments() == 0) return "The riser has zero segment is not a valid case.";
    const GCurve* curve = riser->getCurve(left ? 0 : riser->numSegments() - 1);
    if (!curve) return "Unable to obtain the segment curve is not a valid case.";
    if (boundary->validateParam(nullptr, info->boundarySegId, info->boundaryParam))
      return "Corrupt intersection information detected as an invalid case.";
    const GCurve* boundaryCurve = boundary->getCurve(info->boundarySegId);
    if (!boundaryCurve) return "Unable to obtain the boundary intersection curve is not a valid case.";
    if (!vecAlmostEqual(curve->getEnd(left ? 0 : 1), boundaryCurve->evaluate(info->boundaryParam)))
      return "The intersection information not hint the intersecting point any longer is detected as an invalid case.";
    return nullptr;
  };
  for (RiserIterator at = begin(); !at.isDone(); ++at)
    for (bool left : {true, false}) {
      if (!left && hasSingleBdry()) continue;
      if (const char* fault = checkEnd(at, left)) return warnAnd(fault);
    }
  return ErrCode::ok;
}
