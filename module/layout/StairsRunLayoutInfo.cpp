#include "layout/StairsRunLayoutInfo.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/ADumpContext.h"
#include "frame/Warn.h"
#include "layout/RiserMeeting.h"
#include "layout/StairsCurveTagAllocator.h"

RUNTIME_CLASS_IMPL(StairsRunLayoutInfo, 0, makeADDEntry("m_riserIntInfosArr", &Self::m_riserIntInfosArr),
                   makeADDEntry("m_bdries", &Self::m_bdries), makeADDEntry("m_risers", &Self::m_risers),
                   makeADDEntry("m_sortedRiserIdxes", &Self::m_sortedRiserIdxes),
                   makeADDEntry("m_orderedRisers", &Self::m_orderedRisers),
                   makeADDEntry("m_leadingIsLeft", &Self::m_leadingIsLeft))

namespace {

// Item by item, so that each chain is assigned, not copied: its curves end up in segment order.
template <class T>
void assignEach(Arr<T>& to, const Arr<T>& from) {
  to.resize(from.size());
  std::copy(from.begin(), from.end(), to.begin());
}

template <class T>
T& grownTo(Arr<T>& items, int index) {
  if (index >= items.count()) items.resize(static_cast<std::size_t>(index) + 1);
  return items[static_cast<std::size_t>(index)];
}

}  // namespace

StairsRunLayoutInfo& StairsRunLayoutInfo::operator=(const StairsRunLayoutInfo& other) {
  if (this == &other) return *this;
  assignEach(m_bdries, other.m_bdries);
  assignEach(m_risers, other.m_risers);
  m_leadingIsLeft = other.m_leadingIsLeft;
  m_orderedRisers = other.m_orderedRisers;
  m_sortedRiserIdxes = other.m_sortedRiserIdxes;
  m_riserIntInfosArr = other.m_riserIntInfosArr;
  return *this;
}

bool StairsRunLayoutInfo::getSingleBdryPtr(const BoundaryChain*& boundary) const {
  if (m_bdries.size() > 2) warn("We don't allow more than two boundary case for now.");
  boundary = m_bdries.size() == 1 ? &m_bdries.front() : nullptr;
  return boundary != nullptr;
}

bool StairsRunLayoutInfo::hasSingleBdry() const {
  const BoundaryChain* single = nullptr;
  return getSingleBdryPtr(single);
}

const BoundaryChain* StairsRunLayoutInfo::getBdryPtr(bool left) const {
  const BoundaryChain* single = nullptr;
  if (getSingleBdryPtr(single) || m_bdries.empty()) return single;
  return &m_bdries[left == m_leadingIsLeft ? 0 : 1];
}

const RiserIntersectionInfo* StairsRunLayoutInfo::getRiserIntInfoPtr(const RiserIterator& riser, bool left) const {
  return riser.isDone() ? nullptr : getRiserIntInfoPtr(riser.getIndex(), left);
}

const RiserIntersectionInfo* StairsRunLayoutInfo::getRiserIntInfoPtr(int riserIdx, bool left) const {
  const std::size_t side = left == m_leadingIsLeft ? 0 : 1;
  if (side >= m_riserIntInfosArr.size()) return nullptr;
  const Arr<RiserIntersectionInfo>& records = m_riserIntInfosArr[side].arr;
  return records.isValidIndex(riserIdx) ? &records[static_cast<std::size_t>(riserIdx)] : nullptr;
}

void StairsRunLayoutInfo::copyIntInfoArrArr(const Arr<Arr<RiserMeeting>>& infos) {
  m_riserIntInfosArr.resize(infos.size());
  for (std::size_t i = 0; i < infos.size(); ++i) m_riserIntInfosArr[i].arr.assign(infos[i].begin(), infos[i].end());
}

void StairsRunLayoutInfo::updateOrCreateBoundary(BoundaryChain& chain, int index) {
  boundaryChainSwap(grownTo(m_bdries, index < 0 ? m_bdries.count() : index), chain);
}

void StairsRunLayoutInfo::updateOrCreateRiser(RiserChain& chain, int position) {
  if (position < 0) position = m_sortedRiserIdxes.count();
  // A position without a riser gets a new one.
  int riserIdx =
      m_sortedRiserIdxes.isValidIndex(position) ? m_sortedRiserIdxes[static_cast<std::size_t>(position)] : -1;
  if (!m_risers.isValidIndex(riserIdx)) riserIdx = m_risers.count();
  riserChainSwap(grownTo(m_risers, riserIdx), chain);
  grownTo(m_sortedRiserIdxes, position) = riserIdx;
}

void StairsRunLayoutInfo::dump(ADumpContext& context, bool) const {
  const auto printSegments = [&](const CurveChain& chain) {
    for (int segment = 0; segment < chain.numSegments(); ++segment) {
      context.print("   segment %d: ", segment);
      if (const GCurve* curve = chain.getCurve(segment))
        context.print("tag [ %2d : %2d ]\n", StairsCurveTagAllocator::high(curve->getId()),
                      StairsCurveTagAllocator::low(curve->getId()));
    }
  };
  context.print("\n---StairsRunLayoutInfo---\n");
  for (int i = 0; i < m_bdries.count(); ++i) {
    const BoundaryChain& boundary = m_bdries[static_cast<std::size_t>(i)];
    context.print("boundary %d has %d segment, ", i, boundary.numSegments());
    context.print("%s (%s)\n", (i == 0) == m_leadingIsLeft ? "left" : "right", i == 0 ? "leading" : "trailing");
    printSegments(boundary);
  }
  for (RiserIterator riser = begin(); !riser.isDone(); ++riser) {
    const RiserChain* chain = riser.get();
    context.print("riser %d has %d segment, ", riser.position(), chain ? chain->numSegments() : 0);
    context.print("inner idx(%d)\n", m_sortedRiserIdxes[static_cast<std::size_t>(riser.position())]);
    if (chain) printSegments(*chain);
  }
}
