#pragma once
#include "layout/IntStairInfo.h"
#include "layout/RiserIntersectionInfo.h"
#include "layout/SortedArrayIterator.h"

class ADumpContext;
class FailureDefinitionId;
class RiserMeeting;
struct RecognisedRun;
class StairsCurveTagAllocator;

// The layout of one run: its boundaries, its risers with their walking order, where each riser meets each boundary,
// and the riser records made from them. Owned by the run or landing.
class StairsRunLayoutInfo {
  RUNTIME_RECORD(StairsRunLayoutInfo, NoBase)
 public:
  using RiserIterator = SortedArrayConstIterator<RiserChain>;

  // Absurd lengths, as a damaged document may hold, must not cost the time of as many risers.
  static constexpr int mostRisers = 10000;

  StairsRunLayoutInfo() = default;
  StairsRunLayoutInfo(const StairsRunLayoutInfo&) = default;

  // One or two; the first one is the leading boundary.
  const Arr<BoundaryChain>& getBdries() const { return m_bdries; }
  Arr<BoundaryChain>& getBdriesFW() { return m_bdries; }
  const Arr<RiserChain>& getRisers() const { return m_risers; }
  Arr<RiserChain>& getRisersFW() { return m_risers; }
  // Walking position to riser index.
  const Arr<int>& getRiserOrder() const { return m_sortedRiserIdxes; }
  Arr<int>& getRiserOrderFW() { return m_sortedRiserIdxes; }
  const IntStairInfo::RiserSet& getOrderedRisers() const { return m_orderedRisers; }
  bool IsLeadingLeft() const { return m_leadingIsLeft; }
  void defineLeftBdry(bool leadingIsLeft) { m_leadingIsLeft = leadingIsLeft; }
  int numRisers() const { return m_risers.count(); }
  bool empty() const { return m_bdries.empty(); }

  bool hasSingleBdry() const;
  bool getSingleBdryPtr(const BoundaryChain*& boundary) const;
  // A single boundary serves as both.
  const BoundaryChain* getLeftBdryPtr() const { return getBdryPtr(true); }
  const BoundaryChain* getRightBdryPtr() const { return getBdryPtr(false); }

  // The risers in walking order.
  RiserIterator begin() const { return {&m_risers, &m_sortedRiserIdxes}; }
  SortedArrayIterator<RiserChain> begin() { return {&m_risers, &m_sortedRiserIdxes}; }
  RiserIterator last() const { return {&m_risers, &m_sortedRiserIdxes, lastPosition()}; }
  SortedArrayIterator<RiserChain> last() { return {&m_risers, &m_sortedRiserIdxes, lastPosition()}; }
  // Where the riser meets the left or the right boundary; null when the iterator is done or the record is missing.
  const RiserIntersectionInfo* getRiserIntInfoPtr(const RiserIterator& riser, bool left) const;

  // Exchanges the curves of the boundary with those of the chain. A negative index adds a boundary.
  void updateOrCreateBoundary(BoundaryChain& chain, int index);
  // The same for the riser at a walking position. A negative position adds a riser at the end.
  void updateOrCreateRiser(RiserChain& chain, int position);
  static void boundaryChainSwap(BoundaryChain& a, BoundaryChain& b) { a.swap(b); }
  static void riserChainSwap(RiserChain& a, RiserChain& b) { a.swap(b); }
  static void intswap(int& a, int& b) { std::swap(a, b); }
  void dump(ADumpContext& context, bool) const;

  // -- Generation (RunLayoutGeneration.cpp, SketchElements.cpp)
  // Recognises the sketch lines. `flip` reverses the boundaries. A failure leaves the layout as it was.
  Err reconstruct(const ControlledDocAccess& doc, const Arr<ElementId>& curveElementIds, bool flip);
  // Replaces all but the riser records by what was recognised.
  void takeOver(RecognisedRun run);
  // Takes over the curves of both boundaries, the left one first, and one curve a riser in walking order.
  Err generateRunLayout(std::array<OwnerArr<GCurve>, 2>& boundaryCurves, OwnerArr<GCurve>& riserCurves);
  // Becomes these generated layouts one after the other; each begins with the riser at which the one before ends.
  void takeOverInSequence(Arr<StairsRunLayoutInfo> parts);
  // Boundaries and risers along a path.
  Err generateRunLayoutCrvs(const GCurve* path, const XYZ& normal, double width, double treadDepth, int riserCount,
                            OwnerArr<GCurve>& boundaryCurves, OwnerArr<GCurve>& riserCurves) const;
  // Each boundary goes upstairs or down as it did in the layout before, though its sketch was mirrored or a line was
  // drawn again from its other end: so its curves keep their tags. `mirrored` is that of the run.
  void keepWaysOfBoundaries(const StairsRunLayoutInfo& before, bool mirrored);
  Err validate() const;

