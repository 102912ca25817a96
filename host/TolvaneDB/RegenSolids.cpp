#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/RegenRound.h"

// The solid steps of an element change one solid in place. Each leaves a copy for the next one, so that a round can
// start at the first step that is due, and go back to one that is woken after a later one has run. Copies share their
// content.

namespace {

constexpr int elementObjectType = 3;

void setContent(Geometry& solid, const Geometry* content) {
  solid.clear();
  if (content) solid.transferContent(*content->copy());
}

}  // namespace

std::vector<RegenNode*> Regeneration::Round::solidsBehind(const RegenNode& node) const {
  std::vector<RegenNode*> solids = RegenGraph::solidsAmong(m_graph.nodesOf(node.element));
  solids.erase(solids.begin(), std::next(std::ranges::find(solids, &node)));
  return solids;
}

// Where nothing is kept, as in a copy or behind a step that failed, the step before must run as well.
void Regeneration::Round::wakeWhereSolidIsKept(RegenNode& node) {
  const Element* element = m_regeneration.m_document.getElement(node.element);
  const GeomStep* step = element ? element->getGeomSteps().findGStep(static_cast<int>(node.atom.third)) : nullptr;
  if (!step || step->m_solidBefore) return;
  const std::vector<RegenNode*> solids = RegenGraph::solidsAmong(m_graph.nodesOf(node.element));
  const auto at = std::ranges::find(solids, &node);
  if (at != solids.begin() && !stateOf(**std::prev(at)).hasRun) wake(**std::prev(at));
}

// What a round changes must not be seen by undo, which shares the representation: each round makes a new one, with the
// solid as its first node. The finish attaches the rest.
void Regeneration::Round::refreshGraphics(Element& element) {
  if (!m_refreshed.insert(element.getId()).second) return;
  element.preTouchElement();
  const Geometry* solid = element.getGeometry();
  auto fresh = std::make_shared<GRep>();
  fresh->setObjectType(elementObjectType);
  fresh->setElementId(element.getId());
  if (solid) fresh->attachSubNode(solid->copy());
  element.m_baseGRep = std::move(fresh);
}

void Regeneration::Round::startSolid(Element& element, const RegenNode& node, GeomStep& step) {
  m_solidStep = &step;
  Geometry& solid = *element.getGeometryForWrite();
  const auto [run, isFirst] = m_solidRuns.try_emplace(element.getId());
  if (isFirst) {
    run->second.before = makeOwner<Geometry>();
    run->second.before->transferContent(solid);
  }
  const bool isLate = std::ranges::any_of(solidsBehind(node), [&](RegenNode* later) { return stateOf(*later).hasRun; });
  if (isFirst || isLate) setContent(solid, step.m_solidBefore.get());
}

// An empty solid is a result too; but when it comes from a failure, the solid from before the round comes back.
void Regeneration::Round::endSolid(Element& element, const RegenNode& node, bool failed) {
  m_solidStep = nullptr;
  SolidRun& run = m_solidRuns[element.getId()];
  const std::vector<RegenNode*> later = solidsBehind(node);
  if (failed && (!run.failed || std::ranges::find(later, run.failed) != later.end())) run.failed = &node;
  Geometry& solid = *element.getGeometryForWrite();
  if (!later.empty()) {
    if (GeomStep* step = element.m_geomSteps->findGStep(static_cast<int>(later.front()->atom.third)))
      step->m_solidBefore = std::shared_ptr<const Geometry>(solid.copy().relinquish());
    return;
  }
  if (!run.failed || !solid.geomIsEmpty()) return;
  setContent(solid, run.before.get());
  for (const RegenNode* other : solidsBehind(*run.failed))
    if (GeomStep* step = element.m_geomSteps->findGStep(static_cast<int>(other->atom.third)))
      step->m_solidBefore = nullptr;
}
