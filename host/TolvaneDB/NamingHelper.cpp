#include "TolvaneDB/NamingHelper.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ElementType.h"

REGISTERED_LIST(HelperFactorySlot<NamingHelper>)

bool ElementTypeNamingHelper::isNameUnique(const AString& name) const {
  const ADocument* document = m_type.getDocument();
  if (!document) return true;
  return std::ranges::none_of(document->all<ElementType>(), [&](const ElementType* other) {
    return other != &m_type && other->getCategoryId() == m_type.getCategoryId() &&
           other->getName().compareNoCase(name) == 0;
  });
}
