/*
 * Declares the hand rail type as a continuous rail with a height and a set of supports. A support
 * type must be set before the layout can be changed, and the layout then opens spacing, number or
 * justification. The setters hand their function id and field to set(), which leaves the
 * conditions to the rows of propertyTable().
 */
#pragma once
#include "railing/type/ContinuousRailType.h"

// The type of hand rails, with their height and their supports. Lengths are in feet.
class HandRailType : public ContinuousRailType {
  RUNTIME_CLASS(HandRailType, ContinuousRailType)
 public:
  // Groups the support values for creation. By default there is no layout, and a caller can name
  // just the members it needs, as the default type does with layout alone.
  struct Supports {
    ElementId typeId = {};
    int number = 0;
    double spacing = 0;
    RailSupportsLayout::Enum layout = RailSupportsLayout::None;
    RailSupportJustification::Enum justification = RailSupportJustification::Begin;
  };

  HandRailType() = default;  // for loading
  HandRailType(const ControlledDocAccess& access, const Values& values, double height, const Supports& supports);

  // Takes a document that must not be null. The default type's caller also allows for a null
  // result.
  static HandRailType* create(ADocument* pADoc, const Values& values, double height, const Supports& supports);
  // When the project has no hand rail type.
  static void addDefaultHandRailType(ADocument* pADoc);
  // Accepts classes derived from HandRailType as well. The record is dereferenced, so it must not
  // be null.
  static bool symbolTest(const ARuntimeClass* record) { return record->isKindOf(s_GetARunTimeClass()); }

  double getHeight() const { return m_height; }
  // The row for height admits zero and refuses negative lengths.
  void setHeight(double height) { set(FUNCTION_ID, m_height, height); }

  // -- Supports. A value can be set only while the layout uses it.
  bool hasSupport() const { return m_supportTypeId != invalidElementId; }
  ElementId getSupportTypeId() const { return m_supportTypeId; }
  RailSupportsLayout::Enum getSupportLayout() const { return m_supportLayout; }
  double getSupportSpacing() const { return m_supportSpacing; }
  int getSupportNumber() const { return m_supportNumber; }
  RailSupportJustification::Enum getSupportJustification() const { return m_supportJustification; }
  // Open for a rail with supports unless the layout is AlignWithRailingPosts or FixedNumber.
  bool canModifySupportSpacingParam() const;
  // Needs both a support type and the layout FixedNumber, so a number cannot be set in advance
  // while another layout is in force.
  bool canModifySupportNumberParam() const {
    return hasSupport() && m_supportLayout == RailSupportsLayout::FixedNumber;
  }
  // Justification matters only at a fixed distance, where the supports may not fill the whole
  // length.
  bool canModifySupportJustificationParam() const {
    return hasSupport() && m_supportLayout == RailSupportsLayout::FixedDistance;
  }
  // Setting none writes only this field; layout, spacing and number keep their values but cannot
  // be changed until a support is set again.
  void setSupportTypeId(ElementId supportTypeId) { set(FUNCTION_ID, m_supportTypeId, supportTypeId); }
  // Call this after setSupportTypeId and before the setters below, since each of them depends on
  // the layout chosen here.
  void setSupportLayout(RailSupportsLayout::Enum supportLayout) { set(FUNCTION_ID, m_supportLayout, supportLayout); }
  void setSupportSpacing(double supportSpacing) { set(FUNCTION_ID, m_supportSpacing, supportSpacing); }
  void setSupportNumber(int supportNumber) { set(FUNCTION_ID, m_supportNumber, supportNumber); }
  void setSupportJustification(RailSupportJustification::Enum justification) {
    set(FUNCTION_ID, m_supportJustification, justification);
  }

  // -- For the API
  bool hasSupportForAPI() const { return hasSupport(); }
  bool canModifySupportSpacingParamForAPI() const { return canModifySupportSpacingParam(); }
  bool canModifySupportNumberParamForAPI() const { return canModifySupportNumberParam(); }
  bool canModifySupportJustificationParamForAPI() const { return canModifySupportJustificationParam(); }

  // -- What the host asks
  void dumpElem(ADumpContext& context) const override;

  // Hides the base's static function of the same name; code holding a base reference reaches this
  // table through the virtual getProperties().
  static const TypeProperties& propertyTable();

 protected:
  const TypeProperties& getProperties() const override { return propertyTable(); }
  const TypeKind& getKind() const override { return TypeKinds::handRail; }
  std::optional<Family> getFamily() const override;
  void listParams(Arr<ElementId>& ids) const override;

 private:
  double m_height = 0;
  double m_supportSpacing = 0;
  ElementId m_supportTypeId;
  // Kept whatever the layout is; it can be edited only under FixedNumber.
  int m_supportNumber = 0;
  RailSupportsLayout::Enum m_supportLayout = RailSupportsLayout::None;
  RailSupportJustification::Enum m_supportJustification = RailSupportJustification::Begin;
};
