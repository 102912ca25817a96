/*
 * Builds a new tree from what a cutter leaves of an old one, without changing the old one.
 * attachRest decides for each node by its box whether to copy, cut or drop it, and groups lead
 * back to it through cutGroup. For a crossed instance a nested TreeCut works in the symbol's own
 * space, and its result is embedded in the copied instance.
 */
#include "Lumora/GRepCutVisitor.h"

#include "Lumora/GInstance.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/ViewCutters.h"
#include "Tarvek/Engine.h"

namespace GRepCutVisitor {
namespace {

class TreeCut {
 public:
  TreeCut(const GenericCutterBase& cutter, const FaceFinisher& finish, const EnteredSymbols& entered = {})
      : m_cutter(cutter), m_finish(finish), m_entered(entered) {}

  Owner<GRep> cutRepresentation(const GRep& representation) const {
    Owner<GRep> result = cutGroup(representation);
    // Measured last, since the cut may have made the content smaller.
    GOutliner::computeAndSetBBox(*result);
    return result;
  }

 private:
  template <class Group>
  Owner<Group> cutGroup(const Group& group) const {
    Owner<Group> result = cloneAs(group);
    // Cloning keeps the group's type and own data; its children are then added again one by one as
    // far as they survive.
    result->deleteSubNodes();
    for (int i = 0; i < group.numSubNodes(); ++i) attachRest(*result, *group.getSubNode(i));
    return result;
  }

  void attachRest(GGroup& parent, const GNode& node) const {
    const std::optional<Outline> box = GOutliner::computeOutline(node);
    // A node that shows nothing has no box and counts as kept. Above 0 is wholly kept, 0 is
    // crossed, and below 0 is removed.
    const int position = box ? m_cutter.bboxPositionWithRespectToCutter(*box) : 1;
    if (position > 0) return parent.attachSubNode(node.copyObject());
    // A curve that lies in a cutting plane counts as removed by its box, but is kept.
    if (const auto* curve = as<GCurve>(&node)) {
      for (Owner<GCurve>& piece : m_cutter.cutGCurve(*curve)) parent.attachSubNode(std::move(piece));
    } else if (const auto* group = as<GGroup>(&node)) {
      // Groups are entered even when their box counts as removed, because they may hold such a
      // curve. One that loses all its nodes stays as an empty group.
      parent.attachSubNode(cutGroup(*group));
    } else if (position == 0) {
      parent.attachSubNode(cutCrossed(node));
    }
  }

  Owner<GNode> cutCrossed(const GNode& node) const {
    if (const auto* instance = as<GInstance>(&node)) return cutInstance(*instance);
    if (const auto* geometry = as<Geometry>(&node)) return cutGeometry(*geometry);
    const auto* face = as<Face>(&node);
    if (!face) return node.copyObject();
    // A lone face is wrapped in a body so that the same cut serves both; the body takes over the
    // face's tag, flags and style.
    Geometry sheet;
    sheet.assignGInfo(*face);
    sheet.acquireFace(face->copy());
    return cutGeometry(sheet);
  }

  Owner<GNode> cutGeometry(const Geometry& geometry) const {
    std::optional<CutGeometry> cut = m_cutter.cutGeometry(geometry);
    if (!cut || cut->allKept) return geometry.copyObject();
    // An empty std::function throws when called, so it is tested first.
    if (m_finish)
      for (Face* face : cut->newFaces) m_finish(*face);
    return std::move(cut->geometry);
  }

  Owner<GNode> cutInstance(const GInstance& instance) const {
    Owner<GInstance> result = instance.copy();
    // The cutter is brought into the symbol's space by the inverse placement: for an instance
    // shifted by 10 along x, a plane at x = 12 cuts the symbol at x = 2. A placement without an
    // inverse leaves the instance uncut.
    Trf back = instance.getTrf();
    if (!back.invert()) return result;
    Owner<GenericCutterBase> atSymbol = m_cutter.clone();
    atSymbol->transform(back);
    // An instance without a symbol has no box and was copied whole in attachRest, so the pointer
    // is not null here.
    const GRep& symbol = *instance.getSymbolGRep();
    // A symbol met again inside itself gets an empty representation, which ends the recursion.
    result->embedViewSpecificSymbolGRep(
        m_entered.contains(symbol) ? makeOwner<GRep>()
                                   : TreeCut(*atSymbol, m_finish, {m_entered, symbol}).cutRepresentation(symbol));
    return result;
  }

  // The cutter and finisher are held by reference and must outlive this object.
  const GenericCutterBase& m_cutter;
  const FaceFinisher& m_finish;
  EnteredSymbols m_entered;
};

}  // namespace

Owner<GRep> cutGRep(const GRep& representation, const GenericCutterBase& cutter, const FaceFinisher& finish) {
  return TreeCut(cutter, finish).cutRepresentation(representation);
}

}  // namespace GRepCutVisitor
