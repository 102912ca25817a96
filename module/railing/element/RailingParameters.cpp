#include "Tarvek/DebugLog.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/ParamTable.h"
#include "TolvaneDB/SymbolIdMgrTable.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Level.h"
#include "Velkin/Sketch.h"
#include "frame/BuiltInParameters.h"
#include "frame/TypeKind.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingLength.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/StairsRailingAttr.h"

namespace {

const ParamTableInit railingParameters([](ParamTable& table) {
  auto baseLevel = makeOwner<ParamDefLevel>(ElementId(RailingParameter::baseLevel));
  baseLevel->setNoneChoice({"", -1});
  table.addParam(std::move(baseLevel));
  table.add<ParamDefValue>(RailingParameter::baseOffset, SpecTypeId::Length, AllowedValues::Any);
  table.add<ParamDefValue>(RailingParameter::placementOffset, SpecTypeId::Length, AllowedValues::Any);
});

const SymbolIdMgrTableInit railingTypes(TypeKinds::railing.group, "StairsRailingAttr", {"IDS_FLOOR_RAILING", 38810},
                                        StairsRailingAttr::s_GetARunTimeClass());

}  // namespace

void BaseRailing::listParams(Arr<ElementId>& ids) const {
  Element::listParams(ids);
  Arr<ElementId> leading{ElementId(RailingParameter::length)};
  HeightHelper::FactorySlot::createHelper(this)->listParams(leading);
  for (ElementId id : leading) std::erase(ids, id);
  ids.insert(ids.begin(), leading.begin(), leading.end());
  if (!isDummy()) ids.append(ElementId(RailingParameter::placementOffset));
}

double BaseRailing::getLength() const {
  if (const BaseRailingSym* symbol = getBaseRailingSym(); symbol && symbol->getApproxLength() >= 0)
    return symbol->getApproxLength();
  if (isStairsOrRampHost(*RailingHostHelper::create(this)) && !is91Railing() && !isNew2013Railing() && !is9XRailing())
    return computeRailingLengthAlongStairs(*this);
  const Sketch* sketch = getSketch();
  if (!sketch || sketch->isBeingEdited()) return 0;
  double length = 0;
  for (ElementId id : sketch->getAllElements())
    if (const CurveElem* element = sketch->getCurveElem(id); element && element->getGeomCurve())
      length += element->getGeomCurve()->exactLengthSlowlyComputed();
  return length;
}

Owner<ParameterValue> BaseRailing::getParameterValueImpl(ElementId id) const {
  switch (id.asInteger64()) {
    case RailingParameter::length:
      return makeOwner<DoubleParameterValue>(getLength());
    case RailingParameter::baseLevel:
      return makeOwner<ElementIdParameterValue>(railingHasHost() ? invalidElementId : getAssocLevelId());
    case RailingParameter::placementOffset:
      return makeOwner<DoubleParameterValue>(m_placementOffset);
    default:
      return Element::getParameterValueImpl(id);
  }
}

Err BaseRailing::setParameterValueImpl(ElementId id, const ParameterValue& value) {
  catchUpWithStoreys();
  switch (id.asInteger64()) {
    case RailingParameter::baseLevel:
      setAssocLevelId(value.asElementId());
      markAtomTouched(AtomKind::parameter, id);
      return ErrCode::ok;
    case RailingParameter::placementOffset:
      setField(m_placementOffset, value.asDouble(), AtomKind::parameter, id.asInteger64());
      return ErrCode::ok;
    default:
      return Element::setParameterValueImpl(id, value);
  }
}

bool BaseRailing::isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                            Owner<FailureMessage>* failure) const {
  if (id == ElementId(RailingParameter::baseLevel) && value.isElementId() && !getOther<Level>(value.asElementId()))
    return false;
  return Element::isValidParameterValueImpl(id, value, failure);
}

bool BaseRailing::isParameterModifiableImpl(ElementId id) const {
  switch (id.asInteger64()) {
    case RailingParameter::length:
      return false;
    case RailingParameter::baseLevel:
      return !railingHasHost();
    case RailingParameter::baseOffset:
      return !isStairsOrRampHost(*RailingHostHelper::create(this));
    default:
      return Element::isParameterModifiableImpl(id);
  }
}

// -- Type

bool BaseRailing::isValidTypeImpl(const ARuntimeClass* type) const {
  const bool takesAny = m_version <= 0 && !isStairsOrRampHost(*RailingHostHelper::create(this));
  return takesAny ? railingSymbolTest(type) : stairsRailingSymbolTest(type);
}

// Older generators know no railing systems.
Err BaseRailing::changeTypeIdImpl(ElementId id, ElementId*, bool) {
  if (id == getTypeId()) return ErrCode::ok;
  catchUpWithStoreys();
  setBaseRailingAttrId(id);
  const BaseRailingAttr* type = getBaseRailingAttr();
  if (type && type->isNew2013RailingType() && !is9XRailing()) setBaseRailingVersion(8);
  return ErrCode::ok;
}
