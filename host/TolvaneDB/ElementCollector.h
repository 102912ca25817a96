#pragma once
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"

// Walks elements in ascending order of their ids, which are taken at the start; elements deleted meanwhile are skipped.
class FilteredElementIterator {
 public:
  FilteredElementIterator(const ADocument& document, std::vector<ElementId> ids)
      : m_document(document), m_ids(std::move(ids)) {
    skipDeleted();
  }
  bool isDone() const { return m_at == m_ids.size(); }
  Element* getCurrent() const { return isDone() ? nullptr : m_document.getElement(m_ids[m_at]); }
  void moveNext() {
    if (!isDone()) ++m_at;
    skipDeleted();
  }

 private:
  void skipDeleted() {
    while (!isDone() && !m_document.getElement(m_ids[m_at])) ++m_at;
  }
  const ADocument& m_document;
  std::vector<ElementId> m_ids;
  std::size_t m_at = 0;
};

class FilteredElementCollector {
 public:
  explicit FilteredElementCollector(const ADocument* document) : m_document(*document) {}
  FilteredElementCollector& ofClass(const ARuntimeClass* record) {
    return add([=](const Element& e) { return e.isKindOf(record); });
  }
  FilteredElementCollector& ofCategory(ElementId id) {
    return add([=](const Element& e) { return e.getCategoryId() == id; });
  }
  FilteredElementCollector& ownedByView(ElementId id) {
    return add([=](const Element& e) { return e.getOwnerDBViewId() == id; });
  }
  FilteredElementIterator getElementIterator() const {
    std::vector<ElementId> ids;
    for (const auto& [id, element] : m_document.elements())
      if (std::all_of(m_tests.begin(), m_tests.end(), [&](const auto& test) { return test(*element); }))
        ids.push_back(id);
    return {m_document, std::move(ids)};
  }

 private:
  using Test = std::function<bool(const Element&)>;
  FilteredElementCollector& add(Test test) {
    m_tests.push_back(std::move(test));
    return *this;
  }
  const ADocument& m_document;
  std::vector<Test> m_tests;
};
