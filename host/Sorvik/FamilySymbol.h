#pragma once
#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/ElementType.h"

// A type of a family: a loaded component in one size. This one has no family beside it and answers for it. Profiles are
// symbols of the profile category whose loops lie in the xy plane.
class FamilySymbol : public ElementType {
  RUNTIME_CLASS(FamilySymbol, ElementType)
 public:
  static constexpr ElementId profileCategory{-2003000};

  FamilySymbol() = default;
  // Of a family of the category; the usage says what a profile is for (ParamDefProfileFamily::Usage, 0 for anything).
  FamilySymbol(const ControlledDocAccess& access, ElementId category, int profileUsage = 0)
      : ElementType(access), m_categoryId(category), m_profileUsage(profileUsage) {}

  ElementId getCategoryId() const override { return m_categoryId; }
  int getProfileUsage() const { return m_profileUsage; }
  int numProfileLoops() const { return m_profileLoops.count(); }
  const CurveLoop* getProfileLoop(int i) const { return m_profileLoops[static_cast<std::size_t>(i)].get(); }
  void addProfileLoop(Owner<CurveLoop> loop);

 private:
  ElementId m_categoryId;
  int m_profileUsage = 0;
  OwnerArr<CurveLoop> m_profileLoops;
};
