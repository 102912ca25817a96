// The parameters of a support.
#include "Tarvek/Checks.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/ParamTable.h"
#include "frame/BuiltInParameters.h"
#include "frame/PartSettings.h"
#include "stairs/element/StairsType.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"

static const ParamTableInit supportParameters([](ParamTable& table) {
  table.add<ParamDefValue>(SupportParameter::horizontalOffset, SpecTypeId::Length, AllowedValues::Any);
  table.add<ParamDefValue>(SupportParameter::verticalOffset, SpecTypeId::Length, AllowedValues::Any);
  table.addChoices<StairsSupportEndCondition>(SupportParameter::lowerEndCut);
  table.addChoices<StairsSupportEndCondition>(SupportParameter::upperEndCut);
  table.addChoices<StairsSupportTrim>(SupportParameter::trimAtUpper);
  table.add<ParamDefYesNo>(SupportParameter::typeOverridden);
  table.addChoices<StairsLandingSupportType>(SupportParameter::landingSupportType);
});

double StairsSupport::getHorizontalOffset() const {
  if (m_isTypeOverridden) return m_horizontalOffset;
  const int side = getSideIdxFromUserPerspective();
  const StairsType* type = side == 0 || side == 1 ? getHostComponent()->getStairsType() : nullptr;
  return !type ? 0 : side == 0 ? type->getLeftSupportLateralOffset() : type->getRightSupportLateralOffset();
}

void StairsSupport::setHorizontalOffset(double offset) {
  checks(FUNCTION_ID).finite(offset, "offset");
  setField(m_horizontalOffset, offset, AtomKind::parameter, SupportParameter::horizontalOffset);
}

void StairsSupport::setVerticalOffset(double offset) {
  checks(FUNCTION_ID).finite(offset, "offset");
  setField(m_verticalOffset, offset, AtomKind::parameter, SupportParameter::verticalOffset);
}

void StairsSupport::setLowerEndCut(EndCondition cut) {
  checks(FUNCTION_ID).inEnum<StairsSupportEndCondition>(cut, "lowerEndCut");
  setField(m_lowerEndCut, cut, AtomKind::parameter, SupportParameter::lowerEndCut);
}

void StairsSupport::setUpperEndCut(EndCondition cut) {
  checks(FUNCTION_ID).inEnum<StairsSupportEndCondition>(cut, "upperEndCut");
  setField(m_upperEndCut, cut, AtomKind::parameter, SupportParameter::upperEndCut);
}

void StairsSupport::setTrimSupportAtUpper(StairsSupportTrim::Enum trim) {
  checks(FUNCTION_ID).inEnum<StairsSupportTrim>(trim, "trimSupportAtUpper");
  setField(m_trimSupportAtUpper, trim, AtomKind::parameter, SupportParameter::trimAtUpper);
}

void StairsSupport::setLandingSupportType(StairsLandingSupportType::Enum role) {
  checks(FUNCTION_ID).inEnum<StairsLandingSupportType>(role, "landingSupportType");
  setField(m_landingSupportType, role, AtomKind::parameter, SupportParameter::landingSupportType);
}

void StairsSupport::setIsTypeOverridden(bool overridden) {
  setField(m_isTypeOverridden, overridden, AtomKind::parameter, SupportParameter::typeOverridden);
}

PartSettings StairsSupport::getSettings() const {
  PartSettings settings(*this, m_isTypeOverridden ? m_typeId : invalidElementId);
  const StairsSupport untouched;
  for (const std::int64_t id :
       {SupportParameter::verticalOffset, SupportParameter::lowerEndCut, SupportParameter::upperEndCut,
        SupportParameter::trimAtUpper, SupportParameter::landingSupportType})
    if (const auto value = getParameterValue(ElementId(id));
        !value->isEqual(*untouched.getParameterValue(ElementId(id))))
      settings.m_parameters.add(ElementId(id), *value);
  if (m_isTypeOverridden)
    settings.m_parameters.add(ElementId(SupportParameter::horizontalOffset), DoubleParameterValue(m_horizontalOffset));
  return settings;
}

