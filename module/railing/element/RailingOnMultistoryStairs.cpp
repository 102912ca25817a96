#include "Lumora/InstanceQueries.h"
#include "Lumora/Pick.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/Subelement.h"
#include "TolvaneDB/SubelementHelper.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/symbol/BaseRailingSym.h"
#include "stairs/drawing/FlightPicks.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsMembership.h"

namespace {

// The levels on which the stairs of the railing stands; none outside a multistory stairs.
std::optional<ElementIdSet> findLevelsOfHostingStairs(const BaseRailing& railing) {
  const StairsElement* stairs = railing.getHostingStairsElement();
  if (!stairs) return warnAnd("Where is hosting StairsElement?", std::nullopt);
  const auto* multistory = railing.getOther<MultistoryStairs>(stairs->getMultistoryStairsId());
  if (!multistory) return warnAnd("Where is MultistoryStairs?", std::nullopt);
  return multistory->getStairsPlacementLevels(stairs);
}

Owner<SubelementHelper> subelementsOf(const Element& element) {
  return SubelementHelper::FactorySlot::createHelper(&element);
}

}  // namespace

void BaseRailing::setStairsSubelementKeys(const Arr<int>& keys) {
  if (is9XRailing()) setField(m_stairsSubelementKeys, keys, RailingAtom::host);
}

bool BaseRailing::isHostedByStairsInMultistoryStairs() const {
  const StairsElement* stairs = getHostingStairsElement();
  return stairs && MultistoryStairsMembership::isAMember(stairs);
}

void BaseRailing::validate_isHostedByStairsInMultistoryStairs_(const FunctionId& operation) const {
  checks(operation).that<InvalidOperationException>(
      isHostedByStairsInMultistoryStairs(),
      "The railing is not hosted by stairs in <see cref=\"Pelmont::Tolvane::DB::Architecture::MultistoryStairs\"/>.");
}

// Storeys of which the transaction has changed the height get railings of their own before this one changes.
void BaseRailing::catchUpWithStoreys() {
  if (isHostedByStairsInMultistoryStairs()) catchUp(*this);
}

// -- Levels

ElementIdSet BaseRailing::getMultistoryStairsPlacementLevels() const {
  validate_isHostedByStairsInMultistoryStairs_(FUNCTION_ID);
  const auto all = is9XRailing() ? findLevelsOfHostingStairs(*this) : std::nullopt;
  if (!all || m_stairsSubelementKeys.empty()) return all.value_or(ElementIdSet());
  ElementIdSet levels;
  for (ElementId level : *all)
    if (std::ranges::count(m_stairsSubelementKeys, getHostingStairsElement()->getGTagOfInstanceOnLevel(level)))
      levels.insert(level);
  if (levels.empty()) warn("No placement levels returned!");
  return levels;
}

void BaseRailing::setMultistoryStairsPlacementLevels(const ElementIdSet& levelIds) {
  catchUpWithStoreys();
  validate_isHostedByStairsInMultistoryStairs_(FUNCTION_ID);
  checks(FUNCTION_ID)
      .that(isSubsetOfHostingStairsLevelIds(levelIds), "levelIds",
            "All of the level ids in levelIds must be placement levels of stairs.");
  Arr<int> keys;
  for (ElementId level : levelIds) {
    if (const int key = getHostingStairsElement()->getGTagOfInstanceOnLevel(level); key != -1)
      keys.append(key);
    else
      warn("Invalid railing subelement key");
  }
  setStairsSubelementKeys(keys);
}

bool BaseRailing::isSubsetOfHostingStairsLevelIds(const ElementIdSet& levelIds) const {
  const auto all = findLevelsOfHostingStairs(*this);
  return all && std::ranges::includes(*all, levelIds);
}

// -- Sub-elements

std::optional<Subelement> BaseRailing::getSubelementOnLevel(ElementId levelId) const {
  validate_isHostedByStairsInMultistoryStairs_(FUNCTION_ID);
  const Owner<Pick> pick =
      subelementsOf(*this)->getPickForSubelementKey(getHostingStairsElement()->getGTagOfInstanceOnLevel(levelId));
  return pick ? Subelement::create(*getDocument(), *pick) : std::nullopt;
}

bool BaseRailing::hasRailingSubelementByTag(int tag) const {
  const StairsElement* stairs = is9XRailing() ? getHostingStairsElement() : nullptr;
  if (!stairs || stairs->getNumberOfInstances() == 0) return true;
  const int key = tag - 1;
  return stairs->getLevelIdFromGTagOfInstance(key).isValid() &&
         (m_stairsSubelementKeys.empty() || std::ranges::count(m_stairsSubelementKeys, key));
}

// The first entry of the pick names the flight, the second one the geometry in the symbol.
bool BaseRailing::getEquivalentPicksForAllStories(const Pick& pick, OwnerArr<Pick>* picks, ElementId* symbolId) const {
  const BaseRailingSym* symbol = getBaseRailingSym();
  if (!isSymbolPick(pick) || !symbol || !symbol->getGeometryFromId(pick.getEntries()[1].getTag())) return false;
  if (!repeatPickOnAllFlights(pick, picks)) return false;
  assignOutput(symbolId, m_baseRailingSymbolId);
  return true;
}

bool BaseRailing::repeatPickOnAllFlights(const Pick& pick, OwnerArr<Pick>* picks) const {
  auto host = RailingHostHelper::create(this);
  const StairsRailingHostHelper* stairs = StairsRailingHostHelper::from(host);
  int numFlights = 1;
  if (stairs && stairs->getNumFlights(numFlights)) return false;
  return repeatPickOnFlights(pick, numFlights, picks);
}

// -- Railings that share a path

ElementId BaseRailing::findTheBestRailingInStairsLocation(const StairsElement* stairsElement, ElementId typeId,
                                                          int location, Arr<ElementId>* otherRailingIds) {
  checks(FUNCTION_ID).notNull(stairsElement, "stairsElement").notNull(otherRailingIds, "otherRailingIds");
  otherRailingIds->clear();
  ElementId best;
  for (ElementId id : stairsElement->getRegisteredRailings()) {
    const auto* railing = stairsElement->getOther<BaseRailing>(id);
    if (!railing) warn("The registered ElementId is expected to be a railing element. ");
    if (!railing || railing->m_registeredLocation != location) continue;
    otherRailingIds->append(id);
    if (railing->getTypeId() == typeId) best = id;
  }
  return best;
}

Err BaseRailing::getAccurateRailingSubelementKeys(const StairsElement* stairsElement, int key,
                                                  const Arr<ElementId>& railingIds, Arr<int>* keysToCreate) {
  checks(FUNCTION_ID).notNull(stairsElement, "stairsElement").notNull(keysToCreate, "keysToCreate");
  *keysToCreate = key != -1            ? Arr<int>{key}
                  : railingIds.empty() ? Arr<int>()
                                       : subelementsOf(*stairsElement)->getSubelementKeys();
  for (ElementId id : railingIds) {
    const auto* railing = stairsElement->getOther<BaseRailing>(id);
    if (!railing) warn("Is it a railing element?");
    std::erase_if(*keysToCreate, [&](int each) { return railing && railing->hasRailingSubelementByTag(each + 1); });
  }
  return ErrCode::ok;
}
