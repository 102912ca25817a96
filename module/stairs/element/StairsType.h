#pragma once
#include "frame/StairsEnumerations.h"
#include "frame/TypeWithProperties.h"

// What the components of a stairs share: the rules that the stairs is checked against, the types of its runs, landings
// and supports, and how it is built. Runs and landings have no type of their own. Lengths are in feet.
//
// Each side has a support style. Every style keeps its own support type, so switching back restores it; what is in
// effect is answered by the operations that speak of the side's support type.
class StairsType : public TypeWithProperties {
  RUNTIME_CLASS(StairsType, ElementType)
 public:
  using TypeWithProperties::TypeWithProperties;

  // Throws while the document has no run and landing types.
  static StairsType* create(ADocument* pADoc);
  static StairsType* create_(ADocument* document);
  // The support types go to their sides; the styles stay None.
  static StairsType* create(ADocument* pADoc, ElementId runTypeId, ElementId landingTypeId, ElementId leftSupportTypeId,
                            ElementId rightSupportTypeId, ElementId intermediateSupportTypeId);
  static StairsType* create_(ADocument* document, ElementId runTypeId, ElementId landingTypeId,
                             ElementId leftSupportTypeId, ElementId rightSupportTypeId,
                             ElementId intermediateSupportTypeId);
  // One type for each construction method.
  static void addDefaultStairsTypes(ADocument* pADoc);
  static void addDefaultStairsTypes_(ADocument* document);
  static bool stairsSymbolTest_(const ARuntimeClass* record) { return record->isKindOf(s_GetARunTimeClass()); }

  // -- Rules of the stairs
  double getMaxRiserHeight() const { return m_maxRiserHeight; }
  double getMinTreadDepth() const { return m_minTreadDepth; }
  double getMinRunWidth() const { return m_minRunWidth; }
  // What equals the limit by all that setters can tell keeps to it: lengths come from several units.
  bool isTreadTooShallow(double depth) const { return isBelow(depth, m_minTreadDepth); }
  bool isRunTooNarrow(double width) const { return isBelow(width, m_minRunWidth); }
  // Kept for those who check a stairs; the stairs itself warns of the other three only.
  double getMinTreadWidthOnInsideBoundary() const { return m_minTreadWidthOnInsideBoundary; }
  StairsWinderStepFrontMeasurement::Enum getWinderStepFrontMeasurement() const { return m_winderStepFrontMeasurement; }
  void setMaxRiserHeight(double maxRiserHeight) { set(FUNCTION_ID, m_maxRiserHeight, maxRiserHeight); }
  void setMinTreadDepth(double minTreadDepth) { set(FUNCTION_ID, m_minTreadDepth, minTreadDepth); }
  void setMinRunWidth(double minRunWidth) { set(FUNCTION_ID, m_minRunWidth, minRunWidth); }
  void setMinTreadWidthOnInsideBoundary(double width) { put(m_minTreadWidthOnInsideBoundary, width); }
  void setWinderStepFrontMeasurement(StairsWinderStepFrontMeasurement::Enum winderStepFrontMeasurement) {
    set(FUNCTION_ID, m_winderStepFrontMeasurement, winderStepFrontMeasurement);
  }

  // -- The rule of the calculator: riser multiplier * riser height + tread multiplier * tread depth lies between the
  // least and the greatest result
  bool getUseStairsCalculator() const { return m_useStairsCalculator; }
  int getCalcRuleRiserMultiplier() const { return m_calcRuleRiserMultiplier; }
  int getCalcRuleTreadMultiplier() const { return m_calcRuleTreadMultiplier; }
  double getCalcRuleMaxResult() const { return m_calcRuleMaxResult; }
  double getCalcRuleMinResult() const { return m_calcRuleMinResult; }
  double getCalcRuleTargetResult() const { return m_calcRuleTargetResult; }
  void setUseStairsCalculator(bool use) { put(m_useStairsCalculator, use); }
  void setCalcRuleRiserMultiplier(int multiplier) { put(m_calcRuleRiserMultiplier, multiplier); }
  void setCalcRuleTreadMultiplier(int multiplier) { put(m_calcRuleTreadMultiplier, multiplier); }
  void setCalcRuleMaxResult(double result) { put(m_calcRuleMaxResult, result); }
  void setCalcRuleMinResult(double result) { put(m_calcRuleMinResult, result); }
  void setCalcRuleTargetResult(double result) { put(m_calcRuleTargetResult, result); }

