#pragma once
#include "Tarvek/ElementId.h"
#include "Tarvek/Numbers.h"
#include "Tarvek/RuntimeClass.h"

// What tells the bodies of one baluster family apart, in feet and radians. At a positive angle an end rises along the
// path.
struct BalusterShape {
  static constexpr double steepestEnd = 75 * pi / 180;  // what is steeper does not cut an end: it stays square
  double height = 0, topAngle = 0, bottomAngle = 0, slopeAngle = 0;

  // A solid that is made anew is the same only but for rounding, which must not show in the balusters on it. So what is
  // read from solids counts in steps so fine that nobody sees them, and binary, as no drawn length lies halfway.
  static double inSteps(double value);
  BalusterShape inSteps() const {
    return {inSteps(height), inSteps(topAngle), inSteps(bottomAngle), inSteps(slopeAngle)};
  }
  bool operator==(const BalusterShape&) const = default;
};

// One variant of a baluster family: a symbol that the host computes for an invisible instance of that shape, which the
// railing's symbol owns. It has the shape of the first baluster that needs it, and those that follow with about the
// same one are instances of it too.
struct paramsAndId {
  RUNTIME_RECORD(paramsAndId, NoBase)
 public:
  BalusterShape getShape() const { return {m_height, m_topAngle, m_botAngle, m_slopeAngle}; }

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
