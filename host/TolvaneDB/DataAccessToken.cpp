/*
 * Finds the document of a data object through its owner element and passes announcements of
 * changes on to that owner; the helper gives the data objects inside an element tokens that point
 * straight at it.
 */
#include "TolvaneDB/DataAccessToken.h"

#include "Tarvek/Engine.h"

ADocument* DataAccessToken::getDocument() const {
  const Element* owner = getOwnerElement();
  return owner ? owner->getDocAccess().getDocument() : nullptr;
}

void DataAccessToken::preTouchElement() const {
  if (Element* owner = getOwnerElement()) owner->preTouchElement();
}

void DataAccessToken::markAtomTouched(int kind) const {
  if (Element* owner = getOwnerElement()) owner->markAtomTouched(kind);
}

void DataAccessTokenHelper::handOutTokens(Element& owner) const {
  visitValues(owner, m_record, [&](void* object) {
    m_cast(object)->_setDataAccessToken(DataAccessToken(&owner));
    return false;
  });
}
