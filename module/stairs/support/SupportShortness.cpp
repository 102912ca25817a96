// Whether the supports before and behind it leave anything of a support. All in a row are judged together, from their
// paths and bodies, so that they come to the same answer whatever was stored.
#include "stairs/support/SupportShortness.h"

#include "TolvaneDB/ADocument.h"
#include "frame/AtomKinds.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportGeomSteps.h"
#include "stairs/support/StairsSupportUtils.h"
#include "stairs/support/SupportParents.h"

RUNTIME_CLASS_TEST_ONLY(DetermineSupportShortnessRegenStep)

namespace {

using NextSupport = JoinedSupport (StairsSupport::*)(int) const;

// A straight flight never goes without its supports, and neither does one that meets another flight. Beside the fillet
// of a winder nothing would fill the gap: the line and the helix there end where they are.
bool canBeShort(const StairsSupport& support) {
  const auto* run = as<StairsRun>(support.getHostComponent());
  return !run || (!run->isStraightRun() && std::ranges::none_of(std::array{0, 1}, [&](int end) {
    const JoinedSupport joined = support.getLogicJoinedSupportAtEnd(end);
    return joined && (StairsSupportUtils::areSupportsOnDifferentRuns(support, *joined.support) ||
                      (run->isWinderRun() && as<GCylindricalHelix>(joined.support->getSupportPathCurve())));
  }));
}

// All that go on from that end, up to one that is never short. Answers whether the row comes back to the support.
bool collectRow(const StairsSupport& support, int end, NextSupport next, std::vector<JoinedSupport>& row) {
  ElementIdSet seen{support.getId()};
  for (JoinedSupport at = (support.*next)(end); at; at = (at.support->*next)(1 - at.end)) {
    if ((at.end != 0 && at.end != 1) || !at.support->getSupportPathCurve()) return false;
    if (!seen.insert(at.support->getId()).second) return at.support == &support;
    row.push_back(at);
    if (!canBeShort(*at.support)) return false;
  }
  return false;
}

struct SupportRow {
  std::vector<JoinedSupport> supports;  // each with its end towards the one before it
  bool isRing = false;

  SupportRow(const StairsSupport& support, NextSupport next) {
    std::vector<JoinedSupport> behind;
    isRing = collectRow(support, 1, next, behind);
    if (!isRing) collectRow(support, 0, next, supports);
    std::ranges::reverse(supports);
    for (JoinedSupport& at : supports) at.end = 1 - at.end;
    supports.push_back({&support, 0});
    supports.insert(supports.end(), behind.begin(), behind.end());
  }

  std::vector<bool> findShort() const {
    std::vector<SupportInRow> row;
    for (const JoinedSupport& at : supports) row.push_back({at.support->getPathEnd(at.end), canBeShort(*at.support)});
    return StairsSupportUtils::findShortSupports(row, isRing);
  }
};

// Those of a component that have a path and a type.
template <class Use>
void forEachSupport(const StairsRunAndLanding& component, const Use& use) {
  for (const ElementId id : component.getStringerArr())
    if (const auto* support = component.getOther<StairsSupport>(id); support && support->getStairsSupportType())
      use(*support);
}

}  // namespace

std::vector<JoinedSupport> StairsSupport::getStoredRow(int end) const {
  std::vector<JoinedSupport> row;
  collectRow(*this, end, &StairsSupport::getJoinedSupportAtEndRegardlessOfShortness, row);
  return row;
}

bool StairsSupport::determineSupportIsShort() const {
  if (!getSupportPathCurve() || !canBeShort(*this)) return false;
  const SupportRow row(*this, &StairsSupport::getLogicJoinedSupportAtEnd);
  const auto at = std::ranges::find(row.supports, this, &JoinedSupport::support);
  return row.findShort()[static_cast<std::size_t>(at - row.supports.begin())];
}

DetermineSupportShortnessRegenStep::DetermineSupportShortnessRegenStep(ElementId component)
    : ComponentStepOf(Atom(SupportAtom::shortness, component), {ErrCode::ok, "No component found."}) {}

void DetermineSupportShortnessRegenStep::addParents(const StairsRunAndLanding& component, Arr<Atom>& atoms) const {
  using namespace SupportAtom;
  SupportParents parents(atoms);
  ElementIdSet named;
  forEachSupport(component, [&](const StairsSupport& support) {
    parents.kinds(support.getId(), {orphanRemoval, joinedSupports});
    if (named.contains(support.getId())) return;
    for (const JoinedSupport& at :
         SupportRow(support, &StairsSupport::getJoinedSupportAtEndRegardlessOfShortness).supports)
      if (named.insert(at.support->getId()).second)
        parents.kinds(at.support->getId(), {endJoins}).step(at.support->getSupportPathCurveLoopGStep());
  });
}

void DetermineSupportShortnessRegenStep::work(StairsRunAndLanding& component) {
  using StairsSupportUtils::traceSupport;
  ADocument& document = *component.getDocument();
  const auto settle = [&](ElementId id, bool isShort) {
    auto& support = *document.get<StairsSupport>(id);
    traceSupport("Determining shortness of support %I64d\n", id.asInteger64());
    if (support.isMoribund() || isShort == support.getIsShort()) return;
    traceSupport("Support shortness changed: %I64d\n", id.asInteger64());
    traceSupport("---------previous shortness=%d, now shortness=%d\n", !isShort, isShort);
    support.setIsShort(isShort);
    // Those beside it meet others then, and name them in the next round.
    document.postAfterExecutionCallback(makeOwner<TouchAtomCallback>(SupportAtom::isShort, id));
  };
  ElementIdSet settled;
  forEachSupport(component, [&](const StairsSupport& support) {
    if (settled.contains(support.getId())) return;
    if (!support.getSupportPathCurve() || !canBeShort(support)) return settle(support.getId(), false);
    const SupportRow row(support, &StairsSupport::getLogicJoinedSupportAtEnd);
    const std::vector<bool> isShort = row.findShort();
    for (std::size_t i = 0; i < isShort.size(); ++i)
      if (const StairsSupport& at = *row.supports[i].support;
          at.getHostCompId() == component.getId() && canBeShort(at) && settled.insert(at.getId()).second)
        settle(at.getId(), isShort[i]);
  });
}
