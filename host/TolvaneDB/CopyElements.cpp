/*
 * Copies elements within one document and fits the copies to it. The ids are first widened to all
 * that goes along, and each element is asked for consent. Then the new ids are foretold, so that
 * every clone can be remapped before one of them enters the document. pasteElements runs this
 * inside a command, where placing, the search for new parents and the transform follow in that
 * order, all working from the map of originals to copies.
 */
#include "TolvaneDB/CopyElements.h"

#include "Tarvek/Engine.h"
#include "Tarvek/Trf.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/Dependents.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/ElementClosure.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/PasteHelper.h"

namespace {

using IdMap = crs::Map<ElementId, ElementId>;

// Only a strong parent draws an element along; weak parents and sets are not asked for, hence the
// null arguments. Transient elements and those owned by a view are turned down here even then.
bool goesAlong(const Element& element, ElementId with) {
  if (element.isTransient() || element.getOwnerDBViewId().isValid()) return false;
  ElementIdSet strong;
  element.addDeletionParents(DeletionParentsArgs(), &strong, nullptr, nullptr);
  return strong.contains(with);
}

ElementIdSet withAllThatGoesAlong(const ADocument& document, const ElementIdSet& ids) {
  return findClosure(document, ids, [&](const Element& element, const ElementIdSet& copied, ElementIdSet& more) {
    element.addCopyChildren(CopyArgs(copied), more);
    // The candidates include elements that merely looked at this one, so each is checked before it
    // is added.
    for (ElementId other : document.dependents().findCandidates(element.getId()))
      if (goesAlong(*document.getElement(other), element.getId())) more.insert(other);
  });
}

bool mayBeCopied(const ADocument& document, const ElementIdSet& ids, const ElementCuttingOptions& options,
                 ResourceId* refusal) {
  const PickPredicate copied(ids);
  CanCopyArgs args{.cutting = options};
  // Each element sees the whole set, so its answer can depend on what is copied with it. The first
  // refusal ends the questions, and an empty set passes.
  return std::all_of(ids.begin(), ids.end(), [&](ElementId id) {
    return document.getElement(id)->getPasteHelper()->canCopyInternal(copied, refusal, &args);
  });
}

// A copy whose group was not copied hands over what it must know of it, and then belongs to none.
void leaveGroupsThatStay(Element& copy, ElementId firstCopy, UpdateForDeletionArgs& args, ADocument* document) {
  std::map<ElementId, const ARuntimeClass*> left;
  // The ids were remapped before, so a group that was copied has an id from firstCopy up. With
  // firstCopy 500, membership in group 120 is given up and membership in group 503 is kept.
  for (const Owner<Cell>& cell : copy.getCells())
    if (const auto* membership = as<GroupMembership>(cell.get()); membership && membership->getGroupId() < firstCopy)
      left.emplace(membership->getGroupId(), membership->getUniqueCellClassVirtual());
  // The cells are removed only after this call, so the copy can still read its memberships while
  // it hands over its data.
  copy.updateForDeletion(
      &args, [&](ElementId id) { return left.contains(id); }, document);
  for (const auto& [group, uniqueClass] : left) copy.removeCell(uniqueClass);
}

Err findNewParents(ADocument* document, const IdMap& newIds, const IdMap& standIns) {
  FindNewHostArgs args{.newIds = newIds, .parents = {}};
  for (const auto& [original, id] : newIds)
    if (Element* copy = document->getElement(id)) copy->getPasteHelper()->addDummyParents(&args.parents);
  for (const auto& [original, id] : newIds) args.parents.erase(id);
  for (const auto& [parent, other] : standIns) {
    args.parents.insert(parent);
    args.newIds.emplace(parent, other);
  }
  // A second pass, because the parents must be gathered from all copies before one is asked to
  // replace them.
  for (const auto& [original, id] : newIds)
    if (Element* copy = document->getElement(id))
      if (const Err err = copy->getPasteHelper()->replaceDummyParents(document, args.parents, &args)) return err;
  return ErrCode::ok;
}

void copyWarnings(ADocument& document, const IdMap& newIds) {
  const ADocWarnings* warnings = ADocWarnings::get(&document);
  if (!warnings) return;
  std::set<ElementId> originals;
  for (const auto& [original, copy] : newIds) originals.insert(original);
  OwnerArr<PostedWarning> copies;
  for (const PostedWarning* warning : warnings->getKept().findNaming(originals)) {
    ElementIdSet ids;
    warning->elemsPosted(ids);
    // A warning on 10 and 11 is copied only if both were; otherwise its copy would still name an
    // original.
    if (ids.empty() || !std::ranges::all_of(ids, [&](ElementId id) { return newIds.contains(id); })) continue;
    Owner<PostedWarning> copy = warning->internalCopy();
    remapElementIds(*copy, newIds);
    copies.append(std::move(copy));
  }
  for (const Owner<PostedWarning>& copy : copies) copy->updateWarning(&document, true);
}

}  // namespace

