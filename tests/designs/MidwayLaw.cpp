#include "designs/MidwayLaw.h"

#include "Drumvel/Floor.h"
#include "designs/Building.h"
#include "designs/Outing.h"
#include "designs/PlanLaw.h"
#include "designs/RailingLaw.h"
#include "designs/WholeLaw.h"
#include "railing/element/BaseRailing.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/run/StairsRun.h"

namespace {

struct Step {
  const Detour* detour;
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
  Outing outing(design, document);
  std::string diary = "after";
  for (const auto& [detour, choice] : steps) {
    const std::optional<Change> change = outing.prepare(*detour, choice);
    if (!change) continue;
    try {
      outing.carryOut(*detour, change->make);
    } catch (const RefusedDesign&) {
      continue;
    }
    diary += std::string(" ") + detour->name + " (" + std::to_string(choice) + ")";
  }
  const Appearance before = outing.look();
  outing.saveAndLoad();
  std::string faults = before.findDifferences(outing.look());
  if (!faults.empty()) faults = "loaded:\n" + faults;
  faults += findFaults(outing.getDocument());
  return faults.empty() ? "" : diary + ":\n" + faults;
}

}  // namespace

std::string findFaultsMidway(const Design& design, const ADocument& document) {
  std::vector<const Detour*> detours = Outing(design, document).findDetours();
  std::erase_if(detours, [](const Detour* detour) { return detour->leavesGaps; });
  Dice dice(static_cast<unsigned>(design.height * 1e6) + 2);
  std::vector<Step> steps;
  for (int i = 1 + dice.pick(4); i > 0; --i)
    steps.push_back({detours[static_cast<std::size_t>(dice.pick(static_cast<int>(detours.size())))], dice.pick(1000)});
  return findFaultsAfter(steps, [&](const std::vector<Step>& some) { return walk(design, document, some); });
}
