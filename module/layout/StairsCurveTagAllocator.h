#pragma once
#include "Lumora/GCurve.h"

class StairsRunLayoutInfo;

// Gives the curves of a run layout their ids. The high 16 bits name the chain: 0 and 1 the boundaries, the left one
// first unless the run is mirrored; then the last riser and the others in walking order. The low 16 bits are the
// segment.
class StairsCurveTagAllocator {
 public:
  virtual ~StairsCurveTagAllocator() = default;
  virtual bool isLeftBdryCrv(CurveId tag, bool mirrored) const;
  virtual int getBdryCrvSegIdx(CurveId tag) const;
  virtual Err allocTags(StairsRunLayoutInfo* layout, bool mirrored) const;

  static constexpr CurveId high(CurveId tag) { return tag >> 16; }
  static constexpr CurveId low(CurveId tag) { return tag & 0xFFFF; }
  static constexpr CurveId join(CurveId high, CurveId low) { return high << 16 | (low & 0xFFFF); }
};
