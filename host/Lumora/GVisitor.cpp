/*
 * Walks node trees in two ways: GVisitor picks an action by kind number, while visitPlacedNodes
 * also follows instances into their symbols and combines the placements on the way. The outliner
 * builds on the second walk to measure boxes, and the copy visitor modifies a copy of a node.
 */
#include "Lumora/GVisitor.h"

#include <map>

#include "Lumora/GInstance.h"
#include "Orbisk/Geometry.h"

void GVisitor::visit(GNode& node) {
  const auto action = m_actions.find(node.kindNumber());
  // An action replaces the descent, so it has to call visitSubNodes itself if the walk is to go
  // deeper.
  if (action == m_actions.end())
    visitSubNodes(node);
  else
    action->second(*this, node);
}

void GVisitor::visitSubNodes(GNode& node) {
  for (int i = 0; i < node.numSubNodes(); ++i) visit(*node.getSubNode(i));
}

namespace {

void visitPlaced(const GNode& node, const PlacedNodeAction& action, const Trf& placement,
                 const EnteredSymbols& entered) {
  // False skips this node's symbol and sub-nodes; its siblings are still visited.
  if (!action(node, placement)) return;
  if (const auto* instance = as<GInstance>(&node)) {
    const GRep* symbol = instance->getSymbolGRep();
    // The chain of entered symbols lives on the call stack. It blocks a symbol only inside itself,
    // so two instances side by side both draw it.
    if (symbol && !entered.contains(*symbol))
      visitPlaced(*symbol, action, Trf::concatTrf(placement, instance->getTrf()), {entered, *symbol});
  }
  for (int i = 0; i < node.numSubNodes(); ++i) visitPlaced(*node.getSubNode(i), action, placement, entered);
}

}  // namespace

void visitPlacedNodes(const GNode& node, const PlacedNodeAction& action, const Trf& placement) {
  visitPlaced(node, action, placement, {});
}

Owner<GNode> GCopyTrfVisitor::exec(const GNode& node) const {
  Owner<GNode> copy = node.copyObject();
  // When modify reports an error, the half-changed copy is discarded and the caller gets null.
  return modify(*copy) ? nullptr : std::move(copy);
}

Owner<GRep> GCopyTrfVisitor::exec(const GRep& representation) const {
  return Owner<GRep>(static_cast<GRep*>(exec(static_cast<const GNode&>(representation)).relinquish()));
}

// A symbol that instances only shift is measured once, however often it is drawn.
static Outline measureOutline(const GNode& node, std::map<const GRep*, Outline>& ofSymbols) {
  Outline box;
  visitPlacedNodes(node, [&](const GNode& shown, const Trf& placement) {
    // Hides the whole branch, not just this node.
    if (shown.getVisibleType() == VisibleType::Hidden) return false;
    const auto* instance = as<GInstance>(&shown);
    const GRep* symbol = instance ? instance->getSymbolGRep() : nullptr;
    const Trf trf = symbol ? Trf::concatTrf(placement, instance->getTrf()) : placement;
    // Turning a finished box would give one that is too large, so a symbol that is not merely
    // shifted is walked with its full placement instead.
    if (!symbol || !trf.isTranslation()) {
      box.grow(shown.computeOwnOutline(placement));
      return !as<Geometry>(&shown);  // which measures its faces and edges itself
    }
    // The empty entry goes in before the symbol is measured, so a symbol that draws itself finds
    // it and stops. Map iterators stay valid while nested calls insert more.
    const auto [known, isNew] = ofSymbols.try_emplace(symbol);
    if (isNew) known->second = measureOutline(*symbol, ofSymbols);
    // A box of 0 to 2 along x shifted by 5 adds 5 to 7; an empty one has no corners to shift.
    if (const Outline& own = known->second; !own.isEmpty())
      box.grow(Outline(own.getMin() + trf.origin, own.getMax() + trf.origin));
    return false;
  });
  return box;
}

std::optional<Outline> GOutliner::computeOutline(const GNode& node) {
  // The table lasts for one call, so a symbol changed later is measured afresh.
  std::map<const GRep*, Outline> ofSymbols;
  const Outline box = measureOutline(node, ofSymbols);
  return box.isEmpty() ? std::nullopt : std::optional(box);
}

void GOutliner::computeAndSetBBox(GRep& representation) {
  representation.setBBox_(computeOutline(representation).value_or(Outline()));
}
