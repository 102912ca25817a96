#include "layout/StairsCurveTagAllocator.h"

#include "frame/Warn.h"
#include "layout/StairsRunLayoutInfo.h"

namespace {

void warnUnlessBoundaryTag(CurveId tag) {
  if (StairsCurveTagAllocator::high(tag) >= 2) warn("the tag is not a boundary curve tag");
}

// False at the first segment without an own curve.
bool tagChain(CurveChain& chain, CurveId group) {
  for (int segment = 0; segment < chain.numSegments(); ++segment) {
    GCurve* curve = chain.getCurveFW(segment);
    if (!curve) return warnAnd("Missing curves.", false);
    curve->setId(StairsCurveTagAllocator::join(group, static_cast<CurveId>(segment)));
  }
  return true;
}

}  // namespace

bool StairsCurveTagAllocator::isLeftBdryCrv(CurveId tag, bool mirrored) const {
  warnUnlessBoundaryTag(tag);
  return (high(tag) == 0) != mirrored;
}

int StairsCurveTagAllocator::getBdryCrvSegIdx(CurveId tag) const {
  warnUnlessBoundaryTag(tag);
  return static_cast<int>(low(tag));
}

Err StairsCurveTagAllocator::allocTags(StairsRunLayoutInfo* layout, bool mirrored) const {
  if (!layout) return ErrCode::badArgument;
  Arr<BoundaryChain>& boundaries = layout->getBdriesFW();
  CurveId group = 0;
  if (boundaries.size() == 1) {
    // A single boundary serves as both, and has the tags of the second.
    group = 2;
    if (!tagChain(boundaries[0], 1)) return ErrCode::failed;
  } else if (!boundaries.empty()) {
    const std::size_t first = layout->IsLeadingLeft() != mirrored ? 0 : 1;
    for (const std::size_t boundary : {first, 1 - first})
      if (!tagChain(boundaries[boundary], group++)) return ErrCode::failed;
  }

  // The last riser comes first.
  auto riser = layout->last();
  const int last = riser.position();
  if (!riser.isDone()) {
    if (RiserChain* chain = riser.get(); chain && !tagChain(*chain, group)) return ErrCode::failed;
    ++group;
  }
  for (riser = layout->begin(); riser.position() < last; ++riser, ++group)
    if (RiserChain* chain = riser.get(); chain && !tagChain(*chain, group)) return ErrCode::failed;
  return ErrCode::ok;
}

Owner<StairsCurveTagAllocator> StairsRunLayoutInfo::getTagAllocator() const {
  return makeOwner<StairsCurveTagAllocator>();
}

bool StairsRunLayoutInfo::isLeftBdryCrv(CurveId tag, bool mirrored) const {
  return StairsCurveTagAllocator().isLeftBdryCrv(tag, mirrored);
}

int StairsRunLayoutInfo::getBdryCrvSegIdx(CurveId tag) const { return StairsCurveTagAllocator().getBdryCrvSegIdx(tag); }

int StairsRunLayoutInfo::getComputedBdryCrvTag(int side, int segment, bool mirrored) const {
  if (side < 0 || side > 1 || segment < 0) return warnAnd("Bad argument", -1);
  const BoundaryChain* boundary = side == 0 ? getLeftBdryPtr() : getRightBdryPtr();
  if (!boundary) return -1;
  if (segment >= boundary->numSegments()) return warnAnd("Bad argument", -1);
  const CurveId group = static_cast<CurveId>(mirrored ? 1 - side : side);
  return static_cast<int>(StairsCurveTagAllocator::join(group, static_cast<CurveId>(segment)));
}