  // -- Construction
  StairsConstructionMethod::Enum getConstructionMethod() const { return m_constructionMethod; }
  void setConstructionMethod(StairsConstructionMethod::Enum constructionMethod) {
    set(FUNCTION_ID, m_constructionMethod, constructionMethod);
  }
  // How run ends are cut that join nothing. Only precast stairs get the notch.
  StairsGeomUnjoinedEndCutStyle::Enum getGeomUnjoinedEndCutStyle() const { return m_geomUnjoinedEndCutStyle; }
  void setGeomUnjoinedEndCutStyle(StairsGeomUnjoinedEndCutStyle::Enum geomUnjoinedEndCutStyle) {
    set(FUNCTION_ID, m_geomUnjoinedEndCutStyle, geomUnjoinedEndCutStyle);
  }
  bool createNotch_() const;
  bool canModifyNotchParams_() const;
  double getNotchExtension() const { return m_notchExtension; }
  double getNotchThickness() const { return m_notchThickness; }
  double getNotchCustomWidth() const { return m_notchCustomWidth; }
  double getNotchHorizontalGap() const { return m_notchHorizontalGap; }
  double getNotchVerticalGap() const { return m_notchVerticalGap; }
  StairsNotchWidthStyle::Enum getNotchWidthStyle() const { return m_notchWidthStyle; }
  void setNotchExtension(double notchExtension) { set(FUNCTION_ID, m_notchExtension, notchExtension); }
  void setNotchThickness(double notchThickness) { set(FUNCTION_ID, m_notchThickness, notchThickness); }
  void setNotchCustomWidth(double notchCustomWidth) { set(FUNCTION_ID, m_notchCustomWidth, notchCustomWidth); }
  void setNotchHorizontalGap(double notchHorizontalGap) { set(FUNCTION_ID, m_notchHorizontalGap, notchHorizontalGap); }
  void setNotchVerticalGap(double notchVerticalGap) { set(FUNCTION_ID, m_notchVerticalGap, notchVerticalGap); }
  void setNotchWidthStyle(StairsNotchWidthStyle::Enum notchWidthStyle) {
    set(FUNCTION_ID, m_notchWidthStyle, notchWidthStyle);
  }

  // -- Types of the components
  ElementId getRunTypeId() const { return m_runTypeId; }
  ElementId getLandingTypeId() const { return m_landingTypeId; }
  ElementId getCutMarkTypeId() const { return m_cutMarkTypeId; }
  void setRunTypeId(ElementId runTypeId) { set(FUNCTION_ID, m_runTypeId, runTypeId); }
  void setLandingTypeId(ElementId landingTypeId) { set(FUNCTION_ID, m_landingTypeId, landingTypeId); }
  void setLandingTypeIdAllowNone_(ElementId id) { put(m_landingTypeId, id); }
  void setCutMarkTypeId(ElementId id) { put(m_cutMarkTypeId, id); }

