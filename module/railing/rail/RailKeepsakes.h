#pragma once
#include "frame/Keepsakes.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/GivenRailJoins.h"

// The extensions of an edited rail wait while its path is a ring, in the upright planes at the ends of the path and
// with fake tags as ids.
void keepRailExtensions(ContinuousRail& rail, OwnerArr<GCurve> extensions);
void giveWaitingRailExtensions(ContinuousRail& rail);
void forgetWaitingRailExtensions(ContinuousRail& rail);

// What the user gave to a support whose place on the rail is gone.
struct RailSupportKeepsake {
  RUNTIME_RECORD(RailSupportKeepsake, NoBase)
 public:
  RailSupportKeepsake() = default;
  RailSupportKeepsake(const ContinuousRail& rail, const FamilyInstance& support, int position);
  bool isEmpty() const { return !m_typeId.isValid() && m_values.isEmpty(); }
  void giveTo(FamilyInstance& support) const;

  ElementId m_typeId;  // of an unlocked one that has another type than the rail's type says
  ParamSet m_values;   // that he entered
};

// In a rail, by the positions of the supports.
class RailSupportKeepsakesCell : public KeepsakesCell<RailSupportKeepsakesCell, int, RailSupportKeepsake> {
  RUNTIME_CLASS(RailSupportKeepsakesCell, Cell)
 public:
  static void keep(ContinuousRail& rail, int position);  // of the support that stands there, if any
  // With those that stand there now.
  static crs::Map<int, RailSupportKeepsake> collect(const ContinuousRail& rail);
  using KeepsakesCell::keep;
};

// What the user gave to a rail that is gone because the type of its railing has none there any more.
struct RailKeepsake {
  RUNTIME_RECORD(RailKeepsake, NoBase)
 public:
  RailKeepsake() = default;
  explicit RailKeepsake(const ContinuousRail& rail);
  bool isEmpty() const;
  // To the rail that has come in its place, with a path as its type makes it.
  void giveTo(ContinuousRail& rail) const;

  ElementId m_typeId;  // of a rail that was unlocked
  bool m_edited = false;
  ElementId m_profileSymbolId;    // this and the extensions are those of an edited rail
  OwnerArr<GCurve> m_extensions;  // in the upright planes at the ends, with fake tags as ids
  GivenRailJoins m_joins;
  ContinuousRail::SupportOverrides m_supports;
  crs::Map<int, RailSupportKeepsake> m_ownSupports;
  RailPathIdxesMap m_pathIndexes;  // which give the tags their meaning
  ParamSet m_values;               // that he entered
};

// In a railing.
class RailKeepsakesCell : public KeepsakesCell<RailKeepsakesCell, RailIndex::Enum, RailKeepsake> {
  RUNTIME_CLASS(RailKeepsakesCell, Cell)
};

// The tags of a rail or railing, which wait at a host meanwhile, and what else names it.
struct RailTagsKeepsake : NamedByKeepsake {
  RUNTIME_RECORD(RailTagsKeepsake, NamedByKeepsake)
 public:
  RailTagsKeepsake() = default;
  RailTagsKeepsake(Element& lost, Element& host);
  bool isEmpty() const { return m_tags.empty() && NamedByKeepsake::isEmpty(); }
  void giveTo(Element& element, const Element& host) const;
  Arr<IndependentTag*> findWaitingTags(const Element& host) const;
  void moveTags(const Element& from, Element& to, bool areSeen) const;

  Arr<ElementId> m_tags;
};
class RailTagsCell : public KeepsakesCell<RailTagsCell, RailIndex::Enum, RailTagsKeepsake> {
  RUNTIME_CLASS(RailTagsCell, Cell)
 public:
  static void keepTags(BaseRailing& railing, ContinuousRail& rail);
  static void giveTags(BaseRailing& railing, ContinuousRail& rail);
};
