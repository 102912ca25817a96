/*
 * Reads, measures and trims chains of curves. A chain maps segment numbers to records, and each
 * record refers by index to a curve in the factory of the same map, so that record and curve have
 * to be removed together. A segment without an own curve can still be resolved through the
 * document; findCurve does this for the measuring methods, while the getCurve methods,
 * convertToCurveLoop and asBdryCrvInfos see own curves only.
 */
#include "layout/CurveChain.h"

#include "Orbisk/CurveLoop.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"
#include "frame/Warn.h"

// Boundary and riser chains are stored through this record too, so their own members are not.
static void checkSegmentKeysAfterLoad(CurveChain& chain) {
  // The keys must run 0, 1, 2 and so on. Keys 0, 1, 3 fail at the third, where 2 is expected. The
  // other methods count on this, for instance when they take numSegments() - 1 as the tail.
  int expected = 0;
  for (const auto& [segment, data] : chain.curveElems)
    if (segment != expected++) throwCorruptData("a gap in the segments of a chain");
}

RUNTIME_CLASS_IMPL(CurveChain, 0, makeADDEntry("curveElems", &Self::curveElems), afterLoad(&checkSegmentKeysAfterLoad))

bool lessByIndexThenParam(const ChainPosition& a, const ChainPosition& b) {
  // Parameters closer than almostZero count as the same place, so neither position is less than
  // the other.
  return a.segId != b.segId ? a.segId < b.segId : b.param - a.param > almostZero;
}

const GCurve* CurveChain::getCurve(int segment) const {
  const CurveData* data = curveElems.getCurveData(segment);
  return data ? getCurve(*data) : nullptr;
}

const GCurve* CurveChain::getCurve(const CurveData& data) const {
  return curveElems.getCurveFactory().getCurveByIdx(data.curveIdx());
}

const GCurve* CurveChain::getCurve(SortedCurveMap::Map::const_iterator at) const {
  return at == curveElems.end() ? nullptr : getCurve(at->second);
}

GCurve* CurveChain::getCurveFW(int segment) {
  const CurveData* data = curveElems.getCurveData(segment);
  return data ? getCurveFW(*data) : nullptr;
}

GCurve* CurveChain::getCurveFW(const CurveData& data) {
  return curveElems.getCurveFactory().getCurveByIdx(data.curveIdx());
}

const GCurve* CurveChain::findCurve(const ControlledDocAccess* doc, int segment, const char* missingCurveText) const {
  const CurveData* data = curveElems.getCurveData(segment);
  const GCurve* curve = data ? data->getCurve(doc, &curveElems.getCurveFactory()) : nullptr;
  if (!curve) warn(data ? missingCurveText : "No segment data found.");
  return curve;
}

double CurveChain::getEndParam(const ControlledDocAccess* doc, int segment, bool atHead) const {
  constexpr double noParam = 1e30;
  const GCurve* curve = findCurve(doc, segment, "Missing curves.");
  return curve ? curve->getEndParam(atHead ? 0 : 1) : noParam;
}

Err CurveChain::checkParamWithIn(const ControlledDocAccess* doc, int segment, double param) const {
  const GCurve* curve = findCurve(doc, segment);
  return curve && curve->isParamWithin(param) ? ErrCode::ok : ErrCode::failed;
}

Err CurveChain::validateParam(const ControlledDocAccess* doc, int segment, double param) const {
  const GCurve* curve = findCurve(doc, segment);
  if (!curve) return ErrCode::failed;
  const Interval bounds = curve->getEndParams();
  // The first segment is open before its start and the last one after its end. With bounds 0 to
  // 10, -5 passes on the first segment and 15 on the last. A chain of one segment is both, so
  // either passes there. Segments in between must contain the parameter.
  if (isFirstSegment(segment) && param < bounds.end) return ErrCode::ok;
  if (isLastSegment(segment) && param > bounds.start) return ErrCode::ok;
  return checkParamWithIn(doc, segment, param);
}