  // -- Supports of the sides
  StairsSupportStyle::Enum getLeftSupportStyle() const { return m_leftSupportStyle; }
  StairsSupportStyle::Enum getRightSupportStyle() const { return m_rightSupportStyle; }
  bool hasLeftSupport_() const { return m_leftSupportStyle != StairsSupportStyle::None; }
  bool hasRightSupport_() const { return m_rightSupportStyle != StairsSupportStyle::None; }
  bool isLeftSupportCarriage_() const { return m_leftSupportStyle == StairsSupportStyle::Carriage; }
  bool isRightSupportCarriage_() const { return m_rightSupportStyle == StairsSupportStyle::Carriage; }
  // A style without a support type takes the oldest fitting one of the document.
  void setLeftSupportStyle(StairsSupportStyle::Enum leftSupportStyle) {
    set(FUNCTION_ID, m_leftSupportStyle, leftSupportStyle);
  }
  void setRightSupportStyle(StairsSupportStyle::Enum rightSupportStyle) {
    set(FUNCTION_ID, m_rightSupportStyle, rightSupportStyle);
  }
  void setLeftSupportStyle_(StairsSupportStyle::Enum style) { setSupportStyle(left(), style); }
  void setRightSupportStyle_(StairsSupportStyle::Enum style) { setSupportStyle(right(), style); }

  // In effect; invalid for a side without supports.
  ElementId getLeftSideSupportTypeId() const;
  ElementId getRightSideSupportTypeId() const;
  // Side 0 is the left and 1 the right one; any other lies between them.
  ElementId getSupportTypeIdOfSide(int side) const {
    return side == 0   ? getLeftSideSupportTypeId()
           : side == 1 ? getRightSideSupportTypeId()
                       : m_intermediateSupportTypeId;
  }
  void setLeftSideSupportType(ElementId leftSideStringerTypeId);
  void setRightSideSupportType(ElementId rightSideStringerTypeId);
  // 1 and no change for a type that does not fit the style; a side without supports changes nothing.
  Err setLeftSideSupportTypeId_(ElementId id) { return setSupportTypeId(left(), id); }
  Err setRightSideSupportTypeId_(ElementId id) { return setSupportTypeId(right(), id); }
  // Kept for each style.
  ElementId getLeftSideStringerTypeId() const { return m_leftSideSupportTypeId; }
  ElementId getRightSideStringerTypeId() const { return m_rightSideSupportTypeId; }
  ElementId getLeftSideCarriageTypeId() const { return m_leftSideCarriageTypeId; }
  ElementId getRightSideCarriageTypeId() const { return m_rightSideCarriageTypeId; }
  void setLeftSideStringerTypeId(ElementId id) { put(m_leftSideSupportTypeId, id); }
  void setRightSideStringerTypeId(ElementId id) { put(m_rightSideSupportTypeId, id); }
  void setLeftSideCarriageTypeId(ElementId id) { put(m_leftSideCarriageTypeId, id); }
  void setRightSideCarriageTypeId(ElementId id) { put(m_rightSideCarriageTypeId, id); }

  // Of a carriage from the edge of the run; 0 for other styles.
  double getLeftSupportLateralOffset() const { return isLeftSupportCarriage_() ? m_leftSupportLateralOffset : 0; }
  double getRightSupportLateralOffset() const { return isRightSupportCarriage_() ? m_rightSupportLateralOffset : 0; }
  void setLeftSupportLateralOffset(double offset) { set(FUNCTION_ID, m_leftSupportLateralOffset, offset); }
  void setRightSupportLateralOffset(double offset) { set(FUNCTION_ID, m_rightSupportLateralOffset, offset); }

  // Stringers have a closed topside, carriages an open one.
  bool doesLeftSupportTypeMatchStyle_(ElementId id) const { return doesSupportTypeMatchStyle_(id, false); }
  bool doesRightSupportTypeMatchStyle_(ElementId id) const { return doesSupportTypeMatchStyle_(id, true); }
  bool doesSupportTypeMatchStyle_(ElementId id, bool right) const;

  // -- Intermediate supports. The operations for the API answer what is in effect.
  bool getHasIntermediateSupport() const { return m_hasIntermediateSupport; }
  ElementId getIntermediateSupportTypeId() const { return m_intermediateSupportTypeId; }
  int getNumberOfIntermediateSupports() const { return m_numberOfIntermediateSupports; }
  void setHasIntermediateSupport(bool has);  // takes the oldest carriage type when it has none
  void setIntermediateSupportTypeId(ElementId id) { put(m_intermediateSupportTypeId, id); }
  void setNumberOfIntermediateSupports(int count) { put(m_numberOfIntermediateSupports, count); }
  bool getHasIntermediateSupportForAPI() const { return m_hasIntermediateSupport; }
  ElementId getMiddleSupportTypeForAPI() const;
  int getNumberOfMiddleSupportsForAPI() const { return m_hasIntermediateSupport ? m_numberOfIntermediateSupports : 0; }
  void setMiddleSupportTypeForAPI(ElementId supportType);
  void setNumberOfMiddleSupportsForAPI(int supportsNumber);

