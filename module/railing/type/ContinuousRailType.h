#pragma once
#include "frame/BuiltInParameters.h"
#include "frame/RailingEnumerations.h"
#include "frame/TypeWithProperties.h"

class CurveLoop;

// What the types of top rails and hand rails share: the profile and its place beside the path, the joins, and the
// extensions and terminations at both ends. Lengths are in feet.
class ContinuousRailType : public TypeWithProperties {
  RUNTIME_CLASS(ContinuousRailType, ElementType)
 public:
  // What a new type is made from.
  struct Values {
    double filletRadius = 0, startExtensionLength = 0, endExtensionLength = 0;
    ElementId profileId = {}, beginningTermination = {}, endTermination = {};
    RailExtensionStyle::Enum beginningAttachment = RailExtensionStyle::None, endAttachment = RailExtensionStyle::None;
    RailTransitionOption::Enum transitionType = RailTransitionOption::Gooseneck;
    RailTypeDefaultJoinOption::Enum defaultJoinType = RailTypeDefaultJoinOption::Miter;
    ElementId materialId = {};
    double handClearance = 0;  // counts only with a profile
  };

  ContinuousRailType() = default;  // for loading

  // Rail types belong to projects: those that came with a family, and those in a family document, are deleted.
  static void removeBadRailTypeInProject(ADocument* pADoc);
  static void removeRailTypeInFamilies(ADocument* pADoc, const TypeKind& kind);

  // -- Profile. The type dies with it; without one the rail is a square of two inches.
  ElementId getProfileId() const { return m_profileId; }
  Owner<CurveLoop> getProfileLoop() const;
  ElementId getMaterialId() const { return m_materialId; }
  bool isValidContinuousRailProfile(ElementId id) const;
  void setProfileId(ElementId profileId) { set(FUNCTION_ID, m_profileId, profileId); }
  void setMaterialId(ElementId id) { put(m_materialId, id); }

  // -- From the path to the middle of the profile, to its near face and to its far face
  double getOffset() const { return m_offset; }
  double getHandClearance() const { return m_offset - getProfileWidth() / 2; }
  double getProjection() const { return m_offset + getProfileWidth() / 2; }
  void setOffset(double offset);
  void setHandClearance(double clearance) { setOffset(clearance + getProfileWidth() / 2); }

  // -- Corners and changes of slope
  RailTypeDefaultJoinOption::Enum getDefaultContinuousRailJoinType() const { return m_defaultContinuousRailJoinType; }
  double getFilletRadius() const { return m_filletRadius; }
  double getBendRadius() const { return isFilletJoinForAPI() ? m_filletRadius : 0; }  // of corners without an override
  RailTransitionOption::Enum getTransitionType() const { return m_transitionType; }
  void setDefaultContinuousRailJoinType(RailTypeDefaultJoinOption::Enum join) {
    set(FUNCTION_ID, m_defaultContinuousRailJoinType, join);
  }
  void setFilletRadius(double radius) { put(m_filletRadius, radius); }
  void setTransitionType(RailTransitionOption::Enum transitionType) {
    set(FUNCTION_ID, m_transitionType, transitionType);
  }

  // -- Ends
  RailExtensionStyle::Enum getBeginningAttachment() const { return m_beginningAttachment; }
  RailExtensionStyle::Enum getEndAttachment() const { return m_endAttachment; }
  double getStartExtensionLength() const { return m_startExtensionLength; }
  double getEndExtensionLength() const { return m_endExtensionLength; }
  bool getPlusOneTreadDepth() const { return m_plusOneTreadDepth; }
  ElementId getBeginningTermination() const { return m_beginningTermination; }
  ElementId getEndTermination() const { return m_endTermination; }
  bool isValidTerminationSymbol(ElementId id) const;
  void setBeginningAttachment(RailExtensionStyle::Enum style) { set(FUNCTION_ID, m_beginningAttachment, style); }
  void setEndAttachment(RailExtensionStyle::Enum style) { set(FUNCTION_ID, m_endAttachment, style); }
  void setStartExtensionLength(double length) { set(FUNCTION_ID, m_startExtensionLength, length); }
  void setEndExtensionLength(double length) { set(FUNCTION_ID, m_endExtensionLength, length); }
  void setPlusOneTreadDepth(bool plus) { put(m_plusOneTreadDepth, plus); }
  void setBeginningTermination(ElementId id) { put(m_beginningTermination, id); }
  void setEndTermination(ElementId id) { put(m_endTermination, id); }

  // -- For the API
  bool isFilletJoinForAPI() const { return m_defaultContinuousRailJoinType == RailTypeDefaultJoinOption::Fillet; }
  double getFilletRadiusForAPI() const { return m_filletRadius; }
  double getHandClearanceForAPI() const { return getHandClearance(); }
  double getProjectionForAPI() const { return getProjection(); }
  ElementId getBeginningTerminationForAPI() const { return m_beginningTermination; }
  ElementId getEndTerminationForAPI() const { return m_endTermination; }
  void setFilletRadiusForAPI(double filletRadius);
  void setHandClearanceForAPI(double clearance);
  void setBeginningTerminationForAPI(ElementId termination);
  void setEndTerminationForAPI(ElementId termination);

  bool checkSanity() const { return true; }

  // -- What the host asks
  void propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int level) override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void addComputedDataParents_(Arr<Atom>& atoms) const override;
  void dumpElem(ADumpContext& context) const override;

  static const TypeProperties& propertyTable();

 protected:
  ContinuousRailType(const ControlledDocAccess& access, const Values& values);
  static void checkValues(const FunctionId& operation, const Values& values);
  // Has a project without a type of the kind make one, from the oldest rail profile or none.
  static void addDefaultType(ADocument& document, const TypeKind& kind,
                             const std::function<ContinuousRailType*(ElementId profileId)>& create);
  static double getWidthOfProfileSymbol(const ControlledDocAccess& access, ElementId id);  // 0 without one
  bool isSymbolOfOrNone(ElementId id, ElementId category) const;

  const TypeProperties& getProperties() const override { return propertyTable(); }
  const TypeKind& getKind() const override { return TypeKinds::continuousRail; }
  std::optional<Family> getFamily() const override { return std::nullopt; }
  // A derived type lists the rail's parameters in its own order.
  void listParams(Arr<ElementId>& ids) const override { ElementType::listParams(ids); }

 private:
  double getProfileWidth() const;
  void warnRailBeingSketched(RegenStepRepository& repository) const;  // stands with the steps of the rails
  void storeFilletRadius(double radius);
  void setProjection(double projection) { setOffset(projection - getProfileWidth() / 2); }
  void setTermination(const FunctionId& operation, ElementId& field, ElementId termination);

  double m_filletRadius = 0;
  double m_offset = 0;
  double m_startExtensionLength = 0, m_endExtensionLength = 0;
  ElementId m_profileId;
  ElementId m_beginningTermination, m_endTermination;
  ElementId m_materialId;
  RailExtensionStyle::Enum m_beginningAttachment = RailExtensionStyle::None;
  RailExtensionStyle::Enum m_endAttachment = RailExtensionStyle::None;
  RailTransitionOption::Enum m_transitionType = RailTransitionOption::Gooseneck;
  RailTypeDefaultJoinOption::Enum m_defaultContinuousRailJoinType = RailTypeDefaultJoinOption::Miter;
  bool m_plusOneTreadDepth = false;
};
