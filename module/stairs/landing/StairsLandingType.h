/*
 * Holds the values of a landing type and answers for its slab, tread and nosings. Setters store a
 * value without touching the others, and the thickness getters return 0 for a part that is
 * switched off, so switching it on again brings the old thickness back. No getter takes
 * m_useSameTriserAsRun into account: a caller that wants the tread in force must ask
 * getUseSameTriserAsRun first.
 */
#pragma once
#include "frame/NosingSides.h"
#include "frame/TypeWithProperties.h"

// What the landings of a stairs are made of: a monolithic slab or none, and a tread of their own or that of the run
// type. Lengths are in feet.
class StairsLandingType : public TypeWithProperties {
  RUNTIME_CLASS(StairsLandingType, ElementType)
 public:
  using TypeWithProperties::TypeWithProperties;

  static StairsLandingType* create(ADocument* pADoc);
  static StairsLandingType* create_(ADocument* document);
  // "Concrete Landing" and "Wood Landing".
  static void addDefaultStairsLandingTypes(ADocument* pADoc);
  static void addDefaultStairsLandingTypes_(ADocument* document);
  // Accepts classes derived from this one as well. The record is dereferenced, so it must not be
  // null.
  static bool stairsLandingSymbolTest(const ARuntimeClass* record) { return record->isKindOf(s_GetARunTimeClass()); }

  // -- Monolithic slab
  bool getHasMonolithicSupport() const { return m_hasMonolithicSupport; }
  // A fresh type stores 0.5 but answers 0, until setHasMonolithicSupport(true) makes the 0.5
  // count.
  double getThickness() const { return m_hasMonolithicSupport ? m_thickness : 0; }
  double getThicknessForAPI() const { return getThickness(); }
  ElementId getLandingMaterialId() const { return m_landingMaterialId; }

  // -- Tread. A type without one has thickness 0 and keeps the stored one.
  bool getUseSameTriserAsRun() const { return m_useSameTriserAsRun; }
  bool getHasTread() const { return m_hasTread; }
  double getTreadThickness() const { return m_hasTread ? m_treadThickness : 0; }
  // For code that needs the value even when m_hasTread is false, where getTreadThickness would
  // give 0.
  double getStoredTreadThickness() const { return m_treadThickness; }
  ElementId getTreadProfileTypeId() const { return m_treadProfileTypeId; }
  ElementId getTreadMaterialId() const { return m_treadMaterialId; }

  // -- Nosings
  double getNosingLength() const { return m_nosingLength; }
  ElementId getNosingProfileTypeId() const { return m_nosingProfileTypeId; }
  StairsNosingPlacement::Enum getNosingPlacement() const { return m_nosingPlacement; }
  // Front and back are fixed; the placement decides only about the left and right sides.
  bool getHasFrontNosing() const { return true; }
  bool getHasBackNosing() const { return false; }
  bool getHasLeftNosing() const { return hasNosingOnLeft(m_nosingPlacement); }
  bool getHasRightNosing() const { return hasNosingOnRight(m_nosingPlacement); }

  void setHasMonolithicSupport(bool has) { put(m_hasMonolithicSupport, has); }
  void setThickness(double thickness) { put(m_thickness, thickness); }
  void setThicknessForAPI(double thickness);
  void setLandingMaterialId(ElementId id) { put(m_landingMaterialId, id); }
  void setUseSameTriserAsRun(bool same) { put(m_useSameTriserAsRun, same); }
  void setHasTread(bool has) { put(m_hasTread, has); }
  void setTreadThickness(double thickness) { put(m_treadThickness, thickness); }
  void setTreadProfileTypeId(ElementId id) { put(m_treadProfileTypeId, id); }
  void setTreadMaterialId(ElementId id) { put(m_treadMaterialId, id); }
  void setNosingLength(double length) { put(m_nosingLength, length); }
  void setNosingProfileTypeId(ElementId id) { put(m_nosingProfileTypeId, id); }
  void setNosingPlacement(StairsNosingPlacement::Enum nosingPlacement) {
    set(FUNCTION_ID, m_nosingPlacement, nosingPlacement);
  }

  bool checkSanity() const;

  // -- What the host asks
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void dumpElem(ADumpContext& context) const override;

  // Static, so that the registrations can read it without a type at hand; getProperties passes the
  // same table to the base class.
  static const TypeProperties& propertyTable();

 protected:
  const TypeProperties& getProperties() const override { return propertyTable(); }
  const TypeKind& getKind() const override { return TypeKinds::landing; }
  std::optional<Family> getFamily() const override;

 private:
  // A fresh type has these values until something sets them; addDefaultStairsLandingTypes_
  // replaces the tread thickness and the nosing length with its own.
  double m_thickness = 0.5;
  double m_treadThickness = 0.1;
  double m_nosingLength = 0.05;
  ElementId m_landingMaterialId;
  ElementId m_nosingProfileTypeId, m_treadProfileTypeId;
  ElementId m_treadMaterialId;
  StairsNosingPlacement::Enum m_nosingPlacement = StairsNosingPlacement::FrontOnly;
  bool m_hasMonolithicSupport = false;
  // While this is true the own tread and nosing parameters are not listed, so on a fresh type they
  // stay out of sight until it is cleared.
  bool m_useSameTriserAsRun = true;
  bool m_hasTread = true;
};
