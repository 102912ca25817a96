#pragma once

#include "frame/BuiltInParameters.h"
#include "legacy/stairs/LegacyTypeBase.h"

struct ClassUpgradeContext;

// The type of older stairs. Lengths are in feet.
class StairsAttributes : public LegacyTypeBase {
  RUNTIME_CLASS(StairsAttributes, ElementType)
 public:
  static constexpr int currentVersion = 4;
  enum RiserKind { NoRisers = 0, StraightRisers = 1, SlantedRisers = 2 };
  enum StringerType { NoStringer = 0, ClosedStringer = 1, OpenStringer = 2 };
  struct Values {
    double minTreadDepth = 0;
    ElementId treadFrontProfileId;
    double nosingLength = 0;
    ElementId treadMaterialId;
    int riserType = StraightRisers;
    double maxRiserHeight = 0;
    ElementId riserMaterialId;
    int stringersPosition = 1;
    bool openSideStringers = false;
    double stringerOffset = 0, stringerThickness = 0, stringerHeight = 0, stringerCarriage = 0;
    ElementId stringerMaterialId;
    bool cutlineJagged = true;
  };

  StairsAttributes() = default;  // for loading
  StairsAttributes(const ControlledDocAccess& access, const Values& values);

  LEGACY_TYPE_PARAMETER(MinTreadDepth, StairsParameter::minTreadDepth, double)
  LEGACY_TYPE_PARAMETER(MaxRiserHeight, StairsParameter::maxRiserHeight, double)
  LEGACY_TYPE_PARAMETER(TreadThickness, LegacyTypeParameter::treadThickness, double)
  LEGACY_TYPE_PARAMETER(TreadFrontProfileId, -1007240, ElementId)
  LEGACY_TYPE_PARAMETER(NosingLength, -1007241, double)
  LEGACY_TYPE_PARAMETER(NosingPlacement, -1007263, int)  // in front; 1: also left, 2: also right, 3: both
  LEGACY_TYPE_PARAMETER(TreadMaterialId, -1007242, ElementId)
  LEGACY_TYPE_PARAMETER(RiserType, -1007243, int)  // a RiserKind
  LEGACY_TYPE_PARAMETER(RisersPresent, -1007208, bool)
  LEGACY_TYPE_PARAMETER(RiserAngle, -1007212, double)
  LEGACY_TYPE_PARAMETER(RiserThickness, -1007261, double)
  LEGACY_TYPE_PARAMETER(RiserTreadConnectionType, -1007262, int)  // which is extended: 0 the riser, 1 the tread
  LEGACY_TYPE_PARAMETER(RiserMaterialId, -1007244, ElementId)
  LEGACY_TYPE_PARAMETER(HasFirstRiser, -1007257, bool)
  LEGACY_TYPE_PARAMETER(HasLastRiser, -1007258, bool)
  LEGACY_TYPE_PARAMETER(AllStringersPosition, -1007234, int)  // see getStringerPosition
  LEGACY_TYPE_PARAMETER(OpenSideStringers, -1007236, int)
  LEGACY_TYPE_PARAMETER(LeftSideStringerType, -1007264, int)
  LEGACY_TYPE_PARAMETER(RightSideStringerType, -1007265, int)
  LEGACY_TYPE_PARAMETER(NumMidStringers, -1007260, int)
  LEGACY_TYPE_PARAMETER(StringerOffset, -1007238, double)
  LEGACY_TYPE_PARAMETER(StringerThickness, -1007210, double)
  LEGACY_TYPE_PARAMETER(StringerHeight, -1007209, double)
  LEGACY_TYPE_PARAMETER(StringerCarriage, -1007237, double)
  LEGACY_TYPE_PARAMETER(StringerMaterialId, -1007239, ElementId)
  LEGACY_TYPE_PARAMETER(LandingCarriage, -1007267, double)
  LEGACY_TYPE_PARAMETER(LandingsOverlap, -1007266, double)
  LEGACY_TYPE_PARAMETER(MonolithicStairs, -1007255, bool)
  LEGACY_TYPE_PARAMETER(StairsBottomSurfaceType, -1007256, int)  // 0 stepped, 1 smooth
  LEGACY_TYPE_PARAMETER(BodyMaterialId, -1007268, ElementId)
  LEGACY_TYPE_PARAMETER(BottomCutPlaneOffset, -1007259, double)
  LEGACY_TYPE_PARAMETER(TrimAtTop, -1007277, int)  // 0 not, 1 to the level, 2 to the landing
  LEGACY_TYPE_PARAMETER(CutlineJagged, -1007245, bool)
  LEGACY_TYPE_PARAMETER(UseStairsCalculator, StairsParameter::useCalculator, bool)
  LEGACY_TYPE_PARAMETER(CalcRuleTargetResult, -1007251, double)
  LEGACY_TYPE_PARAMETER(CalcRuleMaxResult, -1007253, double)
  LEGACY_TYPE_PARAMETER(CalcRuleMinResult, -1007252, double)
  LEGACY_TYPE_PARAMETER(CalcRuleRiserMultiplier, -1007248, int)
  LEGACY_TYPE_PARAMETER(CalcRuleTreadMultiplier, -1007249, int)
  LEGACY_TYPE_PARAMETER(TextFont, -1007269, AString)
  LEGACY_TYPE_PARAMETER(TextSize, -1007270, double)

