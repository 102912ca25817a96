#include "TolvaneDB/CopyElements.h"

#include "Tarvek/Engine.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/Dependents.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/PasteHelper.h"

namespace {

using IdMap = crs::Map<ElementId, ElementId>;

bool goesAlong(const Element& element, ElementId with) {
  if (element.isTransient() || element.getOwnerDBViewId().isValid()) return false;
  ElementIdSet strong;
  element.addDeletionParents(DeletionParentsArgs(), &strong, nullptr, nullptr);
  return strong.contains(with);
}

ElementIdSet withAllThatGoesAlong(const ADocument& document, const ElementIdSet& ids) {
  ElementIdSet copied;
  std::vector<ElementId> open(ids.begin(), ids.end());
  while (!open.empty()) {
    const ElementId id = open.back();
    open.pop_back();
    const Element* element = document.getElement(id);
    if (!element || !copied.insert(id).second) continue;
    ElementIdSet children;
    element->addCopyChildren(CopyArgs(copied), children);
    open.insert(open.end(), children.begin(), children.end());
    for (ElementId other : document.dependents().findCandidates(id))
      if (goesAlong(*document.getElement(other), id)) open.push_back(other);
  }
  return copied;
}

bool mayBeCopied(const ADocument& document, const ElementIdSet& ids) {
  const PickPredicate copied(ids);
  return std::all_of(ids.begin(), ids.end(), [&](ElementId id) {
    return document.getElement(id)->getPasteHelper()->canCopyInternal(copied, nullptr, nullptr);
  });
}

// A copy whose group was not copied hands over what it must know of it, and then belongs to none.
void leaveGroupsThatStay(Element& copy, ElementId firstCopy, UpdateForDeletionArgs& args, ADocument* document) {
  std::map<ElementId, const ARuntimeClass*> left;
  for (const Owner<Cell>& cell : copy.getCells())
    if (const auto* membership = as<GroupMembership>(cell.get()); membership && membership->getGroupId() < firstCopy)
      left.emplace(membership->getGroupId(), membership->getUniqueCellClassVirtual());
  copy.updateForDeletion(
      &args, [&](ElementId id) { return left.contains(id); }, document);
  for (const auto& [group, uniqueClass] : left) copy.removeCell(uniqueClass);
}

// What the originals have yet to follow, their copies have to follow too.
void inheritTouchedAtoms(Regeneration& regeneration, const IdMap& newIds) {
  for (const Atom& atom : Arr<Atom>(regeneration.pendingWork().touched))
    if (const ElementId* copy = newIds.lookup(atom.id)) regeneration.markAtomTouched({atom.kind, *copy, atom.third});
}

}  // namespace

Err copyElementsInPlace(ADocument* document, const ElementIdSet& ids, IdMap& newIds) {
  newIds.clear();
  const ElementIdSet originals = withAllThatGoesAlong(*document, ids);
  if (document->isReadOnly() || !mayBeCopied(*document, originals)) return ErrCode::failed;

  const ElementId firstCopy = document->getNextElementId();
  std::int64_t next = firstCopy.asInteger64();
  for (ElementId id : originals) newIds[id] = ElementId(next++);

  OwnerArr<Element> copies;
  UpdateAfterPasteArgs pasteArgs;
  for (const auto& [id, newId] : newIds) {
    Owner<Element> copy = cloneAs<Element>(*document->getElement(id));
    copy->setDocAccess(document);
    remapElementIds(*copy, newIds);
    copy->setIsEdited(false);
    UpdateForDeletionArgs args;
    leaveGroupsThatStay(*copy, firstCopy, args, document);
    pasteArgs.setExtraData(newId, args.relinquishExtraData());
    copies.append(std::move(copy));
  }

  ElementIdSet pasted;
  for (Owner<Element>& copy : copies) pasted.insert(document->addElement(std::move(copy)));
  inheritTouchedAtoms(document->regeneration(), newIds);
  for (ElementId id : pasted) {
    Element* copy = document->getElement(id);
    if (!copy) continue;
    if (const Err err = copy->getPasteHelper()->updateAfterPasteInto(document, pasted, originals, pasteArgs))
      return err;
  }
  return ErrCode::ok;
}
