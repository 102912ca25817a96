#include "TolvaneDB/NamingHelper.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"

REGISTERED_LIST(HelperFactorySlot<NamingHelper>)

bool ElementTypeNamingHelper::isNameUnique(const AString& name) const {
  const ADocument* document = m_type.getDocument();
  if (!document) return true;
  return std::none_of(document->typeIds().begin(), document->typeIds().end(), [&](ElementId id) {
    const Element& other = *document->getElement(id);
    return &other != &m_type && other.getCategoryId() == m_type.getCategoryId() &&
           other.getName().compareNoCase(name) == 0;
  });
}
