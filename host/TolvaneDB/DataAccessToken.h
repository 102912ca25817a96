#pragma once
#include "TolvaneDB/Element.h"

// Leads from a data object to the element that owns it, directly or through the token of the data object above it.
// Without an owner nothing is found, announced or touched.
class DataAccessToken {
 public:
  DataAccessToken() = default;
  explicit DataAccessToken(Element* owner) : m_element(owner) {}
  // The parent is referred to by address.
  explicit DataAccessToken(const DataAccessToken* parent) : m_parent(parent) {}

  Element* getOwnerElement() const { return m_parent ? m_parent->getOwnerElement() : m_element; }
  // Also while the owner is being made for a document.
  ADocument* getDocument() const;
  void preTouchElement() const;
  void markAtomTouched(int kind) const;

 private:
  Element* m_element = nullptr;
  const DataAccessToken* m_parent = nullptr;
};

// Base of the objects that an element holds by Owner and whose setters announce their changes themselves. Whoever takes
// one over gives it its token. A copy starts without one, and an assignment keeps it.
class DataObject : public ReferenceableClass {
 public:
  void _setDataAccessToken(const DataAccessToken& token) { m_token = token; }
  DataAccessToken _generateDataAccessTokenForChild() const { return DataAccessToken(&m_token); }

 protected:
  DataObject() = default;
  DataObject(const DataObject&) {}
  DataObject& operator=(const DataObject&) { return *this; }

  const DataAccessToken& token() const { return m_token; }
  template <class T>
  T* getOwner() const {
    return as<T>(m_token.getOwnerElement());
  }
  // Gives the child its token and hands it on.
  template <class T>
  Owner<T> adopted(Owner<T> child) const {
    if (child) child->_setDataAccessToken(_generateDataAccessTokenForChild());
    return child;
  }

  // As those of Element.
  template <class T>
  bool changeField(T& field, const std::type_identity_t<T>& value) {
    if (detail::sameValue(field, value)) return false;
    m_token.preTouchElement();
    field = value;
    return true;
  }
  template <class T>
  void setField(T& field, const std::type_identity_t<T>& value, int atomKind) {
    if (changeField(field, value)) m_token.markAtomTouched(atomKind);
  }

 private:
  DataAccessToken m_token;
};

// Gives the data objects of one class their tokens after the fields of an element were replaced (load, clone,
// rollback), at whatever depth they lie. An element that owns any says so in its fieldsReplaced:
//   handOutDataAccessTokens<BalusterPattern, BalusterInfo>(*this);
class DataAccessTokenHelper {
 public:
  using Cast = DataObject* (*)(void* object);
  DataAccessTokenHelper(const ARuntimeClass* record, Cast cast) : m_record(record), m_cast(cast) {}
  void handOutTokens(Element& owner) const;

 private:
  const ARuntimeClass* m_record;
  Cast m_cast;
};

template <class... Data>
void handOutDataAccessTokens(Element& owner) {
  (DataAccessTokenHelper(Data::s_GetARunTimeClass(),
                         [](void* object) -> DataObject* { return static_cast<Data*>(object); })
       .handOutTokens(owner),
   ...);
}
