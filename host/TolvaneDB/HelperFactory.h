#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/Owner.h"
#include "Tarvek/Registered.h"
#include "Tarvek/RuntimeClass.h"
#include "TolvaneDB/Element.h"

// A helper kind is a class that answers questions about elements of many classes, such as HeightHelper. The module of
// an element class announces a factory for it:
//
//   struct HeightHelper {                                                   // header of the host
//     using FactorySlot = HelperFactorySlot<HeightHelper>;
//     virtual ~HeightHelper() = default;
//     ...
//   };
//   REGISTERED_LIST(HelperFactorySlot<HeightHelper>)                        // source of the host
//   static const HelperImpl::HelperFactory<StairsHeightHelper, HeightHelper::FactorySlot> slot(  // source of the
//   module
//       StairsElement::s_GetARunTimeClass());
template <class Helper>
class HelperFactorySlot : public Registered<HelperFactorySlot<Helper>> {
 public:
  using HelperType = Helper;
  using Make = Owner<Helper> (*)(Element&);

  HelperFactorySlot(const ARuntimeClass* elementClass, Make make) : m_class(elementClass), m_make(make) {}

  // A new helper, owned by the caller, from the factory of the nearest class; none for a null element or a class
  // without a factory.
  template <class AnyElement>
  static Owner<Helper> createHelper(AnyElement* element) {
    if (!element) return nullptr;
    for (const ARuntimeClass* record = element->getRuntimeClass_(); record; record = record->getBase())
      for (const HelperFactorySlot* slot : HelperFactorySlot::all())
        if (slot->m_class == record) return slot->m_make(const_cast<Element&>(static_cast<const Element&>(*element)));
    return nullptr;
  }

 private:
  const ARuntimeClass* m_class;
  Make m_make;
};

namespace HelperImpl {
// The slot of an implementation that is made from the element.
template <class Implementation, class Slot>
class HelperFactory : public Slot {
 public:
  explicit HelperFactory(const ARuntimeClass* elementClass)
      : Slot(elementClass,
             [](Element& element) -> Owner<typename Slot::HelperType> { return makeOwner<Implementation>(element); }) {}
};
}  // namespace HelperImpl