  // -- What follows from the parameters
  bool startWithTread() const { return !getHasFirstRiser(); }
  bool endWithTread() const { return !getHasLastRiser(); }
  bool isMonolithicStairs() const { return getMonolithicStairs(); }
  bool leftBoundaryHasNosing() const { return getNosingPlacement() == 1 || getNosingPlacement() == 3; }
  bool rightBoundaryHasNosing() const { return getNosingPlacement() == 2 || getNosingPlacement() == 3; }
  bool shouldExtendTreadUnderRiser() const { return getRiserTreadConnectionType() == 1; }
  bool allowHelicalBottom() const { return getStairsBottomSurfaceType() != 0; }
  bool useStairCalc() const { return m_useStairCalc; }
  double riserThickness() const { return getRiserThickness(); }
  double getRunCarriageHeight() const { return getStringerCarriage(); }
  ElementId getFillerMaterialId() const { return getBodyMaterialId(); }
  bool hasAnyStringers() const;
  // 0 none, 1 left and right, 2 left, 3 middle, 4 right, 5 left and middle, 6 middle and right, 7 all.
  int getStringerPosition() const;
  struct StringerSides {
    bool left = false, middle = false, right = false;
    bool operator==(const StringerSides&) const = default;
  };
  static StringerSides getStringerSides(int position);
  double getDefaultLandingCarriage() const;
  double getDefaultLandingsOverlap() const { return getStringerCarriage() / 2; }
  double getLandingCarriageHeight() const;

  static const TypeProperties& propertyTable();

  // 0, 1 or 4: which parameters the type shows, and by which rules its stairs are built.
  int getAttrVersion() const { return m_stairsAttrVersion; }
  void setAttrVersion(int version) { changeField(m_stairsAttrVersion, version); }
  Owner<ElementType> createIdenticalSymbol() const override;  // of the current version
  Owner<ElementType> createIdenticalSymbolNoVersion() const { return ElementType::createIdenticalSymbol(); }

  bool allowMirrorOrRotateZforInstance() const override { return false; }
  int getCreateInstanceCommand(const ADocument* document, Owner<InstancePreparer>& preparer) const override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void getAllPrimaryIds(ElementIdSet& ids) const override;

 protected:
  const TypeProperties& getProperties() const override { return propertyTable(); }
  const TypeKind& getKind() const override { return TypeKinds::legacyStairs; }
  std::optional<Family> getFamily() const override;
  const LinkedParameters& getLinkedParameters() const override;
  Err setParameterValueImpl(ElementId id, const ParameterValue& value) override;
  bool isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                 Owner<FailureMessage>* failure) const override;

 private:
  void addSideAndBodyParameters(double riserThickness);
  void setSidesOfPosition(int position);
  void dropRiserThickness();

  void upgradeTo(int classVersion);
  bool clearBadCalculationRule();
  void setUsualCalculationRule();
  template <int classVersion>
  void upgrade_() {
    upgradeTo(classVersion);
  }
  template <std::int64_t id, class Stored>
  void enterRetired(const Stored& value, const ClassUpgradeContext&) {
    addParamInt(ElementId(id), value);
  }
  void upgrade_m_risersPresent_(const bool& present, const ClassUpgradeContext&) { setRisersPresent(present); }
  void upgrade_m_useNewRiserAngleDef_(const bool& isNew, const ClassUpgradeContext&) { m_stairsAttrVersion = isNew; }

  double m_calcMax = 0, m_calcMin = 0, m_eqResult = 0;
  int m_riserMult = 0, m_treadMult = 0;
  int m_stairsAttrVersion = 0;
  bool m_useStairCalc = false;
  char m_dummy = 0;
};

inline bool stairsSymbolTest(const ARuntimeClass* record) {
  return record && record->isKindOf(StairsAttributes::s_GetARunTimeClass());
}
