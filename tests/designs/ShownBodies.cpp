#include "designs/ShownBodies.h"

#include "Lumora/GInstance.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/RayHit.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/StyleSettings.h"
#include "Velkin/DBView.h"

std::optional<ShownBody::Hit> ShownBody::cast(const XYZ& point, const XYZ& direction) const {
  if (point.x < box.getMin().x || point.x > box.getMax().x || point.y < box.getMin().y || point.y > box.getMax().y)
    return {};
  const auto hit = rayHitsTarget(toBody.transformPoint(point), toBody.transformVector(direction), *geometry, 1e-7);
  if (!hit) return {};
  return Hit{point.z + direction.z * hit->t, placement.transformVector(hit->face->evaluate({hit->u, hit->v}).normal)};
}

static void collect(const GNode& root, const Trf& placement, ElementId style, ElementId symbol,
                    const std::shared_ptr<const GRep>& graphics, std::vector<ShownBody>& bodies) {
  if (root.getVisibleType() != VisibleType::Shown) return;
  if (root.getGStyleId().isValid()) style = root.getGStyleId();
  if (const auto* instance = as<GInstance>(&root)) symbol = instance->getGSymbolGRepId().getSymbolId();
  if (const auto* geometry = as<Geometry>(&root)) {
    const Outline box = geometry->computeOwnOutline(placement);
    if (box.isEmpty()) return;
    bodies.push_back({graphics, geometry, placement, placement, box, CategoryTable::getCategoryId(style), symbol});
    bodies.back().toBody.invert();
    return;
  }
  const auto visit = [&](const GNode& node, const Trf& itsPlacement) {
    if (&node != &root) collect(node, itsPlacement, style, symbol, graphics, bodies);
    return &node == &root;
  };
  visitPlacedNodes(root, visit, placement);
}

std::vector<ShownBody> collectShownBodies(const DBView& view, const Element& element) {
  std::vector<ShownBody> bodies;
  if (const std::shared_ptr<const GRep> graphics = view.getGRep_Impl(element.getId()))
    collect(*graphics, {}, invalidElementId, invalidElementId, graphics, bodies);
  return bodies;
}
