#pragma once
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "Tarvek/ElementId.h"
#include "TolvaneDB/StyleSettings.h"

class ADocument;
class RegenGraph;

// The solids and graphics that a loaded document has yet to make. Elements that depend on each other in a circle, with
// all that hangs on them, are an island: a stairs with its railings and tags. The rest, such as levels and types, is
// the mainland, which reads no island and is built by the load.
//
// An island gets its quiet pass before anybody gets hold of one of its elements, and before anything changes that it
// could read. So no caller can tell it from one that the load has built.
class Islands {
 public:
  explicit Islands(ADocument& document) : m_document(document) {}

  // Divides the elements, all of which the graph has asked, and builds the mainland.
  void start(const RegenGraph& graph);
  int numUnbuilt() const { return m_numUnbuilt; }

  void beforeUseOf(ElementId id);
  void beforeChangeOf(ElementId id);  // of the mainland: all are built
  void buildAll();

  // While it lives nothing is built: for indexes, which ask all elements about their stored data.
  class Pause {
   public:
    explicit Pause(const ADocument& document);
    ~Pause() { --m_islands.m_numPauses; }
    Pause(const Pause&) = delete;

   private:
    Islands& m_islands;
  };

 private:
  static constexpr int mainland = -1;
  void build(int island);

  ADocument& m_document;
  std::unordered_map<std::int64_t, int> m_islandOf;  // by id, of the elements that were loaded
  std::vector<std::vector<ElementId>> m_members;     // rising; none once the island is built
  CategoryTable m_categoriesAtLoad;                  // its changes are not announced
  int m_numUnbuilt = 0, m_numPauses = 0, m_numBuilding = 0;
};
