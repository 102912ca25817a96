#pragma once
#include "Lumora/Pick.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Deletion.h"
#include "TolvaneDB/ElementType.h"
#include "TolvaneDB/MoveElements.h"
#include "designs/building/Building.h"
#include "designs/changes/Changes.h"

// What most changes are made of.

class BaseRailing;

using MaybeChange = std::optional<Change>;

inline void refuseOn(Err error) {
  if (error != ErrCode::ok) throw RefusedDesign("it is refused");
}

// Null for a document without one.
template <class T>
T* lastOf(const ADocument& document) {
  const Arr<T*> all = document.all<T>();
  return all.count() ? all[all.count() - 1] : nullptr;
}

template <class T>
using WorkOn = std::function<void(T&)>;

template <class T>
MaybeChange change(const T* element, const WorkOn<T>& make, const WorkOn<T>& takeBack = {}) {
  if (!element) return {};
  const auto on = [id = element->getId()](const WorkOn<T>& work) {
    return [=](ADocument& document) {
      auto* found = document.get<T>(id);
      if (!found) throw RefusedDesign("it is gone");
      work(*found);
    };
  };
  return Change{on(make), takeBack ? on(takeBack) : Change::Work()};
}

inline MaybeChange onlyUndone(MaybeChange change) {
  if (change) change->takeBack = {};
  return change;
}

template <class T, class Value>
MaybeChange put(const T* element, Value (T::*get)() const, void (T::*set)(Value), std::type_identity_t<Value> value) {
  if (!element) return {};
  const Value old = (element->*get)();
  return change<T>(
      element, [=](T& it) { (it.*set)(value); }, [=](T& it) { (it.*set)(old); });
}

template <class T, class Value>
MaybeChange add(const T* element, Value (T::*get)() const, void (T::*set)(Value), std::type_identity_t<Value> more) {
  return element ? put(element, get, set, (element->*get)() + more) : MaybeChange();
}

template <class T>
MaybeChange toggle(const T* element, bool (T::*get)() const, void (T::*set)(bool)) {
  return element ? put(element, get, set, !(element->*get)()) : MaybeChange();
}

// In the place of the design.
inline XYZ findWayUp(const Design& design, const Flight& flight) {
  return design.place.trf().transformVector({std::cos(flight.heading), std::sin(flight.heading), 0});
}

// By which a flight, or what stands on its side, may reach farther; less than none beside a narrow well.
double findWidening(const Design& design);

// There and, by the opposite way, back.
inline MaybeChange shift(const XYZ& way, const std::function<void(ADocument& document, const Trf& motion)>& move) {
  return Change{[=](ADocument& document) { move(document, {.origin = way}); },
                [=](ADocument& document) { move(document, {.origin = -way}); }};
}

// A copy of its present one, which is then edited.
template <class Type>
void giveOwnType(Element& element, const WorkOn<Type>& edit) {
  ADocument& document = *element.getDocument();
  const auto& present = *document.get<ElementType>(element.getTypeId());
  auto* copy = document.get<ElementType>(document.addSymbol(present.createIdenticalSymbol()));
  copy->postDocAdd();
  edit(*as<Type>(copy));
  refuseOn(element.changeTypeId(copy->getId()));
}

template <class Type, class T>
MaybeChange exchangeType(const T* element, const WorkOn<Type>& edit) {
  if (!element) return {};
  const ElementId old = element->getTypeId();
  return change<T>(
      element, [=](T& it) { giveOwnType<Type>(it, edit); }, [=](T& it) { refuseOn(it.changeTypeId(old)); });
}

// One of its values in the property editor, by a tenth, one more or to another choice. Texts and ids stay. An element
// that is made anew now and then is looked for in another way than by its id.
using Finder = std::function<Element*(ADocument&)>;
MaybeChange changeAnyValue(const Element* element, int choice, const Finder& find = {});
template <class T>
MaybeChange changeValueOfType(const Situation& situation) {
  const auto* element = lastOf<T>(situation.document);
  return element ? changeAnyValue(element->getOtherElement(element->getTypeId()), situation.choice) : MaybeChange();
}

inline MaybeChange deleteIt(const Element* element) {
  if (!element) return {};
  return Change{[id = element->getId()](ADocument& its) {
                  if (!deletePicks(its, {Pick(id)})) throw RefusedDesign("it stays");
                },
                {}};
}

template <class T>
MaybeChange deleteLast(const Situation& situation) {
  return deleteIt(lastOf<T>(situation.document));
}

const BaseRailing* someRailing(const Situation& situation);  // on the lowest storey
