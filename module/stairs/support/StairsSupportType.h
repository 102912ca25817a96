#pragma once
#include "frame/StairsEnumerations.h"
#include "frame/TypeWithProperties.h"

class CurveLoop;

// The section and the material of stringers and carriages: a rectangle, or the profile of a family. Its topside makes
// the difference: a closed one is a stringer, an open one a carriage. Lengths are in feet.
class StairsSupportType : public TypeWithProperties {
  RUNTIME_CLASS(StairsSupportType, ElementType)
 public:
  using TypeWithProperties::TypeWithProperties;

  static StairsSupportType* create(ADocument* pADoc);
  static StairsSupportType* create_(ADocument* document);
  // "Stringer - Default" and "Carriage - Default".
  static void addDefaultStairsSupportTypes(ADocument* pADoc);
  static void addDefaultStairsSupportTypes_(ADocument* document);
  static bool stairsSupportSymbolTest(const ARuntimeClass* record) { return record->isKindOf(s_GetARunTimeClass()); }

  // Below the surface of treads and of landings.
  double getStructuralDepthOnRun() const { return m_structuralDepthOnRun; }
  double getStructuralDepthOnLanding() const { return m_structuralDepthOnLanding; }
  // Of the section; a custom profile gives them by its box.
  double getTotalDepth() const;
  double getWidth() const;
  ElementId getSectionProfileId() const { return m_sectionProfileId; }
  bool getFlipSectionProfile() const { return m_flipSectionProfile; }
  ElementId getMaterialId() const { return m_materialId; }
  StairsSupportTopsideSurfaceType::Enum getTopsideSurfaceType() const { return m_topsideSurfaceType; }
  StairsUndersideSurfaceType::Enum getUndersideSurfaceType() const { return m_undersideSurfaceType; }

  void setStructuralDepthOnRun(double depth) { put(m_structuralDepthOnRun, depth); }
  void setStructuralDepthOnLanding(double depth) { put(m_structuralDepthOnLanding, depth); }
  void setTotalDepth(double depth) { put(m_totalDepth, depth); }
  void setWidth(double width) { put(m_width, width); }
  void setSectionProfileId(ElementId id) { put(m_sectionProfileId, id); }
  void setFlipSectionProfile(bool flip) { put(m_flipSectionProfile, flip); }
  void setMaterialId(ElementId id) { put(m_materialId, id); }
  void setTopsideSurfaceType(StairsSupportTopsideSurfaceType::Enum topsideSurfaceType) {
    set(FUNCTION_ID, m_topsideSurfaceType, topsideSurfaceType);
  }
  void setUndersideSurfaceType(StairsUndersideSurfaceType::Enum undersideSurfaceType) {
    set(FUNCTION_ID, m_undersideSurfaceType, undersideSurfaceType);
  }

  // -- Section, in a plane with y up; its top lies on the x axis
  // The rectangle, left (0) or right (1) of the y axis, else about it. The curve ids are 1 top, 2 left, 3 bottom,
  // 4 right.
  Owner<CurveLoop> getSupportDefProfileLoop(int justification) const;
  // The loop of the custom profile; null without a good one.
  Owner<CurveLoop> getSupportProfileLoop() const;
  ElementId getSupportProfileTypeId() const { return m_sectionProfileId; }
  bool hasCustomProfile() const;

  bool checkSanity() const;

  // -- What the host asks
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void dumpElem(ADumpContext& context) const override;

  static const TypeProperties& propertyTable();

 protected:
  const TypeProperties& getProperties() const override { return propertyTable(); }
  const TypeKind& getKind() const override { return TypeKinds::support; }
  std::optional<Family> getFamily() const override;
  // Stringers replace stringers and carriages carriages.
  bool isSimilarTypeImpl(const ElementType& other) const override;

 private:
  const CurveLoop* findProfileLoop() const;

  double m_structuralDepthOnRun = 0.3;
  double m_structuralDepthOnLanding = 0.3;
  double m_totalDepth = 1.0;
  double m_width = 0.2;
  ElementId m_sectionProfileId;
  ElementId m_materialId;
  StairsSupportTopsideSurfaceType::Enum m_topsideSurfaceType = StairsSupportTopsideSurfaceType::Open;
  StairsUndersideSurfaceType::Enum m_undersideSurfaceType = StairsUndersideSurfaceType::Smooth;
  bool m_flipSectionProfile = false;
};
