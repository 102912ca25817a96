#pragma once
#include "Tarvek/ParamSet.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "frame/StairsEnumerations.h"
#include "frame/TypeWithProperties.h"

class LeaderStyle;
struct ClassUpgradeContext;

// How the walking line of a stairs is drawn in plan. Lengths are in feet on paper.
class StairsPathType : public TypeWithProperties {
  RUNTIME_CLASS(StairsPathType, ElementType)
 public:
  StairsPathType() = default;  // for loading
  StairsPathType(const ControlledDocAccess& access, StairsPathDirection::Enum direction);
  static StairsPathType* create(ADocument* document, StairsPathDirection::Enum direction);
  // One of each direction, when the document has none.
  static void addDefaultStairsPathTypes(ADocument* document);
  // One with small letters, best in the stock font; else the default text type.
  static ElementId findDefaultTextTypeId(const ADocument* document);

  // -- Direction. An automatic path points down where the stairs is seen from above.
  StairsPathDirection::Enum getStairsPathDirection() const { return m_stairsPathDirection; }
  bool isFixedUpDirection() const { return m_stairsPathDirection == StairsPathDirection::AlwaysUp; }
  bool isAutomaticUpOrDownDirection() const { return !isFixedUpDirection(); }
  void setStairsPathDirection(StairsPathDirection::Enum stairsPathDirection);

  // -- Symbols and texts; each id may be invalid
  ElementId getStartSymbolTypeId() const { return m_startSymbolTypeId; }
  ElementId getArrowheadTypeId() const { return m_arrowheadTypeId; }
  ElementId getTextTypeId() const { return m_textTypeId; }
  const LeaderStyle* getStartSymbolLeaderStyle() const;
  const LeaderStyle* getArrowheadLeaderStyle() const;
  bool isValidStartEndType(ElementId id) const;
  bool isArrowheadTypeAnArrow() const;
  bool getFullStepArrow() const { return m_fullStepArrow && isArrowheadTypeAnArrow(); }
  bool getShowArrowheadToCutMark() const { return m_showArrowheadToCutMark; }
  void setStartSymbolTypeId(ElementId startSymbolTypeId) { set(FUNCTION_ID, m_startSymbolTypeId, startSymbolTypeId); }
  void setArrowheadTypeId(ElementId arrowheadTypeId) { set(FUNCTION_ID, m_arrowheadTypeId, arrowheadTypeId); }
  void setTextTypeId(ElementId id) { put(m_textTypeId, id); }
  void setFullStepArrow(bool on) { put(m_fullStepArrow, on); }
  void setShowArrowheadToCutMark(bool on) { put(m_showArrowheadToCutMark, on); }

  // -- The line. The three flags can be set only for a path that always points up.
  bool getDrawForEachRun() const { return m_drawForEachRun; }  // landings then get no line
  bool getStartFromRiser() const { return m_startFromRiser; }
  bool getEndAtRiser() const { return m_endAtRiser; }
  LineShape::Enum getLineShapeAtCorner() const { return m_lineShapeAtCorner; }
  bool canSetLineShapeAtCorner() const { return isAutomaticUpOrDownDirection() || !m_drawForEachRun; }
  bool isLineShapeAtCornerEnabled() const { return true; }
  double getDistanceToCutMark() const { return m_distanceToCutMark; }
  void setDrawForEachRun(bool on) { set(FUNCTION_ID, m_drawForEachRun, on); }
  void setStartFromRiser(bool on) { set(FUNCTION_ID, m_startFromRiser, on); }
  void setEndAtRiser(bool on) { set(FUNCTION_ID, m_endAtRiser, on); }
  void setLineShapeAtCorner(LineShape::Enum shape) { set(FUNCTION_ID, m_lineShapeAtCorner, shape); }
  void setDistanceToCutMark(double distance) { set(FUNCTION_ID, m_distanceToCutMark, distance); }
  void setStartExtension(double startExtension) { set(FUNCTION_ID, m_startExtension, startExtension); }

  // -- What the host asks
  static ParamSetKey getParamSetKey_() { return {6, TypeKinds::stairsPath.category}; }
  void getAllAtoms(Arr<Atom>& atoms) const override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  int getCreateInstanceCommand(const ADocument* document, Owner<InstancePreparer>& preparer) const override;
  static const TypeProperties& propertyTable();

 protected:
  const TypeProperties& getProperties() const override { return propertyTable(); }
  const TypeKind& getKind() const override { return TypeKinds::stairsPath; }
  std::optional<Family> getFamily() const override;
  void listParams(Arr<ElementId>& ids) const override;

 private:
  void upgrade_m_showAllUpArrows_(const bool& showsAll, const ClassUpgradeContext&);

  ElementId m_startSymbolTypeId, m_arrowheadTypeId, m_textTypeId;
  LineShape::Enum m_lineShapeAtCorner = LineShape::Straight;
  bool m_drawForEachRun = true, m_showArrowheadToCutMark = true, m_startFromRiser = true, m_endAtRiser = true;
  double m_distanceToCutMark = 1.0 / 144, m_startExtension = 0;
  bool m_fullStepArrow = false;
  StairsPathDirection::Enum m_stairsPathDirection = StairsPathDirection::AutomaticUpDown;
};

// Prepares the command that places paths: they get the type, and the values of a path that they are to resemble.
class SIMPrepStairsPath : public InstancePreparer {
 public:
  static constexpr int command = 33010;
  explicit SIMPrepStairsPath(ElementId typeId, const Element* model = nullptr);
  void setSIMDef(SymbolIdMgr* defaults) const override;

 private:
  ParamSet m_values;
};
