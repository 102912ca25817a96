#pragma once
#include "Tarvek/AObject.h"

class Element;

// The kinds of helpers that an element makes at the first request and then keeps.
enum class HelperKind { Move, Sketch, Paste, Regen, Partition, Leader, Family, Count };

// Answers questions of the host about one element; a class of elements has its own one where the usual answers do not
// do. Holds no data but the element:
//
//   MoveHelper* StairsRun::getMoveHelper() { return keepHelper<StairsRunMoveHelper>(); }
class ElementHelper : public AObject {
 public:
  explicit ElementHelper(Element* element) : m_element(element) {}
  Element* getElement() const { return m_element; }

 private:
  Element* m_element;
};
