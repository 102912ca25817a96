/*
 * Finds out what dies with the given elements, tells the survivors while the dying can still be
 * looked at, removes the dying, and then sets warnings and groups right. Deletion does the finding
 * without removing anything; deleteElements acts on its result, and deletePicks uses it beforehand
 * to ask the elements whether they may go.
 */
#include "TolvaneDB/Deletion.h"

#include "Lumora/Pick.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/Dependents.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/PickPredicate.h"
#include "TolvaneDB/RegenHelper.h"
#include "TolvaneDB/Subelement.h"
#include "TolvaneDB/SubelementHelper.h"
#include "TolvaneDB/Transaction.h"
#include "TolvaneDB/UndoStack.h"
#include "TolvaneDBCore/HostFailures.h"

namespace {

// What an element named when it was asked, once for a deletion.
struct Dependence {
  ElementIdSet strong, weak;
  DependencySets sets;

  explicit Dependence(const Element& element) {
    element.addDeletionParents(DeletionParentsArgs(), &strong, &sets, &weak);
  }
  // Whether the element dies when this one does, after those that were told before.
  bool diesWith(ElementId id) {
    // Each set counts down the deaths among its ids, so this must be called just once for each
    // dying id. A set of 4, 5 and 6 with count 2 outlives the death of 4, and the element then
    // dies with 5.
    bool dies = strong.contains(id);
    for (DependencySet& set : sets)
      if (set.ids.contains(id) && --set.count == 0) dies = true;
    return dies;
  }
};

struct Deletion {
  std::set<ElementId> dying, told;

  Deletion(const ADocument& document, const ElementIdSet& ids) {
    // Kept through the whole walk, since the counts of the sets carry over from one death to the
    // next.
    std::map<ElementId, Dependence> asked;
    std::vector<ElementId> open;
    const auto join = [&](ElementId id) {
      // Ids without an element are ignored, and each id is opened once, so circles of dependence
      // come to an end.
      if (document.getElement(id) && dying.insert(id).second) open.push_back(id);
    };
    for (ElementId id : ids) join(id);
    while (!open.empty()) {
      const ElementId id = open.back();
      open.pop_back();
      for (ElementId other : document.dependents().findCandidates(id)) {
        if (dying.contains(other)) continue;
        Dependence& dependence = asked.try_emplace(other, *document.getElement(other)).first->second;
        if (dependence.weak.contains(id)) told.insert(other);
        if (dependence.diesWith(id)) join(other);
      }
    }
    // An element may be told of one death and die of a later one.
    std::erase_if(told, [&](ElementId id) { return dying.contains(id); });
  }

  bool leavesShapes(const ADocument& document) const {
    return std::ranges::any_of(told, [&](ElementId id) {
      const RegenHelper* helper = document.getElement(id)->getRegenHelper();
      return helper && helper->keepsShapeWithout([this](ElementId other) { return dying.contains(other); });
    });
  }
};

// Before anything vanishes, so that they can still look at what dies. What they change must not take effect before all
// are told: regeneration would delete some of the dying by itself.
void tellSurvivors(ADocument& document, const std::set<ElementId>& told, const ElementIdPredicate& isDeleted) {
  SubTransaction together(&document);
  const UndoStack& undo = document.undoStack();
  // A subtransaction is started only where a transaction is open and neither another
  // subtransaction nor regeneration is under way; otherwise the survivors are told without one.
  if (undo.isTransactionOpen() && !undo.isSubTransactionOpen() && !document.regeneration().isRunning())
    together.start();
  for (ElementId id : told)
    if (Element* element = document.getElement(id)) element->updateForDeletion(nullptr, isDeleted, &document);
  if (together.hasStarted()) together.commit();
}

}  // namespace

