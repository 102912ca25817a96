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

// Where nothing is kept, as in a copy or behind a step that failed, the step before must run as well.
void Regeneration::Round::wakeWhereSolidIsKept(RegenNode& node) {
  const Element* element = m_regeneration.m_document.getElement(node.element);
  const GeomStep* step = element ? element->getGeomSteps().findGStep(static_cast<int>(node.atom.third)) : nullptr;
  if (!step || step->m_solidBefore) return;
  RegenNode* previous = nullptr;
  for (const auto& other : m_graph.nodesOf(node.element))
    if (other->isSolid() && node.isLaterSolidThan(*other) && (!previous || other->isLaterSolidThan(*previous)))
      previous = other.get();
  if (previous && !stateOf(*previous).hasRun) wake(*previous);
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
  const bool isLate = std::ranges::any_of(m_graph.nodesOf(element.getId()), [&](const auto& other) {
    return other->isLaterSolidThan(node) && stateOf(*other).hasRun;
  });
  if (isFirst || isLate) setContent(solid, step.m_solidBefore.get());
}

// An empty solid is a result too; but when it comes from a failure, the solid from before the round comes back.
void Regeneration::Round::endSolid(Element& element, const RegenNode& node, bool failed) {
  m_solidStep = nullptr;
  SolidRun& run = m_solidRuns[element.getId()];
  if (failed && (!run.failed || run.failed->isLaterSolidThan(node))) run.failed = &node;
  Geometry& solid = *element.getGeometryForWrite();
  const RegenNode* next = nullptr;
  for (const auto& other : m_graph.nodesOf(element.getId()))
    if (other->isLaterSolidThan(node) && (!next || next->isLaterSolidThan(*other))) next = other.get();
  if (next) {
    if (GeomStep* step = element.m_geomSteps->findGStep(static_cast<int>(next->atom.third)))
      step->m_solidBefore = std::shared_ptr<const Geometry>(solid.copy().relinquish());
    return;
  }
  if (!run.failed || !solid.geomIsEmpty()) return;
  setContent(solid, run.before.get());
  for (const auto& other : m_graph.nodesOf(element.getId()))
    if (other->isLaterSolidThan(*run.failed))
      if (GeomStep* step = element.m_geomSteps->findGStep(static_cast<int>(other->atom.third)))
        step->m_solidBefore = nullptr;
}