  // -- Between risers (RunLayoutQueries.cpp)
  RiserIterator getRiserItorAtIdx(int position) const;
  Err getRiserCurvesAt(const RiserIterator& riser, bool flip, Owner<CurveLoop>& loop) const;
  // Whether the boundary runs in the walking direction.
  bool doesBoundaryGoUpstairs(bool left) const;
  bool doesLeadingGoUpstairs() const { return doesBoundaryGoUpstairs(m_leadingIsLeft); }
  // The risers on both sides of a place on a boundary, and how far between them it lies, 0..1.
  Err findAdjacentRisers(bool left, int segId, double param, RiserIterator* before, RiserIterator* after,
                         double* ratio) const;
  Err getPositionBetweenRisers(bool left, const RiserIterator& first, const RiserIterator& second, double proportion,
                               int& segId, double& param) const;
  Err getBdryCrvsBetweenRisers(const ControlledDocAccess* doc, const RiserIterator& first, const RiserIterator& second,
                               Owner<CurveLoop>& leftCurves, Owner<CurveLoop>& rightCurves) const;
  Err getCurveLoopBetweenRisers(const ControlledDocAccess* doc, const RiserIterator& first, const RiserIterator& second,
                                Owner<CurveLoop>& loop) const;
  Err getBdryCrvsBetweenRiserAndAOffset(const ControlledDocAccess* doc, const RiserIterator& riser, double offset,
                                        Owner<CurveLoop>& leftCurves, Owner<CurveLoop>& rightCurves) const;

  // -- Riser records (OrderedRisers.cpp)
  // Rebuilds them. From check level 5 closed boundaries are a failure, unless they are allowed.
  Err generateOrderedRisers(const ControlledDocAccess& doc, int checkLevel, FailureDefinitionId* failureId,
                            crs::Set<ElementId>* failingElements, bool allowClosedBoundary);

  // -- Tags of its curves (StairsCurveTagAllocator.cpp). `mirrored` is that of the run.
  Owner<StairsCurveTagAllocator> getTagAllocator() const;
  bool isLeftBdryCrv(CurveId tag, bool mirrored) const;
  int getBdryCrvSegIdx(CurveId tag) const;
  // Side 0 left, 1 right; -1 without such a segment.
  int getComputedBdryCrvTag(int side, int segment, bool mirrored) const;

 protected:
  StairsRunLayoutInfo& operator=(const StairsRunLayoutInfo& other);

  const Arr<RiserIntersectionInfos>& getRiserIntInfosArr() const { return m_riserIntInfosArr; }
  Arr<RiserIntersectionInfos>& getRiserIntInfosArrFW() { return m_riserIntInfosArr; }

  // Replaces the stored records by what a layout keeps of the recognised ones.
  void copyIntInfoArrArr(const Arr<Arr<RiserMeeting>>& infos);
  Err addToOrderedRisers(const GCurve* riserCurve, const MultiSegmentCurve* multiSegmentRiser, ElementId curveId,
                         crs::Set<ElementId>* failingElements, FailureDefinitionId* failureId, int leftIndex,
                         int rightIndex, double leftParam, double rightParam, int ordinal);

 private:
  struct RiserPair;
  Err findRiserPair(const RiserIterator& first, const RiserIterator& second, RiserPair& pair) const;
  void turnBoundary(bool left);
  int lastPosition() const { return std::max(m_sortedRiserIdxes.count() - 1, 0); }
  const BoundaryChain* getBdryPtr(bool left) const;
  const RiserIntersectionInfo* getRiserIntInfoPtr(int riserIdx, bool left) const;

  Arr<RiserIntersectionInfos> m_riserIntInfosArr;  // one a boundary; with a single one left and right ends
  Arr<BoundaryChain> m_bdries;
  Arr<RiserChain> m_risers;
  Arr<int> m_sortedRiserIdxes;
  IntStairInfo::RiserSet m_orderedRisers;
  bool m_leadingIsLeft = false;
};
