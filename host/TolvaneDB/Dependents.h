#pragma once
#include <set>
#include <unordered_map>
#include <vector>

#include "Tarvek/ElementId.h"

class ADocument;

// Finds the elements that may depend on another one, for deletion and copying. Between two searches only those elements
// are asked again that changed, or that named or looked up one that changed.
class Dependents {
 public:
  explicit Dependents(ADocument& document) : m_document(document) {}

  void onChanged(ElementId id);
  // In ascending order: all elements that name the given one in `addDeletionParents`, and some that only looked at it.
  std::vector<ElementId> findCandidates(ElementId id);

 private:
  void update();
  void ask(ElementId id);

  ADocument& m_document;
  std::unordered_map<std::int64_t, std::vector<ElementId>>
      m_mentioned;                                                   // by each element; empty until the first search
  std::unordered_map<std::int64_t, std::set<ElementId>> m_mentions;  // by id: who mentions it
  std::set<ElementId> m_changed;                                     // since the last search
};
