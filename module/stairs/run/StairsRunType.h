/*
 * Holds the make-up of a stairs run as plain fields and offers them at three levels. The plain
 * getters and setters work on the fields, with the thickness getters answering 0 when the part is
 * absent. The operations for the API add conditions and checks and then use the plain setters. The
 * property table gives the host the same fields as parameters. Turning a part off doesn't erase
 * its sizes or materials, so they are back when it is turned on again.
 */
#pragma once
#include "frame/NosingSides.h"
#include "frame/TypeWithProperties.h"

// What the runs of a stairs are made of: a monolithic body under them or none, treads, risers and nosings, with sizes
// and materials. Lengths are in feet. The operations for the API say whether a value applies before they set it.
class StairsRunType : public TypeWithProperties {
  RUNTIME_CLASS(StairsRunType, ElementType)
 public:
  using TypeWithProperties::TypeWithProperties;

  static StairsRunType* create(ADocument* pADoc);
  // Doesn't check its argument; create() does so before it calls this one.
  static StairsRunType* create_(ADocument* document);
  // "Monolithic Run" and "Wood Run".
  static void addDefaultStairsRunTypes(ADocument* pADoc);
  static void addDefaultStairsRunTypes_(ADocument* document);
  // A document whose default run type is gone takes its oldest one.
  static void correctDefaultStairsRunType(ADocument* document);
  // Accepts classes derived from this one as well. The record is used without a test, so it must
  // not be null.
  static bool stairsRunSymbolTest(const ARuntimeClass* record) { return record->isKindOf(s_GetARunTimeClass()); }

  // -- Monolithic body below the treads
  bool getHasMonolithicSupport() const { return m_hasMonolithicSupport; }
  // Gives the stored depth even without a monolithic body. Code that wants 0 in that case uses
  // getStructuralDepthForAPI().
  double getStructuralDepth() const { return m_structuralDepth; }
  double getTotalDepth() const;  // with the tread; 0 without a monolithic body
  StairsUndersideSurfaceType::Enum getUndersideSurfaceType() const { return m_undersideSurfaceType; }
  ElementId getRunMaterialId() const { return m_runMaterialId; }

  // -- Treads and risers. A type without them has thickness 0 and keeps the stored one.
  bool getHasTread() const { return m_hasTread; }
  // With a stored thickness of 0.1 this gives 0.1 while there is a tread and 0 once the flag is
  // off; the field stays at 0.1. Geometry can add it without testing the flag.
  double getTreadThickness() const { return m_hasTread ? m_treadThickness : 0; }
  // For code that needs the number behind the flag, for instance to copy a type without losing the
  // thickness of a missing tread.
  double getStoredTreadThickness() const { return m_treadThickness; }
  ElementId getTreadProfileTypeId() const { return m_treadProfileTypeId; }
  ElementId getTreadMaterialId() const { return m_treadMaterialId; }
  bool getHasRiser() const { return m_hasRiser; }
  double getRiserThickness() const { return m_hasRiser ? m_riserThickness : 0; }
  double getStoredRiserThickness() const { return m_riserThickness; }
  ElementId getRiserProfileTypeId() const { return m_riserProfileTypeId; }
  ElementId getRiserMaterialId() const { return m_riserMaterialId; }
  bool getRiserIsSlanted() const { return m_riserIsSlanted; }
  StairsRiserToTreadConnection::Enum getRiserTreadConnection() const { return m_riserTreadConnection; }

  // -- Nosings
  double getNosingLength() const { return m_nosingLength; }
  ElementId getNosingProfileTypeId() const { return m_nosingProfileTypeId; }
  StairsNosingPlacement::Enum getNosingPlacement() const { return m_nosingPlacement; }
  // Front and back are fixed answers that don't depend on the placement; only the left and right
  // sides are read from it.
  bool getHasFrontNosing() const { return true; }
  bool getHasBackNosing() const { return false; }
  bool getHasLeftNosing() const { return hasNosingOnLeft(m_nosingPlacement); }
  bool getHasRightNosing() const { return hasNosingOnRight(m_nosingPlacement); }

  // -- Setters of the fields
  void setHasMonolithicSupport(bool has) { put(m_hasMonolithicSupport, has); }
  // Takes any number, as the other plain setters do. The ranges are checked in the ForAPI setters
  // and by the rows of the property table.
  void setStructuralDepth(double depth) { put(m_structuralDepth, depth); }
  void setUndersideSurfaceType(StairsUndersideSurfaceType::Enum undersideSurfaceType) {
    set(FUNCTION_ID, m_undersideSurfaceType, undersideSurfaceType);
  }
  void setRunMaterialId(ElementId id) { put(m_runMaterialId, id); }
  void setHasTread(bool has) { put(m_hasTread, has); }
  // Stores the thickness even when there is no tread; it then shows in getStoredTreadThickness()
  // only.
  void setTreadThickness(double thickness) { put(m_treadThickness, thickness); }
  void setTreadProfileTypeId(ElementId id) { put(m_treadProfileTypeId, id); }
  void setTreadMaterialId(ElementId id) { put(m_treadMaterialId, id); }
  void setHasRiser(bool has) { put(m_hasRiser, has); }
  // As with treads, the value is stored whether or not the type has risers.
  void setRiserThickness(double thickness) { put(m_riserThickness, thickness); }
  void setRiserProfileTypeId(ElementId id) { put(m_riserProfileTypeId, id); }
  void setRiserMaterialId(ElementId id) { put(m_riserMaterialId, id); }
  void setRiserIsSlanted(bool slanted) { put(m_riserIsSlanted, slanted); }
  void setRiserTreadConnection(StairsRiserToTreadConnection::Enum riserTreadConnection) {
    set(FUNCTION_ID, m_riserTreadConnection, riserTreadConnection);
  }
  void setNosingLength(double length) { put(m_nosingLength, length); }
  void setNosingProfileTypeId(ElementId id) { put(m_nosingProfileTypeId, id); }
  void setNosingPlacement(StairsNosingPlacement::Enum nosingPlacement) {
    set(FUNCTION_ID, m_nosingPlacement, nosingPlacement);
  }

