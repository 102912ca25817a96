#pragma once
#include "Tarvek/AObject.h"
#include "Tarvek/Arr.h"
#include "Tarvek/Set.h"

// How elements are taken for a copy: of some only the parts with these keys.
struct ElementCuttingOptions {
  crs::Map<ElementId, Arr<int>> subelementKeys;
  bool hasSubelementsOf(ElementId id) const {
    const Arr<int>* keys = subelementKeys.lookup(id);
    return keys && !keys->empty();
  }
};

// The copy that elements are asked about: the ids that are known to be copied.
class CopyArgs {
 public:
  explicit CopyArgs(const ElementIdSet& copied) : m_copied(copied) {}
  const ElementIdSet& getCopiedIds() const { return m_copied; }

 private:
  const ElementIdSet& m_copied;
};

// A copy that lost its group. What it must know of the group after the paste is handed over here.
class UpdateForDeletionArgs {
 public:
  void acquireExtraData(Owner<AObject> data) { m_data = std::move(data); }
  Owner<AObject> relinquishExtraData() { return std::move(m_data); }

 private:
  Owner<AObject> m_data;
};

// The copies stand in the document. Gives back what they handed over.
class UpdateAfterPasteArgs {
 public:
  const AObject* getExtraData(ElementId copy) const {
    const auto found = m_data.find(copy);
    return found == m_data.end() ? nullptr : found->second.get();
  }
  void setExtraData(ElementId copy, Owner<AObject> data) { m_data[copy] = std::move(data); }

  crs::Map<ElementId, ElementId> newIds;  // of the originals
  bool crossDocPaste = false;

 private:
  std::map<ElementId, Owner<AObject>> m_data;
};
