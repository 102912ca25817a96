/*
 * Works out which upgrades a stored document lacks and runs them on it. The constructor checks the
 * applied names against the known ones, then collects the class upgrades that are due and, in a
 * second list, the stages of the document upgrades. A run goes through the class upgrades first
 * and the stages after them, in list order. Upgraders that belong to a keeper are made on demand
 * and kept, so stages with the same keeper share one and its state.
 */
#include "TolvaneDB/UpgradeSequence.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/Exceptions.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"

DebugModes::DebugMode DebugModes::LoadCorruptFiles("LoadCorruptFiles", 2, "Tidy nothing up while a document loads.");

namespace {

std::string storedNameOf(const RegisterDocumentUpgrade& upgrade) {
  return AString::format("%d.%d", upgrade.number.first, upgrade.number.second).utf8();
}

std::vector<RegisterDocumentUpgrade*> numberedUpgradesInOrder() {
  std::vector<RegisterDocumentUpgrade*> upgrades = RegisterDocumentUpgrade::all();
  // Compares the two parts as numbers, so 608.2 comes before 608.10, which a sort of the stored
  // names would reverse. Equal numbers keep their order of registration.
  std::ranges::stable_sort(upgrades, {}, &RegisterDocumentUpgrade::number);
  return upgrades;
}

// Of the named upgrades those that the document lacks.
std::vector<const RegisterDagDocumentUpgrade*> dueUpgradesInOrder(const std::set<std::string>& applied) {
  std::vector<const RegisterDagDocumentUpgrade*> waiting, ordered;
  std::set<AString> done;
  for (const RegisterDagDocumentUpgrade* upgrade : RegisterDagDocumentUpgrade::all()) {
    // Upgrades already applied count as done, so they satisfy the prerequisites of those still
    // waiting.
    if (applied.contains(upgrade->guid.text()))
      done.insert(upgrade->handle.name);
    else
      waiting.push_back(upgrade);
  }
  std::ranges::stable_sort(waiting, {}, [](const auto* upgrade) { return upgrade->handle.release; });
  const auto isFree = [&](const RegisterDagDocumentUpgrade* upgrade) {
    Arr<AString> names;
    if (upgrade->prerequisites) upgrade->prerequisites(names);
    return std::ranges::all_of(names, [&](const AString& name) { return done.contains(name); });
  };
  while (!waiting.empty()) {
    // Takes the earliest release whose prerequisites are done, then searches from the front again.
    // If A of release 1 needs B of release 2, B runs first and A follows. When none is free, the
    // prerequisites form a circle or name something that is not registered.
    const auto next = std::ranges::find_if(waiting, isFree);
    if (next == waiting.end())
      throw InternalException(FUNCTION_ID, AString::format("The prerequisites of the upgrade %s cannot be met.",
                                                           waiting.front()->handle.name));
    done.insert((*next)->handle.name);
    ordered.push_back(*next);
    waiting.erase(next);
  }
  return ordered;
}

// The list is taken first, since upgrades add and delete elements.
void forEachElementOf(ADocument& document, const ARuntimeClass* elementClass,
                      const std::function<void(Element&)>& upgrade) {
  // An element deleted by an earlier call is skipped, and one added meanwhile is not visited.
  // Without a class, all elements are taken.
  for (ElementId id : document.idsOf(elementClass ? elementClass : Element::s_GetARunTimeClass()))
    if (Element* element = document.getElement(id)) upgrade(*element);
}

}  // namespace

std::set<std::string> UpgradeSequence::registered() {
  std::set<std::string> names;
  const DD dictionary = DD::current();
  for (const DD::ClassUpgrade& upgrade : dictionary.getClassUpgrades()) names.insert(upgrade.guid.text());
  for (const RegisterDocumentUpgrade* upgrade : RegisterDocumentUpgrade::all()) names.insert(storedNameOf(*upgrade));
  for (const RegisterDagDocumentUpgrade* upgrade : RegisterDagDocumentUpgrade::all())
    names.insert(upgrade->guid.text());
  return names;
}

UpgradeSequence::UpgradeSequence(const std::set<std::string>& applied) {
  const DD dictionary = DD::current();
  std::set<std::string> known = registered();
  // Obsolete upgrades are no longer run, but older documents may still list them, so their names
  // must be accepted.
  for (const GUIDvalue& guid : dictionary.getObsoleteUpgrades()) known.insert(guid.text());
  for (const std::string& name : applied)
    if (!known.contains(name))
      throw CorruptDataException(
          FUNCTION_ID,
          AString::format("The document was written by a newer release: its upgrade %s is unknown.", name));

  for (const DD::ClassUpgrade& upgrade : dictionary.getClassUpgrades())
    if (!applied.contains(upgrade.guid.text())) m_classUpgrades.push_back(upgrade);
  // Each stage becomes an entry of its own, so the stages of one upgrade stay together and in
  // their order.
  for (const RegisterDocumentUpgrade* upgrade : numberedUpgradesInOrder())
    if (!applied.contains(storedNameOf(*upgrade)))
      for (const DocumentUpgradeStage& stage : upgrade->stages) m_stages.push_back({&stage, storedNameOf(*upgrade)});
  for (const RegisterDagDocumentUpgrade* upgrade : dueUpgradesInOrder(applied))
    m_stages.push_back({&upgrade->stage, upgrade->handle.name});
}

DocumentUpgrader* UpgradeSequence::upgraderOf(const DocumentUpgradeKeeper& keeper) {
  // Asks the stages rather than the map, because an upgrader that is due may not have been made
  // yet.
  if (!std::ranges::count(m_stages, &keeper, [](const Stage& each) { return each.stage->keeper; })) return nullptr;
  Owner<DocumentUpgrader>& upgrader = m_upgraders[&keeper];
  if (!upgrader) upgrader = keeper.create();
  return upgrader.get();
}

void UpgradeSequence::run(ADocument& document) {
  for (const DD::ClassUpgrade& upgrade : m_classUpgrades)
    forEachElementOf(document, upgrade.record, [&](Element& element) {
      // The sequence is passed along, so a class upgrade can get an upgrader through upgraderOf
      // before that one's stage runs.
      upgrade.run(element, {&document, &element, this});
    });
  for (const auto& [stage, name] : m_stages) {
    try {
      runStage(*stage, document);
    } catch (const std::exception& reason) {
      const AString text = AString::format("The upgrade %s failed, and with it the load: %s", name, reason.what());
      FYI::fyiComment(text);
      dbgWarn(__FILE__, __LINE__, text);
      throw;
    }
  }
}

void UpgradeSequence::runStage(const DocumentUpgradeStage& stage, ADocument& document) {
  // The keeper's upgrader cannot be null here, since the stage comes from the list that upgraderOf
  // searches.
  DocumentUpgrader& upgrader = stage.keeper ? *upgraderOf(*stage.keeper) : *stage.upgrader;
  DocumentUpgradeContext context(&document);
  // Skipping leaves out the closing call as well as the elements.
  if (upgrader.documentUpgrade(context) == UpgradeControl::skipStage) return;
  forEachElementOf(document, stage.test.elementClass,
                   [&](Element& element) { upgrader.singleElementUpgrade(context, &element); });
  upgrader.documentUpgradeEnd(context);
}
