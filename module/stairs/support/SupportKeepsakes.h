#pragma once
#include "frame/Keepsakes.h"
#include "frame/StairsEnumerations.h"

class StairsSupport;

// What the user gave to a support that has gone by itself: with an edge of its landing, with the supports of its side,
// or to be made anew.
struct SupportKeepsake {
  RUNTIME_RECORD(SupportKeepsake, NoBase)
 public:
  SupportKeepsake() = default;
  explicit SupportKeepsake(const StairsSupport& support);
  bool operator==(const SupportKeepsake&) const = default;
  bool isEmpty() const { return *this == SupportKeepsake(); }
  void giveTo(StairsSupport& support) const;

  ElementId m_typeId;  // this and the horizontal offset are those of a support with a type of its own
  double m_horizontalOffset = 0, m_verticalOffset = 0;
  StairsSupportEndCondition::Enum m_lowerEndCut = StairsSupportEndCondition::Vertical;
  StairsSupportEndCondition::Enum m_upperEndCut = StairsSupportEndCondition::Vertical;
  StairsSupportTrim::Enum m_trimSupportAtUpper = StairsSupportTrim::DoNotTrim;
  StairsLandingSupportType::Enum m_landingSupportType = StairsLandingSupportType::LeftSupport;
};

// In a run or landing, by the tags of the curves on which the supports hang.
class SupportKeepsakesCell : public KeepsakesCell<SupportKeepsakesCell, int, SupportKeepsake> {
  RUNTIME_CLASS(SupportKeepsakesCell, Cell)
};
