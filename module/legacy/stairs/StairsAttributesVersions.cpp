// What a type of older stairs gains with each version of its class. Lengths are in feet, whatever the units.
#include "frame/BuiltInParameters.h"
#include "legacy/stairs/StairsAttributes.h"

void StairsAttributes::upgradeTo(int classVersion) {
  // Railings were once part of the type; their values only wait here until they are moved to the stairs.
  const auto enterLengths = [&](std::initializer_list<std::pair<int, double>> values) {
    for (const auto& [id, value] : values) addParamDouble(ElementId(id), value);
  };
  const auto enterNumbers = [&](std::initializer_list<std::pair<int, int>> values) {
    for (const auto& [id, value] : values) addParamInt(ElementId(id), value);
  };
  switch (classVersion) {
    case 1:
      setRisersPresent(true);
      return enterLengths({{StringerHeight, 1.25}, {StringerThickness, 1.0 / 6}, {TreadThickness, 0.25}});
    case 2:
      return setRiserAngle(0);
    case 3:
      enterLengths({{OlderRailingValues::height, 3.5},
                    {OlderRailingValues::railWidth, 0.25},
                    {OlderRailingValues::railThickness, 0.25}});
      return enterNumbers({{OlderRailingValues::leftBalusters, 1}});
    case 4:
      return enterNumbers({{OlderRailingValues::hasLeft, 1}, {OlderRailingValues::hasRight, 1}});
    case 5:
      enterLengths({{OlderRailingValues::thickness1, getStringerThickness()},
                    {OlderRailingValues::thickness2, getStringerThickness()},
                    {OlderRailingValues::balusterSpacing, 11.0 / 12}});
      enterLengths({{OlderRailingValues::offset2, 0},
                    {OlderRailingValues::offset1, 0},
                    {OlderRailingValues::offset4, 0},
                    {OlderRailingValues::offset3, 0},
                    {OlderRailingValues::offset5, 0.125}});
      return enterNumbers({{OlderRailingValues::rightBalusters, read<int>(OlderRailingValues::leftBalusters)},
                           {OlderRailingValues::balusterSpacingType, 0},
                           {OlderRailingValues::balustersPerTread, 1},
                           {OlderRailingValues::choice1, 0}});
    case 7:
      return enterNumbers({{AllStringersPosition, 1}});
    case 8:
      return enterNumbers({{OpenSideStringers, 0}});
    case 9:
      enterLengths({{StringerOffset, 0}, {StringerCarriage, 0.5}});
      return setStringerMaterialId(invalidElementId);
    case 10:
      setTreadFrontProfileId(invalidElementId);
      setNosingLength(0);
      setRiserType(0);
      setTreadMaterialId(invalidElementId);
      return setAttrVersion(0);
    case 11:
      return setRiserMaterialId(invalidElementId);
    case 12:
      return setRiserType(getRisersPresent() ? getRiserType() + 1 : 0);
    case 13:
      return setCutlineJagged(true);
    case 14:
      return setAttrVersion(1);
    case 15:
      if (!getParamStore().get(ElementId(MinTreadDepth))) setMinTreadDepth(11.0 / 12);
      if (!getParamStore().get(ElementId(MaxRiserHeight))) setMaxRiserHeight(7.0 / 12);
      return;
    case 16:
      clearBadCalculationRule();
      return setUsualCalculationRule();
    case 17:
      if (clearBadCalculationRule()) setUsualCalculationRule();
      return;
    case 18:
      return addSideAndBodyParameters(getStringerThickness() / 4);
    case 20:
      return setTrimAtTop(0);
    case 21:
      setParameterValue(ElementId(ElementParameter::typeFunction), IntegerParameterValue(0));
  }
}

bool StairsAttributes::clearBadCalculationRule() {
  const auto within = [](double value, double limit) { return std::abs(value) <= limit; };
  if (within(m_calcMax, 1e10) && within(m_calcMin, 1e10) && within(m_eqResult, 1e10) && within(m_riserMult, 1e6) &&
      within(m_treadMult, 1e6))
    return false;
  m_useStairCalc = false;
  m_calcMax = m_calcMin = m_eqResult = 0;
  m_riserMult = m_treadMult = 0;
  return true;
}

// Two risers and a tread, unless the type has a rule.
void StairsAttributes::setUsualCalculationRule() {
  if (m_useStairCalc || m_calcMax != 0 || m_calcMin != 0 || m_eqResult != 0 || m_riserMult || m_treadMult) return;
  const double risers = 2 * getMaxRiserHeight(), tread = getMinTreadDepth();
  setCalcRuleTargetResult(risers + tread);
  setCalcRuleMaxResult(risers + 1.5 * tread);
  setCalcRuleMinResult(risers + 0.5 * tread);
  setCalcRuleRiserMultiplier(2);
  setCalcRuleTreadMultiplier(1);
}
