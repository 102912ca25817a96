#pragma once
#include "frame/StairsEnumerations.h"
#include "frame/TypeWithProperties.h"

class CurveLoop;

// How the cut mark of a stairs looks in plan: one line or two, with a symbol or none. Lengths are in feet on paper,
// angles in radians.
class CutMarkType : public TypeWithProperties {
  RUNTIME_CLASS(CutMarkType, ElementType)
 public:
  using TypeWithProperties::TypeWithProperties;

  // A single zigzag line, when the document has no cut mark type.
  static void addDefaultCutMarkType(ADocument* document);

  CutLineType::Enum getCutLineType() const { return m_cutLineType; }
  bool isDoubleCutLineType() const { return m_cutLineType == CutLineType::DoubleLine; }
  double getDistanceBetweenTwoLines() const { return m_distanceBetweenTwoLines; }
  // How far the line runs past the boundaries of the run.
  double getExtensionDistanceToBoundary() const { return m_extensionDistanceToBoundary; }
  // Against the nosing, counter-clockwise.
  double getRotationAngle() const { return m_rotationAngle; }
  CutMarkSymbol::Enum getCutMarkSymbol() const { return m_cutMarkSymbol; }
  double getCutMarkSymbolSize() const { return m_cutMarkSymbolSize; }

  void setCutLineType(CutLineType::Enum cutLineType) { set(FUNCTION_ID, m_cutLineType, cutLineType); }
  void setDistanceBetweenTwoLines(double distanceBetweenTwoLines) {
    set(FUNCTION_ID, m_distanceBetweenTwoLines, distanceBetweenTwoLines);
  }
  void setExtensionDistanceToBoundary(double extensionDistanceToBoundary) {
    set(FUNCTION_ID, m_extensionDistanceToBoundary, extensionDistanceToBoundary);
  }
  void setRotationAngle(double rotationAngle) { set(FUNCTION_ID, m_rotationAngle, rotationAngle); }
  void setCutMarkSymbol(CutMarkSymbol::Enum cutMarkSymbol) { set(FUNCTION_ID, m_cutMarkSymbol, cutMarkSymbol); }
  void setCutMarkSymbolSize(double cutMarkSymbolSize) { set(FUNCTION_ID, m_cutMarkSymbolSize, cutMarkSymbolSize); }

  // The cut line with its symbol, along +y through the origin; the unit is half the symbol size. The outer ends are
  // free: the mark fits them to the run. Null for an unknown symbol.
  Owner<CurveLoop> getCutMarkBaseShape() const;

  // -- What the host asks

  static const TypeProperties& propertyTable();

 protected:
  const TypeProperties& getProperties() const override { return propertyTable(); }
  const TypeKind& getKind() const override { return TypeKinds::cutMark; }
  std::optional<Family> getFamily() const override;
  void listParams(Arr<ElementId>& ids) const override;

 private:
  double m_distanceBetweenTwoLines = 1.0 / 120;
  double m_extensionDistanceToBoundary = 0;
  double m_rotationAngle = 0;
  double m_cutMarkSymbolSize = 1.0 / 120;
  CutMarkSymbol::Enum m_cutMarkSymbol = CutMarkSymbol::None;
  CutLineType::Enum m_cutLineType = CutLineType::SingleLine;
};
