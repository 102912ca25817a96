#pragma once
#include "Tarvek/ADDTable.h"

// What a user picked: an element, and the tags that lead through its representation to a node.
class ElemPick {
  RUNTIME_RECORD(ElemPick, NoBase)
 public:
  ElemPick() = default;
  explicit ElemPick(ElementId id, Arr<int> tags = {}) : m_elementId(id), m_tags(std::move(tags)) {}
  auto operator<=>(const ElemPick&) const = default;

  ElementId getElementId() const { return m_elementId; }
  void setElementId(ElementId id) { m_elementId = id; }
  const Arr<int>& getTags() const { return m_tags; }
  Arr<int>& getTags() { return m_tags; }
  int getTag(int position = 0) const { return m_tags.isValidIndex(position) ? m_tags[position] : -1; }

 private:
  ElementId m_elementId;
  Arr<int> m_tags;
};

// A chain of such picks, from the outermost element inwards, and the key of a part of the last one (-1 is none).
class Pick {
  RUNTIME_RECORD(Pick, NoBase)
 public:
  Pick() = default;
  explicit Pick(ElementId id) { m_entries.append(ElemPick(id)); }
  auto operator<=>(const Pick&) const = default;
  Owner<Pick> copy() const { return makeOwner<Pick>(*this); }

  const Arr<ElemPick>& getEntries() const { return m_entries; }
  const ElemPick* first() const { return m_entries.empty() ? nullptr : &m_entries.front(); }
  const ElemPick* last() const { return m_entries.empty() ? nullptr : &m_entries.back(); }
  void append(ElemPick entry) { m_entries.append(std::move(entry)); }
  void dropFirst() {
    if (!m_entries.empty()) m_entries.removeAt(0);
  }
  // Onto the last entry.
  void pushTag(int tag) {
    if (!m_entries.empty()) m_entries.back().getTags().append(tag);
  }
  void substituteTagForEquivalentPick(int entry, int position, int tag);

  int getSubelement() const { return m_subelement; }
  void setSubelement(int key) { m_subelement = key; }
  // Names a part of an element, not the element.
  bool isSubPick() const { return m_subelement != -1 || (last() && !last()->getTags().empty()); }

 private:
  Arr<ElemPick> m_entries;
  int m_subelement = -1;
};

// A stored reference to a curve, face or point of an element; the intermediate tags lead through instances.
class GeomRef {
  RUNTIME_RECORD(GeomRef, NoBase)
 public:
  GeomRef() = default;
  explicit GeomRef(ElementId id, int geometryId = -1, int index = -1)
      : m_elementId(id), m_geometryId(geometryId), m_index(index) {}
  auto operator<=>(const GeomRef&) const = default;
  // 0 when equal, else -1 or 1.
  int compare(const GeomRef& other) const { return *this == other ? 0 : *this < other ? -1 : 1; }

  ElementId getElementId() const { return m_elementId; }
  void setElementId(ElementId id) { m_elementId = id; }
  const Arr<int>& getIntermediateTags() const { return m_intermediateTags; }
  void setIntermediateTags(Arr<int> tags) { m_intermediateTags = std::move(tags); }
  void insertIntermediateTag(int tag) { m_intermediateTags.insertAt(0, tag); }
  int getReferenceId() const { return m_geometryId; }
  int getIndex() const { return m_index; }  // an end of the curve, or a part

 private:
  ElementId m_elementId;
  Arr<int> m_intermediateTags;
  int m_geometryId = -1, m_index = -1;
};

// A place on a list of curves.
struct PolycurveParam {
  RUNTIME_RECORD(PolycurveParam, NoBase)
 public:
  int curveIndex = -1;
  double param = 0;  // raw
  auto operator<=>(const PolycurveParam&) const = default;
};
