/*
 * Lets an element type bear a name only if no other type of its category and runtime class has it.
 */
#include "TolvaneDB/NamingHelper.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ElementType.h"

REGISTERED_LIST(HelperFactorySlot<NamingHelper>)

static const HelperImpl::HelperFactory<ElementTypeNamingHelper, NamingHelper::FactorySlot> namingOfTypes(
    ElementType::s_GetARunTimeClass());

bool ElementTypeNamingHelper::isNameUnique(const AString& name) const {
  const ADocument* document = m_type.getDocument();
  // Outside a document there is nothing to clash with.
  if (!document) return true;
  // The type itself is skipped, so it may keep its own name.
  return std::ranges::none_of(document->typeIdsOf(m_type.getCategoryId()), [&](ElementId other) {
    const Element& type = *document->getElement(other);
    return &type != &m_type && type.getRuntimeClass_() == m_type.getRuntimeClass_() &&
           type.getName().compareNoCase(name) == 0;
  });
}