  // -- Tests
  bool isElementRunType_(ElementId id) const;
  bool isElementLandingType_(ElementId id) const;
  bool isElementValidSupportType_(ElementId id) const;
  bool checkSanity() const;

  // -- What the host asks
  Err finishOrGetParents(Arr<Atom>* parents) override;
  int getCreateInstanceCommand(const ADocument* document, Owner<InstancePreparer>& preparer) const override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void dumpElem(ADumpContext& context) const override;

  static const TypeProperties& propertyTable();

 protected:
  const TypeProperties& getProperties() const override { return propertyTable(); }
  const TypeKind& getKind() const override { return TypeKinds::stairs; }
  std::optional<Family> getFamily() const override;

 private:
  // The fields of one side.
  struct Side {
    StairsSupportStyle::Enum& style;
    ElementId &stringer, &carriage;
    ElementId& inEffect() { return style == StairsSupportStyle::Carriage ? carriage : stringer; }
  };
  Side left() { return {m_leftSupportStyle, m_leftSideSupportTypeId, m_leftSideCarriageTypeId}; }
  Side right() { return {m_rightSupportStyle, m_rightSideSupportTypeId, m_rightSideCarriageTypeId}; }
  static bool isBelow(double length, double limit) { return length < limit && !detail::sameValue(length, limit); }
  void setSupportStyle(Side side, StairsSupportStyle::Enum style);
  Err setSupportTypeId(Side side, ElementId id);

  double m_maxRiserHeight = 7.0 / 12;
  double m_minTreadDepth = 11.0 / 12;
  double m_minTreadWidthOnInsideBoundary = 0;
  double m_minRunWidth = 3.0;
  double m_calcRuleMaxResult = 25.5 / 12;
  double m_calcRuleMinResult = 23.0 / 12;
  double m_calcRuleTargetResult = 0;
  double m_notchExtension = 0.5;
  double m_notchThickness = 0.3;
  double m_notchCustomWidth = 0.3;
  double m_notchHorizontalGap = 0;
  double m_notchVerticalGap = 0;
  double m_rightSupportLateralOffset = 0, m_leftSupportLateralOffset = 0;
  ElementId m_runTypeId, m_landingTypeId;
  ElementId m_rightSideSupportTypeId, m_leftSideSupportTypeId;  // stringers
  ElementId m_rightSideCarriageTypeId, m_leftSideCarriageTypeId;
  ElementId m_intermediateSupportTypeId;
  ElementId m_cutMarkTypeId;
  int m_numberOfIntermediateSupports = 1;
  int m_calcRuleRiserMultiplier = 2, m_calcRuleTreadMultiplier = 1;
  StairsWinderStepFrontMeasurement::Enum m_winderStepFrontMeasurement = StairsWinderStepFrontMeasurement::ByRiserLines;
  StairsGeomUnjoinedEndCutStyle::Enum m_geomUnjoinedEndCutStyle = StairsGeomUnjoinedEndCutStyle::StraightCut;
  StairsNotchWidthStyle::Enum m_notchWidthStyle = StairsNotchWidthStyle::FullRunWidth;
  StairsSupportStyle::Enum m_leftSupportStyle = StairsSupportStyle::None;
  StairsSupportStyle::Enum m_rightSupportStyle = StairsSupportStyle::None;
  StairsConstructionMethod::Enum m_constructionMethod = StairsConstructionMethod::Assembled;
  bool m_hasIntermediateSupport = false;
  bool m_useStairsCalculator = false;
};