  // -- For the API
  double getStructuralDepthForAPI() const { return m_hasMonolithicSupport ? m_structuralDepth : 0; }
  // The invalid id hides a material that is still stored, so it can mean either that none is set
  // or that there is no monolithic body.
  ElementId getRunMaterialIdForAPI() const { return m_hasMonolithicSupport ? m_runMaterialId : invalidElementId; }
  // Unlike the depth and the material above, this is returned as stored even without a monolithic
  // body, so the caller has to look at the flag first.
  StairsUndersideSurfaceType::Enum getUndersideSurfaceTypeForAPI() const { return m_undersideSurfaceType; }
  double getTreadThicknessForAPI() const { return getTreadThickness(); }
  // Also as stored: a profile is still returned when the type has no tread, and the same holds for
  // the riser profile.
  ElementId getTreadProfileForAPI() const { return m_treadProfileTypeId; }
  double getRiserThicknessForAPI() const { return getRiserThickness(); }
  ElementId getRiserProfileForAPI() const { return m_riserProfileTypeId; }
  bool getIsSlantedForAPI() const { return m_riserIsSlanted; }
  StairsRiserToTreadConnection::Enum getRiserToTreadConnectForAPI() const { return m_riserTreadConnection; }
  double getNosingLengthForAPI() const { return m_nosingLength; }
  ElementId getNosingProfileForAPI() const { return m_nosingProfileTypeId; }
  StairsNosingPlacement::Enum getTreadNosingPositionForAPI() const { return m_nosingPlacement; }
  void setStructuralDepthForAPI(double structuralDepth);
  void setRunMaterialIdForAPI(ElementId materialId);
  void setUndersideSurfaceTypeForAPI(StairsUndersideSurfaceType::Enum undersideSurfaceStyle);
  void setTreadThicknessForAPI(double thickness);
  void setTreadProfileForAPI(ElementId profile);
  void setRiserThicknessForAPI(double length);
  void setRiserProfileForAPI(ElementId profile);
  // Needs no check, since both values are good and the row in the property table sets no condition
  // either.
  void setIsSlantedForAPI(bool slanted) { setRiserIsSlanted(slanted); }
  void setRiserToTreadConnectForAPI(StairsRiserToTreadConnection::Enum connect);
  void setNosingLengthForAPI(double length);
  void setNosingProfileForAPI(ElementId profile);
  void setTreadNosingPositionForAPI(StairsNosingPlacement::Enum nosingPosition);

  // -- Tests. The invalid id passes for a material or profile: there is none.
  bool isValidMaterial(ElementId id) const;
  bool isValidNosingProfile(ElementId id) const;
  bool isValidTreadProfile(ElementId id) const;
  bool isValidRiserProfile(ElementId id) const;
  bool checkSanity() const;

  // -- What the host asks
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void dumpElem(ADumpContext& context) const override;

  // Public and static because the registrations at the start of the .cpp use it without having a
  // type at hand.
  static const TypeProperties& propertyTable();

 protected:
  // Each object answers with the one shared table, so a row can't differ between two types except
  // through the conditions, which look at the object.
  const TypeProperties& getProperties() const override { return propertyTable(); }
  const TypeKind& getKind() const override { return TypeKinds::run; }
  std::optional<Family> getFamily() const override;

 private:
  // These initial values hold until setters or stored data replace them. A new type is monolithic
  // and has a tread, so its getTotalDepth() starts at 1.0 + 0.1 = 1.1 feet.
  double m_structuralDepth = 1.0;
  double m_totalDepth = 0.0;  // stored only; getTotalDepth computes it
  double m_treadThickness = 0.1;
  double m_riserThickness = 0.03;
  double m_nosingLength = 0.05;
  ElementId m_runMaterialId;
  ElementId m_nosingProfileTypeId, m_treadProfileTypeId, m_riserProfileTypeId;
  ElementId m_treadMaterialId, m_riserMaterialId;
  StairsUndersideSurfaceType::Enum m_undersideSurfaceType = StairsUndersideSurfaceType::Smooth;
  StairsRiserToTreadConnection::Enum m_riserTreadConnection = StairsRiserToTreadConnection::RiserBehindTread;
  StairsNosingPlacement::Enum m_nosingPlacement = StairsNosingPlacement::FrontOnly;
  // The flags decide which of the other fields count. They are independent of each other: a type
  // may have treads and risers with or without a monolithic body.
  bool m_hasMonolithicSupport = true;
  bool m_hasTread = true;
  bool m_hasRiser = true;
  bool m_riserIsSlanted = false;
};
