#pragma once
#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/ElementType.h"

// Where an upright body ends, in feet and radians. At a positive angle an end rises towards -y.
struct UprightEnds {
  RUNTIME_RECORD(UprightEnds, NoBase)
 public:
  double bottom = 0, top = 0, bottomAngle = 0, topAngle = 0;
  bool operator==(const UprightEnds&) const = default;
};

// A type of a family: a loaded component in one size. This one has no family beside it and answers for it. Profiles are
// symbols of the profile category whose loops lie in the xy plane. Others have a body: a section in that plane, drawn
// up between two ends.
class FamilySymbol : public ElementType {
  RUNTIME_CLASS(FamilySymbol, ElementType)
 public:
  static constexpr ElementId profileCategory{-2003000}, balusterCategory{-2000127}, railSupportCategory{-2000948};
  static constexpr ElementId postParameter{-1008633};  // of balusters; not 0: the ends stay square

  FamilySymbol() = default;
  // Of a family of the category; the usage says what a profile is for (ParamDefProfileFamily::Usage, 0 for anything).
  FamilySymbol(const ControlledDocAccess& access, ElementId category, int profileUsage = 0);

  ElementId getCategoryId() const override { return m_categoryId; }
  const FamilySymbol* getSymbolFamily() const { return getOther<FamilySymbol>(getPrimarySymbolId()); }
  AString getFamilyName() const { return m_familyName.isEmpty() ? getName() : m_familyName; }
  void setFamilyName(const AString& name) { setField(m_familyName, name, AtomKind::element); }
  // The loaded symbol from which this one was computed, or the own id.
  ElementId getPrimarySymbolId() const { return m_primaryId.isValid() ? m_primaryId : getId(); }

  // Modelled in the project, not loaded.
  bool isInplaceFamSym() const override { return m_isInplace; }
  void setInplace(bool on) { setField(m_isInplace, on, AtomKind::element); }

  int getProfileUsage() const { return m_profileUsage; }
  int numProfileLoops() const { return m_profileLoops.count(); }
  const CurveLoop* getProfileLoop(int i) const { return m_profileLoops[static_cast<std::size_t>(i)].get(); }
  void addProfileLoop(Owner<CurveLoop> loop);

  void setBody(Owner<CurveLoop> section, double bottom, double top, ElementId material = invalidElementId);
  void setBody(const Outline& box, ElementId material = invalidElementId);
  const UprightEnds& getEnds() const { return m_ends; }
  // Of the body, else of the profile; false without either.
  bool getBBox(XYZ& minimum, XYZ& maximum) const;

  void fieldsReplaced() override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

 protected:
  bool isSimilarTypeImpl(const ElementType& other) const override { return other.getCategoryId() == m_categoryId; }

 private:
  friend class FamilyInstance;
  friend class FamilyBodyGStep;
  class Bodies;
  const FamilySymbol* getSource() const { return m_primaryId.isValid() ? getSymbolFamily() : this; }
  // Makes this a variant of the primary symbol, and its body at once.
  Err computeFrom(const FamilySymbol& primary, const UprightEnds& ends);
  void redoBody();
  Err buildBody();

  ElementId m_categoryId;
  int m_profileUsage = 0;
  bool m_isInplace = false;
  OwnerArr<CurveLoop> m_profileLoops;
  AString m_familyName;
  Owner<CurveLoop> m_section;  // a variant has none: it reads section and material of its primary symbol
  ElementId m_materialId, m_primaryId;
  UprightEnds m_ends;
  mutable std::shared_ptr<Bodies> m_bodies;  // of the own section
};
