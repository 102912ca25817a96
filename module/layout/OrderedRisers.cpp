/*
 * Rebuilds the ordered riser set of a run layout from its riser chains and their meetings with the
 * left and the right boundary. Each riser's two meetings are translated to curve record indexes, a
 * chain of several curves is wrapped in a multi-segment riser, and the result goes into the set as
 * one record. When the set refuses a record, the caller gets a failure id and the sketch lines of
 * both risers involved.
 */
#include "Tarvek/Vectors.h"
#include "frame/AscendraFailures.h"
#include "frame/Warn.h"
#include "layout/StairsRunLayoutInfo.h"

namespace {

// Of the single curves of the chain; none when one is missing.
Owner<MultiSegmentCurve> makeMultiSegmentRiser(const ControlledDocAccess& doc, const RiserChain& riser) {
  auto made = makeOwner<MultiSegmentCurve>(doc);
  for (const auto& [segment, data] : riser.curveElems) {
    const GCurve* curve = riser.getCurve(data);
    if (!curve) return warnAnd<Owner<MultiSegmentCurve>>("Missing riser curve.", {});
    SegmentCurve& added = made->m_segmentCurve.emplace_back();
    // The segment owns a copy, so the riser chain keeps its curve.
    added.m_pCurve = curve->copy();
    added.m_segId = ElementId(data.curveElemId());
    added.m_segNumber = made->m_segmentCurve.count() - 1;
  }
  // Taking the front and the back needs at least one segment; the caller builds such a riser only
  // for chains of two or more.
  made->m_pChordCurve = makeOwner<GLine>(made->m_segmentCurve.front().m_pCurve->getEnd(0),
                                         made->m_segmentCurve.back().m_pCurve->getEnd(1));
  return made;
}

// A boundary whose first or last curve is missing counts as open.
bool isClosed(const BoundaryChain& boundary) {
  const GCurve* first = boundary.getCurve(0);
  const GCurve* last = boundary.getCurve(boundary.numSegments() - 1);
  return first && last && vecDist(first->getEnd(0), last->getEnd(1)) <= almostZero;
}

// The place of a met segment among the boundary's curve records, which run from the tail to the head.
std::optional<int> boundaryIndexOf(const BoundaryChain* boundary, const RiserIntersectionInfo* info, int riserIdx) {
  // An info that belongs to another riser is treated like a missing one, so a disordered list
  // cannot supply a wrong place.
  if (!boundary || !info || info->riserIdx != riserIdx) return {};
  if (!boundary->curveElems.getCurveData(info->boundarySegId)) return {};
  // The direction is reversed: of 4 segments, segment 0 gets index 4 - 0 - 1 = 3 and segment 3
  // gets index 0.
  return boundary->numSegments() - info->boundarySegId - 1;
}

void addSketchLines(const MultiSegmentCurve* segments, ElementId curveId, crs::Set<ElementId>& ids) {
  if (!segments) ids.insert(curveId);
  if (segments)
    for (const SegmentCurve& segment : segments->m_segmentCurve) ids.insert(segment.m_segId);
}

}  // namespace

Err StairsRunLayoutInfo::generateOrderedRisers(const ControlledDocAccess& doc, int checkLevel,
                                               FailureDefinitionId* failureId, crs::Set<ElementId>* failingElements,
                                               bool allowClosedBoundary) {
  constexpr int closedBoundaryCheckLevel = 5;
  if (!failureId || !failingElements) return ErrCode::badArgument;
  const BoundaryChain *left = getLeftBdryPtr(), *right = getRightBdryPtr();
  // This test needs both boundaries and a check level of 5 or more. It runs before the set is
  // cleared, so the old risers survive this failure; a failure further down leaves the set with
  // just the risers added so far.
  if (checkLevel >= closedBoundaryCheckLevel && !allowClosedBoundary && left && right &&
      (isClosed(*left) || isClosed(*right))) {
    *failureId = SketchFailures::StairClosedBoundariesError;
    return ErrCode::failed;
  }

  m_orderedRisers.clear();
  for (RiserIterator riser = std::as_const(*this).begin(); !riser.isDone(); ++riser) {
    const int riserIdx = riser.getIndex();
    const RiserIntersectionInfo* leftInfo = getRiserIntInfoPtr(riserIdx, true);
    const RiserIntersectionInfo* rightInfo = getRiserIntInfoPtr(riserIdx, false);
    const std::optional<int> leftIndex = boundaryIndexOf(left, leftInfo, riserIdx);
    const std::optional<int> rightIndex = boundaryIndexOf(right, rightInfo, riserIdx);
    if (!leftIndex || !rightIndex) return warnAnd("The intersection infos are disordered.");

    const RiserChain& chain = *riser.get();
    Owner<MultiSegmentCurve> segments;
    // Null can only mean failure here, since single curves never reach the call.
    if (chain.numSegments() > 1 && !(segments = makeMultiSegmentRiser(doc, chain))) return ErrCode::failed;
    // A multi-segment riser is represented by its chord. The record copies both the curve and the
    // segments, so the local owner may end with this turn of the loop.
    const GCurve* curve = segments ? std::as_const(segments->m_pChordCurve).get() : chain.getCurve(0);
    // The invalid id makes a single-curve record answer with its own curve instead of looking for
    // a sketch line. For several segments the id is replaced in the call.
    if (addToOrderedRisers(curve, segments.get(), invalidElementId, failingElements, failureId, *leftIndex, *rightIndex,
                           leftInfo->boundaryParam, rightInfo->boundaryParam, riser.position()))
      return ErrCode::failed;
  }
  return ErrCode::ok;
}

Err StairsRunLayoutInfo::addToOrderedRisers(const GCurve* riserCurve, const MultiSegmentCurve* multiSegmentRiser,
                                            ElementId curveId, crs::Set<ElementId>* failingElements,
                                            FailureDefinitionId* failureId, int leftIndex, int rightIndex,
                                            double leftParam, double rightParam, int ordinal) {
  if (!failingElements || !failureId) return ErrCode::badArgument;
  if (multiSegmentRiser) curveId = multiSegmentRiser->m_segmentCurve.front().m_segId;
  const auto [position, inserted] =
      IntStairInfo::insertIntoSet(m_orderedRisers, IntStairInfo(leftIndex, rightIndex, leftParam, rightParam, 0, 0,
                                                                riserCurve, curveId, multiSegmentRiser, ordinal));
  if (inserted) return ErrCode::ok;
  *failureId = AscendraFailures::RisersAtSameLocation;
  // After a refused insertion the position is that of the record already in the set, so both
  // risers can be reported.
  const IntStairInfo& other = m_orderedRisers[position];
  addSketchLines(multiSegmentRiser, curveId, *failingElements);
  addSketchLines(other.m_pMultiSegRiser.get(), other.m_curveId, *failingElements);
  return ErrCode::failed;
}
