#pragma once
#include <functional>
#include <map>

#include "Lumora/GNode.h"
#include "Tarvek/Trf.h"

class GRep;
class GVisitor;

// What to do with nodes, by their kind number.
using GVisitorActionMap = std::map<int, std::function<void(GVisitor&, GNode&)>>;

// Walks a tree to change it. A node without an action has its sub-nodes visited; an action asks for that itself.
class GVisitor {
 public:
  explicit GVisitor(const GVisitorActionMap& actions) : m_actions(actions) {}
  void visit(GNode& node);
  void visitSubNodes(GNode& node);

 private:
  const GVisitorActionMap& m_actions;
};

// Reads a tree with everything at its place in the model, the symbols that instances draw included. The action answers
// whether to go on below the node.
using PlacedNodeAction = std::function<bool(const GNode& node, const Trf& placement)>;
void visitPlacedNodes(const GNode& node, const PlacedNodeAction& action, const Trf& placement = {});

// Moves trees, or copies of them.
class GCopyTrfVisitor {
 public:
  explicit GCopyTrfVisitor(const Trf& trf = {}) : m_trf(trf) {}
  // None when a node cannot take the transform.
  Owner<GNode> exec(const GNode& node) const;
  Owner<GRep> exec(const GRep& representation) const;
  Err modify(GNode& node) const { return node.transform(m_trf); }

 private:
  Trf m_trf;
};

namespace GOutliner {
// None when nothing is shown. Hidden nodes do not count.
std::optional<Outline> computeOutline(const GNode& node);
void computeAndSetBBox(GRep& representation);
}  // namespace GOutliner