Err CurveChain::approxLength(const ControlledDocAccess* doc, int startSegment, double startParam, int endSegment,
                             double endParam, double* length, OwnerArr<GCurve>* pieces, bool* reversed) const {
  // Cleared before the checks, so that a failed call leaves no pieces of an earlier one.
  if (pieces) pieces->clear();
  if (const Err err = validateParam(doc, startSegment, startParam)) return err;
  if (const Err err = validateParam(doc, endSegment, endParam)) return err;

  ChainPosition from{startSegment, startParam}, to{endSegment, endParam};
  // The work is done from head to tail whatever the order given; the flag remembers to turn the
  // pieces round at the end.
  const bool isReversed = to.segId != from.segId ? to.segId < from.segId : to.param < from.param;
  if (isReversed) std::swap(from, to);
  if (reversed) *reversed = isReversed;
  if (!length && !pieces) return ErrCode::ok;

  double total = 0;
  OwnerArr<GCurve> found;
  for (int segment = from.segId; segment <= to.segId; ++segment) {
    const GCurve* curve = findCurve(doc, segment);
    if (!curve) return ErrCode::failed;
    // Only the two outer segments are cut. From segment 0 at 3 to segment 2 at 1, the path takes
    // segment 0 from 3 to its end, the whole of segment 1, and segment 2 from its start to 1.
    const double start = segment == from.segId ? from.param : curve->getEndParam(0);
    const double end = segment == to.segId ? to.param : curve->getEndParam(1);
    const double pieceLength = curve->exactLengthSlowlyComputed(start, end);
    total += pieceLength;
    // A piece of no length, as when a place lies exactly on a joint, yields no curve.
    if (!pieces || std::abs(pieceLength) <= almostZero) continue;
    Owner<GCurve> piece = curve->copy();
    piece->boundCurve(start, end);  // may also extend a curve at an open end of the chain
    if (isReversed) piece->flip();
    found.append(std::move(piece));
  }
  if (length) *length = total;
  if (pieces) {
    // Each piece has been flipped already; the list must be reversed too, or the pieces would not
    // meet end to end.
    if (isReversed) std::reverse(found.begin(), found.end());
    *pieces = std::move(found);
  }
  return ErrCode::ok;
}

Owner<CurveLoop> makeCurveLoopFromCurves(OwnerArr<GCurve> curves) {
  auto loop = makeOwner<CurveLoop>();
  loop->getCurveArray() = std::move(curves);
  loop->updateOpenStatus();
  if (loop->isValid()) return loop;
  warn("The curves are not contiguous, and can not create a curve loop.");
  return {};
}

Err CurveChain::convertToCurveLoop(Owner<CurveLoop>& loop) const {
  loop = nullptr;
  OwnerArr<GCurve> curves;
  for (const auto& [segment, data] : curveElems) {
    const GCurve* curve = getCurve(data);
    if (!curve) return warnAnd("Missing curves.");
    curves.append(curve->copy());
  }
  loop = makeCurveLoopFromCurves(std::move(curves));
  // Whether the loop is open is decided by the two outer ends of the chain: it is closed only if
  // the head starts where the tail ends.
  if (loop) loop->setIsOpen(!vecAlmostEqual(loop->first()->getEnd(0), loop->last()->getEnd(1)));
  return ErrCode::ok;
}

void CurveChain::give_up(Arr<int>& segments) {
  // Sorted and without duplicates, the list can be matched from both ends, and its count is the
  // number of segments to remove.
  std::sort(segments.begin(), segments.end());
  segments.erase(std::unique(segments.begin(), segments.end()), segments.end());

  // Only whole runs at the ends may go; what stays must hang together.
  const int listed = segments.count(), all = numSegments();
  const auto at = [&](int i) { return segments[static_cast<std::size_t>(i)]; };
  int head = 0, tail = 0;
  while (head < listed && at(head) == head) ++head;
  while (tail < listed - head && at(listed - 1 - tail) == all - 1 - tail) ++tail;
  // With 5 segments, the list 0, 1, 4 gives head 2 and tail 1, which covers all three entries. The
  // list 0, 2 gives head 1 and tail 0, leaves one entry over and changes nothing.
  if (listed == 0 || head + tail != listed || listed > all) return;

  // The records that stay slide down to the lowest keys and the surplus keys are erased, so the
  // numbering starts at 0 again without gaps. If segments 0, 1 and 4 of 5 go, the records of 2 and
  // 3 move to keys 0 and 1. Writing never overtakes reading, so no record is lost.
  auto write = curveElems.begin();
  for (const auto& [segment, data] : curveElems) {
    if (segment < head || segment >= all - tail)
      curveElems.getCurveFactory().relinquishCurveByIdx(data.curveIdx());
    else
      (write++)->second = data;
  }
  curveElems.erase({}, write, curveElems.end());
}

BoundaryChain& BoundaryChain::operator=(const BoundaryChain& other) {
  CurveChain::operator=(other);
  return *this;
}

const Arr<BdryCurveInfo>& BoundaryChain::asBdryCrvInfos() const {
  m_bdryCrvInfoCache.resize(curveElems.size());
  // Filled from the back while the segments run from the head, which puts the tail first.
  auto info = m_bdryCrvInfoCache.rbegin();
  for (const auto& [segment, data] : curveElems) {
    if (const GCurve* curve = getCurve(data)) {
      info->setCurve(*curve);
      info->m_id = ElementId(data.curveElemId());
    } else {
      // A null curve marks a segment that has no own curve; its record still takes its place, so
      // that positions match the segments.
      info->m_pCurve = nullptr;
    }
    ++info;
  }
  return m_bdryCrvInfoCache;
}
