#include "designs/laws/MidwayLaw.h"

#include "Drumvel/Floor.h"
#include "designs/building/Building.h"
#include "designs/changes/EditedCopy.h"
#include "designs/laws/PlanLaw.h"
#include "designs/laws/RailingLaw.h"
#include "designs/laws/WholeLaw.h"
#include "railing/element/BaseRailing.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/run/StairsRun.h"

namespace {

struct Step {
  const ChangeKind* kind;
  int choice;
};

// One that somebody drew on a stairs stays where it is when that changes.
bool standsByItself(const BaseRailing* railing) {
  const Element* host = railing->getHost();
  return host && !as<Floor>(host) && !railing->isRegisteredRailing();
}

bool lacksItsStringers(const BaseRailing* railing) {
  const auto* stairs = as<StairsElement>(railing->getHost());
  if (!stairs || railing->getPlacementOffset() >= 0) return false;
  const StairsType& type = *stairs->getStairsType();
  return type.getLeftSupportStyle() != StairsSupportStyle::Stringer ||
         type.getRightSupportStyle() != StairsSupportStyle::Stringer;
}

bool isWithoutSteps(const StairsRun* run) { return !run->hasTread() && !run->hasMonolithicSupport(); }

std::string findFaults(const ADocument& document) {
  std::string faults = findGaps(document) + findPlanFaults(document) + findOlderPlanFaults(document);
  if (std::ranges::none_of(document.all<BaseRailing>(), standsByItself) &&
      std::ranges::none_of(document.all<BaseRailing>(), lacksItsStringers) &&
      std::ranges::none_of(document.all<StairsRun>(), isWithoutSteps))
    faults += findRailingFaults(document);
  return faults;
}

std::string walk(const Design& design, const ADocument& document, const std::vector<Step>& steps) {
  EditedCopy copy(design, document);
  std::string diary = "after";
  for (const auto& [kind, choice] : steps) {
    const std::optional<Change> change = copy.prepare(*kind, choice);
    if (!change) continue;
    try {
      copy.carryOut(*kind, change->make);
    } catch (const RefusedDesign&) {
      continue;
    }
    diary += std::string(" ") + kind->name + " (" + std::to_string(choice) + ")";
  }
  const Appearance before = copy.look();
  copy.saveAndLoad();
  std::string faults = before.findDifferences(copy.look());
  if (!faults.empty()) faults = "loaded:\n" + faults;
  faults += findFaults(copy.getDocument());
  return faults.empty() ? "" : diary + ":\n" + faults;
}

}  // namespace

std::string findFaultsMidway(const Design& design, const ADocument& document) {
  std::vector<const ChangeKind*> kinds = EditedCopy(design, document).findChangeKinds();
  std::erase_if(kinds, [](const ChangeKind* kind) { return kind->leavesGaps; });
  Dice dice(static_cast<unsigned>(design.height * 1e6) + 2);
  std::vector<Step> steps;
  for (int i = 1 + dice.pick(4); i > 0; --i)
    steps.push_back({kinds[static_cast<std::size_t>(dice.pick(static_cast<int>(kinds.size())))], dice.pick(1000)});
  return findFaultsAfter(steps, [&](const std::vector<Step>& some) { return walk(design, document, some); });
}