void deleteElements(ADocument& document, const ElementIdSet& ids, const std::function<void(ElementId)>& remove) {
  Deletion deletion(document, ids);
  if (deletion.leavesShapes(document)) {
    // Catching up may change who depends on whom, so the deletion is worked out again afterwards.
    catchUp(&document);
    deletion = Deletion(document, ids);
  }
  const auto& [dying, told] = deletion;
  if (dying.empty()) return;
  const ElementIdPredicate isDeleted = [&dying = dying](ElementId id) { return dying.contains(id); };

  tellSurvivors(document, told, isDeleted);

  // Gathered before the removal, because the memberships are read from the dying elements. Groups
  // that die themselves are left out.
  std::set<ElementId> groups;
  for (ElementId id : dying)
    for (const auto& cell : document.getElement(id)->getCells())
      if (const auto* membership = as<GroupMembership>(cell.get()); membership && !isDeleted(membership->getGroupId()))
        groups.insert(membership->getGroupId());

  for (ElementId id : dying) remove(id);
  ADocWarnings::dropOutdated(document, dying);

  for (ElementId id : groups) {
    Element* group = document.getElement(id);
    if (!group) continue;
    if (GroupHelper* helper = group->getGroupHelperForWrite()) helper->makeConsistent(&document);
    document.markAtomTouched(AtomKind::groupMembers, id);
  }
}

// Those that die with one of the picked elements. Of two that die with each other it is the second.
static std::set<ElementId> findThoseThatGoAlong(const ADocument& document, const ElementIdSet& picked) {
  std::set<ElementId> along;
  if (picked.count() < 2) return along;
  // If 3 and 8 die with each other and 3 comes first, 8 is added and then skipped, so 3 stays out
  // and is still asked.
  for (const ElementId id : picked)
    if (!along.contains(id))
      for (const ElementId other : Deletion(document, {id}).dying)
        if (other != id) along.insert(other);
  return along;
}

static bool deletePicks_(ADocument& document, const Arr<Pick>& picks, AString* message) {
  ElementIdSet whole, dying;
  // With positions 1 and 3 of one element picked, 3 goes first; removing 1 first would turn 3 into
  // 2.
  std::set<Subelement, std::greater<>> parts;  // the highest key first: keys may be positions
  for (const Pick& pick : picks) {
    Element* element = pick.first() ? document.getElement(pick.first()->getElementId()) : nullptr;
    if (!element || !document.isElementModifiable(element->getId())) return false;
    const std::optional<Subelement> part = Subelement::create(document, pick);
    // A part that may not be deleted, or a subelement number from which no part can be made,
    // refuses the whole request. A pick with neither means the element itself.
    if (part && SubelementHelper::createHelper(element)->canDeleteSubelement(part->key))
      parts.insert(*part);
    else if (part || pick.getSubelement() != -1)
      return false;
    else
      whole.insert(element->getId());
  }
  for (ElementId id : Deletion(document, whole).dying) dying.insert(id);
  const PickPredicate deleted(dying), picked(whole);
  // What goes along is not asked, whether it was picked too or not, but may have a warning.
  const std::set<ElementId> along = findThoseThatGoAlong(document, whole);
  for (ElementId id : whole)
    if (!along.contains(id) && !document.getElement(id)->canDeletePick(Pick(id), deleted, picked, message))
      return false;
  // Only one warning is reported: the first that is not empty, from an element that agrees. No
  // answer given here stops the deletion.
  for (ElementId id : dying) {
    if (!message || !message->isEmpty()) break;
    AString warning;
    if (document.getElement(id)->canDeletePick(Pick(id), deleted, picked, &warning)) *message = warning;
  }

  // Parts go before whole elements, since one of them may lie on an element that is deleted next.
  for (const auto& [id, key] : parts)
    if (Owner<SubelementHelper> helper = SubelementHelper::createHelper(document.getElement(id)))
      helper->deleteSubelement(key);
  document.deleteElementsAndChildren(whole);
  return true;
}

bool deletePicks(ADocument& document, const Arr<Pick>& picks, AString* message) {
  // The picks are to be judged on elements that have caught up, so this comes before the first
  // question.
  catchUp(&document);
  if (deletePicks_(document, picks, message)) return true;
  if (message && message->isEmpty()) *message = FailureMessage(CommandFailures::NotPossibleHere).getDescriptionText();
  return false;
}
