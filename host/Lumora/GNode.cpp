/*
 * Copies nodes and their display data, and turns element ids into int tags and back. Small ids are
 * their own tags; larger ones are numbered through a mutex-guarded table shared by the process.
 */
#include "Lumora/GNode.h"

#include <mutex>

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(GNode, 1, makeADDEntry("m_tag", &Self::m_tag), makeADDEntry("m_flags", &Self::m_flags),
                   makeADDEntry("m_styleId", &Self::m_styleId), makeADDEntry("m_elementId", &Self::m_elementId))

Owner<GNode> GNode::copyObject() const { return cloneAs(*this); }

void GNode::assignGInfo(const GNode& other) {
  // The element id is left out, so the node still belongs to its own element.
  m_tag = other.m_tag;
  m_flags = other.m_flags;
  m_styleId = other.m_styleId;
}

namespace {

constexpr std::int64_t firstTableTag = 1 << 30;

// Ids that are no tags themselves, in the order in which they were asked for.
struct TagTable {
  std::mutex mutex;
  std::vector<ElementId> ids;
};
TagTable& tagTable() {
  static TagTable table;
  return table;
}

}  // namespace

int GNode::uniqueTagFromElementId(ElementId id) {
  if (id.asInteger64() < firstTableTag && id.asInteger64() > -firstTableTag) return static_cast<int>(id.asInteger64());
  TagTable& table = tagTable();
  const std::lock_guard lock(table.mutex);
  // Entries are only appended, so a tag handed out stays valid and a repeated id finds its old
  // one.
  const auto found = std::find(table.ids.begin(), table.ids.end(), id);
  // Taken before push_back, which may invalidate the iterators. For a new id it equals the old
  // size, the very place it is about to fill.
  const auto index = found - table.ids.begin();
  if (found == table.ids.end()) table.ids.push_back(id);
  return static_cast<int>(firstTableTag + index);
}

ElementId GNode::elementIdFromUniqueTag(int tag) {
  // Negative tags pass here too and come back as the same number.
  if (tag < firstTableTag) return ElementId(tag);
  TagTable& table = tagTable();
  const std::lock_guard lock(table.mutex);
  const auto index = static_cast<std::size_t>(tag - firstTableTag);
  return index < table.ids.size() ? table.ids[index] : invalidElementId;
}
