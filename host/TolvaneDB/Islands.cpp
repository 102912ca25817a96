/*
 * Splits the elements of a loaded document into those that can be built in order of dependency and
 * those tied up with a circle, and builds the latter on demand. start() lists who names whom,
 * peels off the mainland, joins the rest into islands and runs the quiet pass for the mainland.
 * Later beforeUseOf() and beforeChangeOf() find the island of an id and hand it to build(), which
 * runs the pass once for each island.
 */
#include "TolvaneDB/Islands.h"

#include <numeric>

#include "Tarvek/ScopedValue.h"
#include "Tarvek/UnionFind.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/RegenGraph.h"

namespace {

// For each element the others that it names; all by their positions in the document.
using Naming = std::vector<std::vector<std::size_t>>;

// The ids must rise, for the search is binary. Named ids that are not in the list are dropped and
// so keep nobody off the mainland.
Naming namingOf(const std::vector<ElementId>& ids, const RegenGraph& graph) {
  Naming named(ids.size());
  for (std::size_t i = 0; i < ids.size(); ++i)
    for (ElementId other : graph.namedBy(ids[i]))
      if (const auto at = std::ranges::lower_bound(ids, other); at != ids.end() && *at == other)
        named[i].push_back(static_cast<std::size_t>(at - ids.begin()));
  return named;
}

// From those that name nobody to those that name only such, and so on.
std::vector<bool> findMainland(const Naming& named) {
  // numOpen counts the names of an element that are not yet found. If B names A, C and D name each
  // other, and E names C, then A is found first and B after it, while C, D and E never reach 0. A
  // name listed twice is counted twice on both sides, which evens out.
  Naming readers(named.size());
  std::vector<std::size_t> numOpen, found;
  for (std::size_t i = 0; i < named.size(); ++i) {
    for (std::size_t other : named[i]) readers[other].push_back(i);
    if (numOpen.emplace_back(named[i].size()) == 0) found.push_back(i);
  }
  std::vector<bool> isMainland(named.size());
  for (std::size_t next = 0; next < found.size(); ++next) {
    isMainland[found[next]] = true;
    // found grows during this walk, hence the loop by index.
    for (std::size_t reader : readers[found[next]])
      if (--numOpen[reader] == 0) found.push_back(reader);
  }
  return isMainland;
}

// For each element the first one of its island.
std::vector<std::size_t> findFirsts(const Naming& named, const std::vector<bool>& isMainland) {
  // Only names off the mainland join elements; otherwise two stairs on the same level would become
  // one island.
  UnionFind islands(named.size());
  for (std::size_t i = 0; i < named.size(); ++i)
    for (std::size_t other : named[i])
      if (!isMainland[other]) islands.unite(i, other);
  std::vector<std::size_t> first(named.size());
  for (std::size_t i = 0; i < named.size(); ++i) first[i] = islands.firstOf(i);
  return first;
}

}  // namespace

Islands::Pause::Pause(const ADocument& document) : m_islands(document.islands()) { ++m_islands.m_numPauses; }

void Islands::start(const RegenGraph& graph) {
  std::vector<ElementId> ids, ofMainland;
  for (const auto& [id, element] : m_document.elements()) ids.push_back(id);
  const Naming named = namingOf(ids, graph);
  const std::vector<bool> isMainland = findMainland(named);
  const std::vector<std::size_t> first = findFirsts(named, isMainland);
  // The first element of an island comes before its others, so its number is already entered when
  // they look it up.
  for (std::size_t i = 0; i < ids.size(); ++i) {
    int island = mainland;
    if (isMainland[i]) {
      ofMainland.push_back(ids[i]);
    } else if (first[i] == i) {
      island = static_cast<int>(m_members.size());
      m_members.push_back({ids[i]});
    } else {
      island = m_islandOf.at(ids[first[i]].asInteger64());
      m_members[static_cast<std::size_t>(island)].push_back(ids[i]);
    }
    m_islandOf.emplace(ids[i].asInteger64(), island);
  }
  m_document.regeneration().runQuietPass(ofMainland);
  m_categoriesAtLoad = m_document.getStyleSettings().getCategoryTable();
  // Set last: while it is 0 the before...() calls return at once, so the pass over the mainland
  // sets off no island.
  m_numUnbuilt = static_cast<int>(m_members.size());
}

void Islands::beforeUseOf(ElementId id) {
  if (m_numUnbuilt == 0) return;
  if (const auto found = m_islandOf.find(id.asInteger64()); found != m_islandOf.end() && found->second != mainland)
    build(found->second);
}

void Islands::beforeChangeOf(ElementId id) {
  if (m_numUnbuilt == 0) return;
  // Any island may read the mainland, so a change there needs all of them built first. Ids that
  // were not loaded have no entry and build nothing.
  if (const auto found = m_islandOf.find(id.asInteger64()); found != m_islandOf.end())
    found->second == mainland ? buildAll() : build(found->second);
}

void Islands::buildAll() {
  if (m_numBuilding > 0) return;  // a quiet pass changes no data
  for (int island = 0; m_numUnbuilt > 0 && island < std::ssize(m_members); ++island) build(island);
}

void Islands::build(int island) {
  // This comes before the members are taken out, so a paused island stays unbuilt and can be asked
  // for again.
  if (m_numPauses > 0) return;
  // The list is emptied before the pass, so a request for the same island from within the pass
  // finds nothing to do.
  const std::vector<ElementId> members = std::exchange(m_members[static_cast<std::size_t>(island)], {});
  if (members.empty()) return;
  --m_numUnbuilt;
  const ScopedValue building(m_numBuilding, m_numBuilding + 1);
  // The pass sees the categories as they were at load, whatever has changed in them since.
  const ScopedValue categories(m_document.getStyleSettings().getCategoryTable(), m_categoriesAtLoad);
  m_document.regeneration().runQuietPass(members);
}
