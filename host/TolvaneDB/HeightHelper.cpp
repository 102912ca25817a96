/*
 * Reads and writes the base and top offsets of an element through the parameter ids that the
 * concrete helper names in getHeightParamInfo(). The flag isBase picks the end, and offsetId() is
 * the one place where it becomes an id.
 */
#include "TolvaneDB/HeightHelper.h"

#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/Element.h"

REGISTERED_LIST(HelperFactorySlot<HeightHelper>)

ElementId HeightHelper::offsetId(bool isBase) const {
  const HeightParamInfo info = getHeightParamInfo();
  return isBase ? info.baseOffset : info.topOffset;
}

double HeightHelper::getOffset(bool isBase) const {
  const Owner<ParameterValue> value = m_element.getParameterValue(offsetId(isBase));
  return value && value->isDouble() ? value->asDouble() : 0;
}

// An element without this offset accepts any value: the answer is ok and nothing is stored.
// Otherwise the existing parameter is set, and only the answer "missing" leads to a new one; other
// errors go back unchanged.
Err HeightHelper::setOffset(bool isBase, double offset) {
  const ElementId id = offsetId(isBase);
  if (id == invalidElementId) return ErrCode::ok;
  const Err err = m_element.setParameterValue(id, DoubleParameterValue(offset));
  if (err != ErrCode::missing) return err;
  m_element.addParamDouble(id, offset);
  return ErrCode::ok;
}

Atom HeightHelper::getOffsetAtom(bool isBase) const {
  return Atom(AtomKind::parameter, m_element.getId(), offsetId(isBase));
}

// Parameters that are there keep their value, so a second call changes nothing.
void HeightHelper::addOffsetParams() {
  for (bool isBase : {true, false})
    if (const ElementId id = offsetId(isBase); id != invalidElementId && !m_element.getParameterValue(id))
      m_element.addParamDouble(id, 0);
}

void HeightHelper::listParams(Arr<ElementId>& ids) const {
  const HeightParamInfo info = getHeightParamInfo();
  for (ElementId id : {info.baseLevel, info.baseOffset, info.topLevel, info.topOffset})
    if (id != invalidElementId) ids.append(id);
}

ElementId HeightHelper::getSketchLevelId() const { return m_element.getAssocLevelId(); }