void StairsSupport::takeSettings(const PartSettings& settings) {
  setIsTypeOverridden(settings.m_typeId.isValid());
  settings.giveTo(*this);
}

void StairsSupport::listParams(Arr<ElementId>& ids) const {
  for (const std::int64_t id :
       {SupportParameter::lowerEndCut, SupportParameter::upperEndCut, SupportParameter::trimAtUpper})
    ids.append(ElementId(id));
  Element::listParams(ids);
}

Owner<ParameterValue> StairsSupport::getParameterValueImpl(ElementId id) const {
  const auto number = [](int value) { return makeOwner<IntegerParameterValue>(value); };
  switch (id.asInteger64()) {
    case SupportParameter::horizontalOffset:
      return makeOwner<DoubleParameterValue>(getHorizontalOffset());
    case SupportParameter::verticalOffset:
      return makeOwner<DoubleParameterValue>(m_verticalOffset);
    case SupportParameter::lowerEndCut:
      return number(m_lowerEndCut);
    case SupportParameter::upperEndCut:
      return number(m_upperEndCut);
    case SupportParameter::trimAtUpper:
      return number(m_trimSupportAtUpper);
    case SupportParameter::typeOverridden:
      return number(m_isTypeOverridden);
    case SupportParameter::landingSupportType:
      return number(m_landingSupportType);
    default:
      return Element::getParameterValueImpl(id);
  }
}

Err StairsSupport::setParameterValueImpl(ElementId id, const ParameterValue& value) {
  const std::int64_t which = id.asInteger64();
  if (!(which == SupportParameter::horizontalOffset || which == SupportParameter::verticalOffset ? value.isDouble()
                                                                                                 : value.isInteger()))
    return Element::setParameterValueImpl(id, value);
  switch (which) {
    case SupportParameter::horizontalOffset:
      setHorizontalOffset(value.asDouble());
      break;
    case SupportParameter::verticalOffset:
      setVerticalOffset(value.asDouble());
      break;
    case SupportParameter::lowerEndCut:
      setLowerEndCut(static_cast<EndCondition>(value.asInteger()));
      break;
    case SupportParameter::upperEndCut:
      setUpperEndCut(static_cast<EndCondition>(value.asInteger()));
      break;
    case SupportParameter::trimAtUpper:
      setTrimSupportAtUpper(static_cast<StairsSupportTrim::Enum>(value.asInteger()));
      break;
    case SupportParameter::typeOverridden:
      setIsTypeOverridden(value.asInteger() != 0);
      break;
    case SupportParameter::landingSupportType:
      setLandingSupportType(static_cast<StairsLandingSupportType::Enum>(value.asInteger()));
      break;
    default:
      return Element::setParameterValueImpl(id, value);
  }
  return ErrCode::ok;
}

bool StairsSupport::isParameterModifiableImpl(ElementId id) const {
  switch (id.asInteger64()) {
    case SupportParameter::horizontalOffset:
    case SupportParameter::verticalOffset:
      return isSideSupport();
    case SupportParameter::lowerEndCut:
      return !getSupportJoinEndGStep(0);
    case SupportParameter::upperEndCut:
      return !getSupportJoinEndGStep(1);
    case SupportParameter::trimAtUpper:
      return !isLandingSupport() && !getJoinedSupportAtEndRegardlessOfShortness(1);
    case SupportParameter::typeOverridden:
      return !getOther<StairsRun>(m_hostCompId);
    case SupportParameter::landingSupportType:
      return !m_isTypeOverridden;
    case ElementParameter::phaseCreated:
    case ElementParameter::phaseDemolished:
      return false;
    default:
      return Element::isParameterModifiableImpl(id);
  }
}