Err copyElementsInPlace(ADocument* document, const ElementIdSet& ids, IdMap& newIds,
                        const ElementCuttingOptions& options, ResourceId* refusal) {
  newIds.clear();
  const ElementIdSet originals = withAllThatGoesAlong(*document, ids);
  if (document->isReadOnly() || !mayBeCopied(*document, originals, options, refusal)) return ErrCode::failed;

  const ElementId firstCopy = document->getNextElementId();
  std::int64_t next = firstCopy.asInteger64();
  // The copies must be added in the order in which the ids are given here, and nothing else may
  // take an id until then. With 500 as the next id, the first original gets 500 and the second
  // 501.
  for (ElementId id : originals) newIds[id] = ElementId(next++);

  OwnerArr<Element> copies;
  UpdateAfterPasteArgs pasteArgs;
  pasteArgs.newIds = newIds;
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
  {
    const RegenStepRepository::NoSteps areSettled(document->getRegenStepRepository());
    for (Owner<Element>& copy : copies) pasted.insert(document->addElement(std::move(copy)));
  }
  document->regeneration().onElementsCopied(newIds);
  copyWarnings(*document, newIds);
  // An original that waits for its deletion gets a copy that waits for it as well.
  for (const auto& [id, newId] : newIds)
    if (document->regeneration().pendingWork().deferredDeletions.contains(id)) document->deleteElementDeferred(newId);
  for (ElementId id : pasted) {
    Element* copy = document->getElement(id);
    if (!copy) continue;
    // What belongs to a view stays with the group of the original.
    if (GroupHelper* group = copy->getGroupHelperForWrite())
      group->dropMembers([&](ElementId member) { return !pasted.contains(member); });
    if (const Err err = copy->getPasteHelper()->updateAfterPasteInto(document, pasted, originals, pasteArgs))
      return err;
  }
  return ErrCode::ok;
}

Err pasteElements(ADocument* document, const ElementIdSet& ids, const Trf& trf, IdMap& newIds, ResourceId* refusal) {
  return pasteElements(
      document, ids, [](const IdMap&, IdMap&) { return ErrCode::ok; }, trf, newIds, refusal);
}

Err pasteElements(ADocument* document, const ElementIdSet& ids, const PlaceCopies& place, const Trf& trf, IdMap& newIds,
                  ResourceId* refusal) {
  const Err failure = runCommand(*document, [&] {
    if (const Err err = copyElementsInPlace(document, ids, newIds, {}, refusal)) return err;
    IdMap standIns;
    if (const Err err = place(newIds, standIns)) return err;
    if (const Err err = findNewParents(document, newIds, standIns)) return err;
    // Only the copies of the elements named by the caller are handed to the transform, not those
    // of elements that came along.
    ElementIdSet picked;
    for (ElementId id : ids)
      if (const ElementId* copy = newIds.lookup(id)) picked.insert(*copy);
    return trf.isIdentity() ? finishCommand(*document, "pasteElements") : transformElements(*document, picked, trf);
  });
  // After a failure the map would name copies that the command has taken back.
  if (failure) newIds.clear();
  return failure;
}

Err copyParams(const Element& source, Element& target, const Arr<ElementId>& ids) {
  Err first = ErrCode::ok;
  for (ElementId id : ids) {
    const Owner<ParameterValue> value = source.getParameterValue(id);
    // A value the source cannot give, or a parameter the target does not have, is passed over and
    // is no error.
    if (getErrFromParameterValue(value) || !target.getParameterValue(id)) continue;
    if (const Err err = target.setParameterValue(id, *value); !first) first = err;
  }
  return first;
}

void copyParams(const ParamSet& source, ParamSet& target, const Arr<ElementId>& ids) {
  // A parameter that the source lacks leaves the target as it was.
  for (ElementId id : ids)
    if (const ParameterValue* value = source.get(id)) target.set(id, *value);
}
