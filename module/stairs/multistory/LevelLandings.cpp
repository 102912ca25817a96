// Automatic landings between the runs of two members of a multistory stairs.
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/Members.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/run/StairsRun.h"

namespace {

using RunPairs = std::vector<std::pair<StairsRun*, StairsRun*>>;

// Each of the runs with each run of another member.
template <class Ids>
RunPairs pairWithOtherMembers(const MultistoryStairs* multistory, const Ids& runIds) {
  RunPairs pairs;
  // Without a multistory stairs there are no pairs, so the tests built on this answer false and
  // the creators do nothing.
  if (!multistory) return pairs;
  const Arr<ElementId> members = multistory->getAllMemberIds();
  // The run from runIds comes first in each pair, and ids that give no StairsRun are skipped. For
  // members with one run each, a, b and c, passing only a gives (a, b) and (a, c); passing all
  // three gives six pairs, as (a, b) and (b, a) both occur.
  for (ElementId id : runIds)
    if (auto* run = multistory->getOther<StairsRun>(id))
      for (ElementId otherId : members)
        if (auto* other = multistory->getOther<StairsRun>(otherId); other && other->getStairsId() != run->getStairsId())
          pairs.emplace_back(run, other);
  return pairs;
}

void createLandingsBetween(ADocument* document, const RunPairs& pairs) {
  // Takes every pair as it comes, without asking canCreateAutomaticLanding first.
  for (const auto& [run, other] : pairs) StairsUtils::createAutomaticLanding(document, run, other);
}

}  // namespace

bool StairsElement::canAddLevelLandings() const {
  constexpr auto end = StairsComponentLogicJoinEndType::ET_RunEnd, start = StairsComponentLogicJoinEndType::ET_RunStart;
  return std::ranges::any_of(pairWithOtherMembers(getMultistoryStairs(), getTopRunIds()), [&](const auto& runs) {
    // Only a top run with nothing joined at its end and a run with nothing joined at its start
    // qualify, so a top run that already has a landing there rules out all its pairs.
    return !runs.first->getLogicJoinInfo().findAtEnd(end) && !runs.second->getLogicJoinInfo().findAtEnd(start) &&
           StairsUtils::canCreateAutomaticLanding(runs.first, end, runs.second, start);
  });
}

void StairsElement::addLevelLandings(ADocument* aDoc) {
  checks(FUNCTION_ID).notNull(aDoc, "aDoc");
  createLandingsBetween(aDoc, pairWithOtherMembers(getMultistoryStairs(), getTopRunIds()));
}

ElementIdSet MultistoryStairs::getLevelLandings() const {
  ElementIdSet landings;
  // Collected in a set, so a landing that two members both report is listed once.
  for (const StairsElement* stairs : getAllStairs())
    for (ElementId id : Members::levelLandings(*stairs)) landings.insert(id);
  return landings;
}

bool MultistoryStairs::canAddLevelLandings() const {
  // Names no run ends, unlike the test for one member, and meets each two runs in both orders.
  return std::ranges::any_of(pairWithOtherMembers(this, getAllMemberIds()), [](const auto& runs) {
    return StairsUtils::canCreateAutomaticLanding(runs.first, runs.second);
  });
}

void MultistoryStairs::addLevelLandings(ADocument* aDoc) {
  checks(FUNCTION_ID).notNull(aDoc, "aDoc");
  createLandingsBetween(aDoc, pairWithOtherMembers(this, getAllMemberIds()));
  markAtomTouched(AtomKind::element);
}

bool MultistoryStairs::canAddLevelLanding(ElementId stairsId) const {
  const StairsElement* stairs = getMember(stairsId);
  // An id that is not a member's gives null here and so false, which addLevelLanding relies on
  // before it uses getMember.
  return stairs && stairs->canAddLevelLandings();
}

void MultistoryStairs::addLevelLanding(ElementId stairsId) {
  // Must come before the check, so that the check and the creation both see the members as catchUp
  // leaves them.
  catchUp(*this);
  checks(FUNCTION_ID)
      .that(canAddLevelLanding(stairsId), "stairsId",
            "The input stairsId cannot be used to add a level landing, either because it is not a part of this "
            "multistory stairs element, or there is already a level landing present for this stairs element.");
  getMember(stairsId)->addLevelLandings(getDocument());
}

bool MultistoryStairs::canRemoveLevelLanding(ElementId stairsId) const {
  const StairsElement* stairs = getMember(stairsId);
  return stairs && !Members::levelLandings(*stairs).empty();
}

void MultistoryStairs::removeLevelLanding(ElementId stairsId) {
  catchUp(*this);
  checks(FUNCTION_ID)
      .that(canRemoveLevelLanding(stairsId), "stairsId",
            "The input stairsId cannot be used to remove a corresponding level landing, either because it is not a "
            "part of this multistory stairs element, or there is no corresponding level landing present.");
  // Removes all level landings of the member at once, not just one; the check has established that
  // there is at least one.
  getDocument()->deleteElementsAndChildren(Members::levelLandings(*getMember(stairsId)));
}
