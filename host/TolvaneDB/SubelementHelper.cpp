/*
 * Stores parameter values for single parts of an element and translates between part keys and
 * picks. The values lie in a cell on the element, one ParamSet per key, so they outlast the
 * helper, which holds just a reference to the element. Reads go through valuesOf and leave the
 * element as it is; writes go through cellForWrite and then touch the parameter's atom.
 */
#include "TolvaneDB/SubelementHelper.h"

#include "Lumora/Pick.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/ParamSet.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/Element.h"

REGISTERED_LIST(HelperFactorySlot<SubelementHelper>)

namespace {

// The values of the parts of an element.
class SubelementParameters : public Cell {
  RUNTIME_CLASS(SubelementParameters, Cell)
 public:
  crs::Map<int, ParamSet> values;  // by key
};

const ParamSet* valuesOf(const Element& element, int key) {
  const auto* cell = element.getCell<SubelementParameters>();
  return cell ? cell->values.lookup(key) : nullptr;
}

// Adds the cell at the first write. Callers check first that there is something to change, since
// the call alone can give the element a new cell.
SubelementParameters& cellForWrite(Element& element) {
  if (!element.getCell<SubelementParameters>()) element.addCell(makeOwner<SubelementParameters>());
  return *element.getCellForWrite<SubelementParameters>();
}

}  // namespace

RUNTIME_CLASS_IMPL(SubelementParameters, 1, makeADDEntry("values", &Self::values))

bool SubelementHelper::hasSubelement(int key) const {
  const Arr<int> keys = getSubelementKeys();
  return std::find(keys.begin(), keys.end(), key) != keys.end();
}

Owner<Pick> SubelementHelper::getPickForSubelementKey(int key) const {
  if (!hasSubelement(key)) return {};
  auto pick = makeOwner<Pick>(m_element.getId());
  pick->pushTag(key);
  pick->setSubelement(key);
  return pick;
}

int SubelementHelper::getSubelementKeyFromPick(const Pick* pick) const {
  // A pick counts only with a single entry that carries a single tag, the form that
  // getPickForSubelementKey builds. The tag must also be a key that exists now.
  if (!pick || !pick->isSubPick() || pick->getEntries().size() != 1 || pick->first()->getTags().size() != 1) return -1;
  const int key = pick->first()->getTag();
  return hasSubelement(key) ? key : -1;
}

Owner<ParameterValue> SubelementHelper::getParameterValue(int key, ElementId parameter) const {
  const ParamSet* values = valuesOf(m_element, key);
  const ParameterValue* value = values ? values->get(parameter) : nullptr;
  return value ? makeOwner<ParameterValue>(*value) : Owner<ParameterValue>();
}

Err SubelementHelper::setParameterValue(int key, ElementId parameter, const ParameterValue& value) {
  const ParamSet* values = valuesOf(m_element, key);
  // An equal value returns before the write, so it neither creates a cell nor touches the atom.
  if (const ParameterValue* old = values ? values->get(parameter) : nullptr; old && old->isEqual(value))
    return ErrCode::ok;
  cellForWrite(m_element).values[key].add(parameter, value);
  // The atom names the parameter and not the key, so a change in one part looks the same as in
  // another.
  m_element.markAtomTouched(AtomKind::parameter, parameter);
  return ErrCode::ok;
}

void SubelementHelper::removeParameterValue(int key, ElementId parameter) {
  const ParamSet* values = valuesOf(m_element, key);
  // Without this test, removing a missing value would create a cell and an empty set for the key.
  if (!values || !values->get(parameter)) return;
  cellForWrite(m_element).values[key].remove(parameter);
  m_element.markAtomTouched(AtomKind::parameter, parameter);
}

void SubelementHelper::removeAllParameterValues(int key) {
  Arr<ElementId> parameters;
  // The ids are collected first because removeParameterValue changes the set they come from. The
  // qualified call passes over overrides, so just the values stored here are listed.
  SubelementHelper::listParams(key, parameters);
  for (ElementId parameter : parameters) removeParameterValue(key, parameter);
}

void SubelementHelper::listParams(int key, Arr<ElementId>& parameters) const {
  if (const ParamSet* values = valuesOf(m_element, key))
    for (ElementId id : values->getIds()) parameters.append(id);
}

ElementId SubelementHelper::getSubelementCategoryId(int) const { return m_element.getCategoryId(); }
ElementId SubelementHelper::getTypeId(int) const { return m_element.getTypeId(); }

Err SubelementHelper::changeTypeId(int key, ElementId typeId, ElementId* newElementId) {
  const Element* type = m_element.getOtherElement(typeId);
  // The base isValidTypeImpl refuses each type, so a class must override it as well as
  // changeTypeIdImpl.
  if (!type || !hasSubelement(key) || !isValidTypeImpl(key, *type)) return ErrCode::failed;
  return changeTypeIdImpl(key, typeId, newElementId);
}
