#pragma once
#include "Tarvek/ElementId.h"
#include "Tarvek/RuntimeClass.h"

// What tells the bodies of one baluster family apart, in feet and radians. At a positive angle an end rises along the
// path.
struct BalusterShape {
  static constexpr double steepestEnd = 75 * pi / 180;  // what is steeper does not cut an end: it stays square
  double height = 0, topAngle = 0, bottomAngle = 0, slopeAngle = 0;
};

// One variant of a baluster family: a symbol that the host computes for an invisible instance of that shape, which the
// railing's symbol owns. It has the shape of the first baluster that needs it, and those that follow with about the
// same one are instances of it too.
struct paramsAndId {
  RUNTIME_RECORD(paramsAndId, NoBase)
 public:
  // Nearness 1 hides half a degree.
  bool matches(ElementId family, const BalusterShape& shape, double nearness = 1) const;

  bool isUsed = false;           // by the running or last generation
  bool isSymbolChecked = false;  // the variant was there after the last regeneration
  double m_botAngle = 0;
  ElementId m_famSymId;
  double m_height = 0;
  ElementId m_instId;
  double m_slopeAngle = 0;
  ElementId m_symId;
  double m_topAngle = 0;
  bool m_deleted = false;  // balusters of this shape are left out
};
