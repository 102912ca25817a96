#include "Lumora/GCurve.h"
#include "Lumora/GRep.h"
#include "Lumora/Pick.h"
#include "Orbisk/Geometry.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/GeomStep.h"

// The solid is the first node of the base representation.

const Geometry* Element::getGeometry() const {
  static const Geometry none;
  if (getGeomSteps().firstBRepGStep() < 0) return nullptr;
  const Geometry* solid =
      m_baseGRep && m_baseGRep->numSubNodes() > 0 ? as<Geometry>(m_baseGRep->getSubNode(0)) : nullptr;
  return solid ? solid : &none;
}

Geometry* Element::getGeometryForWrite() {
  const int first = getGeomSteps().firstBRepGStep();
  if (first < 0) return nullptr;
  GRep& representation = *getOrCreateAndAddBaseGRep();
  if (representation.numSubNodes() == 0 || !as<Geometry>(representation.getSubNode(0)))
    representation.attachSubNode(makeOwner<Geometry>(), 0);
  auto* solid = static_cast<Geometry*>(representation.getSubNode(0));
  // Set at each call, for a rollback makes new steps.
  GeomStep* running = m_document ? m_document->regeneration().runningSolidStep() : nullptr;
  solid->setGeomGenerator(running && running->getElement() == this ? running : m_geomSteps->findGStep(first));
  return solid;
}

// Undo may share the representation: it is copied before a change then.
GRep* Element::getGRepForWrite() {
  if (m_baseGRep.use_count() > 1) m_baseGRep.reset(static_cast<GRep*>(m_baseGRep->copyObject().relinquish()));
  return m_baseGRep.get();
}

GRep* Element::getOrCreateAndAddBaseGRep() {
  if (!m_baseGRep) {
    m_baseGRep = std::make_shared<GRep>();
    m_baseGRep->setElementId(m_id);
  }
  return getGRepForWrite();
}

const GNode* Element::getGeometryFromId(int id) const {
  const auto bearsId = [&](const GNode* node) {
    const auto* curve = as<GCurve>(node);
    return node && (curve ? static_cast<int>(curve->getId()) : node->getTag()) == id;
  };
  if (id == noGeomId) return nullptr;
  if (const Geometry* solid = getGeometry())
    for (int i = 0; i < solid->numSubNodes(); ++i)
      if (const GNode* node = solid->getSubNode(i); bearsId(node)) return node;
  Arr<const GNode*> loose;
  for (const auto& step : getGeomSteps().all()) {
    step->getNonBRepGeomPtrs(loose);
    const auto found = std::ranges::find_if(loose, bearsId);
    if (found != loose.end()) return *found;
  }
  return nullptr;
}

const GNode* GeomStep::getGeomFromId(int id) const { return m_element ? m_element->getGeometryFromId(id) : nullptr; }

Err Element::convertPickToGeomRef(const ElemPick& pick, GeomRef& ref) const {
  Arr<int> tags = pick.getTags();
  ref = GeomRef(m_id, tags.empty() ? noGeomId : tags.back());
  if (!tags.empty()) tags.pop_back();
  ref.setIntermediateTags(std::move(tags));
  return ErrCode::ok;
}

Err Element::convertGeomRefToPick(const GeomRef& ref, ElemPick& pick) const {
  if (ref.getElementId() != m_id) return ErrCode::failed;
  pick = ElemPick(m_id, ref.getIntermediateTags());
  if (ref.getReferenceId() != noGeomId) pick.getTags().append(ref.getReferenceId());
  return ErrCode::ok;
}
