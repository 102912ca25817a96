/*
 * Implements the group node that owns its sub-nodes and passes transforms down to them, plus a
 * helper that adds a face for picking.
 */
#include "Lumora/GRep.h"

#include "Orbisk/Face.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Trf.h"

RUNTIME_CLASS_IMPL(GGroup, 1, makeADDEntry("m_subNodes", &Self::m_subNodes))
RUNTIME_CLASS_IMPL(GRep, 1, makeADDEntry("m_objectType", &Self::m_objectType),
                   makeADDEntry("m_isSymbol", &Self::m_isSymbol), makeADDEntry("m_box", &Self::m_box))

void GGroup::attachSubNode(Owner<GNode> node, int position) {
  if (!node) return;
  m_subNodes.insertAt(position < 0 ? m_subNodes.size() : static_cast<std::size_t>(position), std::move(node));
}

Err GGroup::transform(const Trf& trf) {
  // A failure does not stop the loop, so the remaining nodes are still moved; the last error is
  // returned.
  Err result = ErrCode::ok;
  for (Owner<GNode>& node : m_subNodes)
    if (const Err err = node->transform(trf)) result = err;
  return result;
}

void attachGFaceEnvelope(GGroup& group, const Face& face, VisibleType type) {
  // The copy lets the group own the envelope and leaves the visibility of the given face alone.
  Owner<Face> envelope = face.copy();
  envelope->setVisibleType(type);
  group.attachSubNode(std::move(envelope));
}
