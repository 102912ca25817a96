#include "designs/laws/ShownBodies.h"

#include "Lumora/GInstance.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/RayHit.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/StyleSettings.h"
#include "Velkin/DBView.h"

bool ShownBody::isOver(const XYZ& place) const {
  return place.x >= box.getMin().x && place.x <= box.getMax().x && place.y >= box.getMin().y &&
         place.y <= box.getMax().y;
}

std::optional<ShownBody::Hit> ShownBody::cast(const XYZ& point, const XYZ& direction) const {
  if (!isOver(point)) return {};
  const auto hit = rayHitsTarget(toBody.transformPoint(point), toBody.transformVector(direction), *geometry, 1e-7);
  if (!hit) return {};
  return Hit{point.z + direction.z * hit->t, placement.transformVector(hit->face->evaluate({hit->u, hit->v}).normal)};
}

std::vector<double> ShownBody::findTops(const XYZ& place) const {
  const SolidShapePtr& shape = geometry->getSolidBody().getShape();
  if (!shape || !isOver(place)) return {};
  constexpr double sameHeight = 1e-3;
  const XYZ above = toBody.transformPoint(atHeight(place, box.getMax().z + 1)), down = toBody.transformVector(-zAxis);
  std::vector<double> tops;
  double last = -1;
  for (const auto& [index, distance] : shape->findHits(above, down, 1e-7)) {
    if (distance < last + sameHeight) continue;
    last = distance;
    const Face& face = *geometry->getSolidBody().getFaces()[static_cast<std::size_t>(index)];
    const XYZ normal = face.evaluate(face.projectPntToSurf(above + down * distance).uv).normal;
    if (placement.transformVector(normal).z > 0) tops.push_back(box.getMax().z + 1 - distance);
  }
  return tops;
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
