#include "TolvaneDB/NamingHelper.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ElementType.h"

REGISTERED_LIST(HelperFactorySlot<NamingHelper>)

bool ElementTypeNamingHelper::isNameUnique(const AString& name) const {
  const ADocument* document = m_type.getDocument();
  if (!document) return true;
  return std::ranges::none_of(document->typeIdsOf(m_type.getCategoryId()), [&](ElementId other) {
    return other != m_type.getId() && document->getElement(other)->getName().compareNoCase(name) == 0;
  });
}
