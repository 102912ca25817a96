/*
 * Gives a type created with document access its common parameters, and ties its name to a
 * parameter.
 */
#include "TolvaneDB/ElementType.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/ADumpContext.h"
#include "Tarvek/ParameterValue.h"

namespace {
// Parameters that stand in the store of every type from the start.
constexpr std::int64_t commonIds[] = {-1001006, -1001405, -1010103, -1010104, -1010105, -1001205,
                                      -1010108, -1010109, -1002500, -1002501, -1140422};
constexpr std::int64_t typeNameParameter = -1002001;
}  // namespace

RUNTIME_CLASS_IMPL(ElementType, 1, makeADDEntry("m_name", &Self::m_name))

ElementType::ElementType(const ControlledDocAccess& access) : Element(access) {
  // Each starts as an empty text, so the entry exists before a value is set.
  for (std::int64_t id : commonIds) addParamAString(ElementId(id), {});
}

// The change is reported under the name parameter, which a plain assignment to the field would not
// do.
void ElementType::setName(const AString& name) { setField(m_name, name, AtomKind::parameter, typeNameParameter); }

Owner<ElementType> ElementType::createIdenticalSymbol() const { return cloneAs<ElementType>(*this); }

void ElementType::dumpElem(ADumpContext& context) const {
  context.print("%s %I64d \"%s\"\n", getRuntimeClass_()->getClassName(), getId(), m_name);
}
