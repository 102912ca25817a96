#pragma once
#include "railing/type/NonContinuousRailInfo.h"

struct ClassUpgradeContext;

// The non-continuous rails of a railing type in their order. None is absent. Their ids are unique and at least 1, and
// the id of a removed rail is not given again.
class NonContinuousRailStructure : public NonContinuousRailData {
  RUNTIME_RECORD(NonContinuousRailStructure, NoBase)
 public:
  using Rails = OwnerArr<NonContinuousRailInfo>;

  NonContinuousRailStructure() = default;
  NonContinuousRailStructure(const NonContinuousRailStructure& other) : NonContinuousRailData(other) { *this = other; }
  Owner<NonContinuousRailStructure> copy() const { return makeOwner<NonContinuousRailStructure>(*this); }
  NonContinuousRailStructure& operator=(const NonContinuousRailStructure& other);
  bool operator==(const NonContinuousRailStructure& other) const;

  int getNonContinuousRailCount() const { return m_nonContinuousRails.count(); }
  bool isValidNonContinuousRailIndex(int index) const { return m_nonContinuousRails.isValidIndex(index); }
  const NonContinuousRailInfo* getNonContinuousRail(int index) const;
  NonContinuousRailInfo* getNonContinuousRail(int index);
  const Rails& getNonContinuousRails() const { return m_nonContinuousRails; }
  Rails copyNonContinuousRails() const;

  bool isDistinctNonContinuousRailName(const AString& name) const;  // in any letter case
  NonContinuousRailInfo* addNonContinuousRail(const AString& name, double height, double offset);
  // Balusters that referred to it take another reference.
  void removeNonContinuousRail(int index);
  // Takes the rails over, unless one is absent or they equal its own.
  void setNonContinuousRails(Rails&& rails);

  int getLastUsedRailId() const { return m_lastUsedRailId; }
  // Of rails with one id the first keeps it; the others, and those without one, get new ids.
  void makeConsistentRailIds();
  // "Rail 1", "Rail 2", ...
  static Arr<AString> createDefaultNames(int count);

  // Older documents stored the rails as parallel arrays. They wait here for the upgrade that makes rails of them.
  struct OlderRails {
    Arr<ElementId> profileIds, materialIds;
    Arr<double> heights, offsets;
    Arr<AString> names;
  };
  const OlderRails& getOlderRails() const { return m_older; }
  OlderRails& getOlderRails() { return m_older; }

 private:
  bool hasSameRails(const Rails& rails) const;
  void replaceRails(Rails rails);
  int getNextRailId();

  void upgrade_m_profileIds_(const Arr<ElementId>& ids, const ClassUpgradeContext&) { m_older.profileIds = ids; }
  void upgrade_m_materialIds_(const Arr<ElementId>& ids, const ClassUpgradeContext&) { m_older.materialIds = ids; }
  void upgrade_m_railHeights_(const Arr<double>& heights, const ClassUpgradeContext&) { m_older.heights = heights; }
  void upgrade_m_railOffsets_(const Arr<double>& offsets, const ClassUpgradeContext&) { m_older.offsets = offsets; }
  void upgrade_m_railNames_(const Arr<AString>& names, const ClassUpgradeContext&) { m_older.names = names; }

  Rails m_nonContinuousRails;
  int m_lastUsedRailId = 1;

  OlderRails m_older;
};
