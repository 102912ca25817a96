#pragma once
#include <map>
#include <set>
#include <vector>

#include "Tarvek/ElementId.h"

class ADocument;

// The element types of a document by their category. Between two searches only the elements that changed are asked.
class TypesByCategory {
 public:
  explicit TypesByCategory(const ADocument& document) : m_document(document) {}

  void onChanged(ElementId id);
  std::vector<ElementId> find(ElementId category);  // in ascending order

 private:
  void ask(ElementId id);

  const ADocument& m_document;
  bool m_isFilled = false;  // from the first search on
  std::set<ElementId> m_changed;
  std::map<ElementId, ElementId> m_categoryOf;
  std::map<ElementId, std::set<ElementId>> m_typesOf;
};
