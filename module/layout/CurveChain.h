#pragma once
#include "layout/BdryCurveInfo.h"
#include "layout/SortedCurveMap.h"

class CurveLoop;

// A place on a chain: a segment and a raw parameter of its curve.
struct ChainPosition {
  int segId = -1;
  double param = 0;
};
bool lessByIndexThenParam(const ChainPosition& a, const ChainPosition& b);

// A loop of the curves, open unless its ends meet. Curves that do not meet give a debug warning and none.
Owner<CurveLoop> makeCurveLoopFromCurves(OwnerArr<GCurve> curves);

enum class RiserMergeResult { Merged = 0, SameChain = 1, OtherEmpty = 2, MissingSegmentData = 4 };

// Curves that meet end to end. The segments are numbered from 0 at the head without gaps, and every own curve runs in
// the direction of the chain. A document access may be null: then only own curves are found.
class CurveChain {
  RUNTIME_RECORD(CurveChain, NoBase)
 public:
  CurveChain() = default;
  CurveChain(const CurveChain&) = default;
  CurveChain(CurveChain&&) noexcept = default;
  CurveChain& operator=(const CurveChain&) = default;
  CurveChain& operator=(CurveChain&&) noexcept = default;
  virtual ~CurveChain() = default;
  void swap(CurveChain& other) { curveElems.swap(other.curveElems); }

  int numSegments() const { return curveElems.size(); }
  bool isFirstSegment(int segment) const { return segment == 0; }
  bool isLastSegment(int segment) const { return segment + 1 == numSegments(); }
  // 0 and 1, or -1 without such a segment.
  int getHeadEndOfSegment(int segment) const { return curveElems.getCurveData(segment) ? 0 : -1; }
  int getTailEndOfSegment(int segment) const { return curveElems.getCurveData(segment) ? 1 : -1; }

  // The chain's own curve, or null.
  const GCurve* getCurve(int segment) const;
  const GCurve* getCurve(const CurveData& data) const;
  const GCurve* getCurve(SortedCurveMap::Map::const_iterator at) const;
  GCurve* getCurveFW(int segment);
  GCurve* getCurveFW(const CurveData& data);
  // The own curve, else that of the sketch line, else null and a debug warning.
  const GCurve* findCurve(const ControlledDocAccess* doc, int segment,
                          const char* missingCurveText = "Missing riser curve.") const;

  // 1e30 without a curve.
  double getEndParam(const ControlledDocAccess* doc, int segment, bool atHead) const;
  // 0 when the parameter lies on the segment. The chain may be extended at its ends.
  Err validateParam(const ControlledDocAccess* doc, int segment, double param) const;
  // Between two places in either order. The pieces run from the start to the end as given. Each output may be null.
  Err approxLength(const ControlledDocAccess* doc, int startSegment, double startParam, int endSegment, double endParam,
                   double* length, OwnerArr<GCurve>* pieces = nullptr, bool* reversed = nullptr) const;
  // Of copies of the own curves. No loop and no error when the curves do not meet.
  Err convertToCurveLoop(Owner<CurveLoop>& loop) const;

  // Removes segments at the head and the tail; the list is put in order. Nothing happens when others are listed.
  void give_up(Arr<int>& segments);

  // Adds a segment at the tail; with `check` a curve that does not start there is refused and destroyed.
  void acquireToBack(Owner<GCurve> curve, std::int64_t elementId, int auxIdx, bool flipFirst, bool check);
  // Adds a segment at the head; with `check` a curve that does not end there gives a debug warning.
  void acquireAsHead(Owner<GCurve> curve, std::int64_t elementId, int auxIdx, bool flipFirst, bool check);
  // Moves the segments of the other chain to the head or the tail of this one.
  RiserMergeResult merge(const ControlledDocAccess* doc, CurveChain& other, bool inFront);
  // Reverses the chain.
  void flipWithGCurves();

  SortedCurveMap curveElems;

 private:
  void swapSegments(int a, int b);
  Err checkParamWithIn(const ControlledDocAccess* doc, int segment, double param) const;
};

// One side of a run. Only the curves are stored.
class BoundaryChain : public CurveChain {
 public:
  BoundaryChain() = default;
  BoundaryChain(const BoundaryChain&) = default;
  BoundaryChain(BoundaryChain&&) noexcept = default;
  // The cache stays.
  BoundaryChain& operator=(const BoundaryChain& other);
  BoundaryChain& operator=(BoundaryChain&&) noexcept = default;

  // One record a segment, from the tail to the head. Valid until the next call.
  const Arr<BdryCurveInfo>& asBdryCrvInfos() const;

 private:
  mutable Arr<BdryCurveInfo> m_bdryCrvInfoCache;
};

// One riser. Only the curves are stored.
class RiserChain : public CurveChain {
 public:
  bool isLoop() const { return m_isLoop; }
  void setIsLoop(bool isLoop) { m_isLoop = isLoop; }

 private:
  bool m_isLoop = false;
};
