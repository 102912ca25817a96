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
  ParamSet m_values;  // that he entered
};

// What he gave to the support along a line of the sketch that was deleted, until one is drawn in its place.
struct SupportLineKeepsake {
  RUNTIME_RECORD(SupportLineKeepsake, NoBase)
 public:
  SupportLineKeepsake() = default;
  SupportLineKeepsake(int slopeType, double height) : m_slopeType(slopeType), m_height(height) {}
  bool isEmpty() const { return m_slopeType == 0 && m_height == 0; }

  int m_slopeType = 0;
  double m_height = 0;
};

// Its tags, while they wait elsewhere (SupportTags.h), and what else names it.
struct SupportTagsKeepsake : NamedByKeepsake {
  RUNTIME_RECORD(SupportTagsKeepsake, NamedByKeepsake)
 public:
  bool isEmpty() const { return m_tags.empty() && NamedByKeepsake::isEmpty(); }

  Arr<ElementId> m_tags;
};

// All in a run or landing, by the tags of the curves on which the supports hang.
class SupportKeepsakesCell : public KeepsakesCell<SupportKeepsakesCell, int, SupportKeepsake> {
  RUNTIME_CLASS(SupportKeepsakesCell, Cell)
};
class SupportLineKeepsakesCell : public KeepsakesCell<SupportLineKeepsakesCell, int, SupportLineKeepsake> {
  RUNTIME_CLASS(SupportLineKeepsakesCell, Cell)
};
class SupportTagsCell : public KeepsakesCell<SupportTagsCell, int, SupportTagsKeepsake> {
  RUNTIME_CLASS(SupportTagsCell, Cell)
 public:
  bool isWaiting(ElementId tag) const;
};
