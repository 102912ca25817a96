/*
 * Finds the materials of an element, with their area and volume, by walking the bodies of its base
 * representation. Questions about materials and volume go to the element's pattern helper when it
 * has that cell, and otherwise straight to the same walk that the helper's versions here use. Area
 * comes from the bodies with or without a helper. The queries for materials only insert into the
 * caller's set, so what it held before stays.
 */
#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Geometry.h"
#include "Orbisk/SurfaceArea.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/PatternHelper.h"

namespace {

// Every body of the base representation, those of instances too. A body is of the material of its first face. What only
// lights up with the element, as rails do with their railing, is an element of its own and counts there.
void forEachBody(const Element* element, const std::function<void(const Geometry&, ElementId material)>& action) {
  if (!element || !element->getGRep()) return;
  visitPlacedNodes(*element->getGRep(), [&](const GNode& node, const Trf&) {
    // A hidden node ends the descent, so nothing beneath it counts.
    if (node.getVisibleType() != VisibleType::Shown) return false;
    const auto* geometry = as<Geometry>(&node);
    if (!geometry) return true;
    // One geometry may consist of several separate bodies, each with a material of its own. A body
    // without faces is passed over, since there is no first face to ask.
    for (const Owner<Geometry>& body : splitGeometryComponents(*geometry))
      if (const auto faces = body->getFaces(); !faces.empty()) action(*body, faces.front()->getMaterialId());
    return false;
  });
}

void addMaterialsOfBodies(const Element* element, ElementIdSet& materials) {
  forEachBody(element, [&](const Geometry&, ElementId material) {
    if (material.isValid()) materials.insert(material);
  });
}

double volumeOfBodies(const Element* element, ElementId wanted) {
  double sum = 0;
  forEachBody(element, [&](const Geometry& body, ElementId material) {
    // A body whose volume cannot be computed adds nothing: with wanted bodies of 2 and 3 and a
    // third that fails, the sum is 5.
    if (double volume = 0; material == wanted && body.computeVolume(volume) == ErrCode::ok) sum += volume;
  });
  return sum;
}

}  // namespace

void PatternHelper::getMaterials(ElementIdSet& materials, bool painted) const {
  if (!painted) addMaterialsOfBodies(getElement_(), materials);
}

double PatternHelper::calculateMaterialVolume(ElementId material) const {
  return volumeOfBodies(getElement_(), material);
}

const PatternHelper* Element::getPatternHelper() const { return getCell<PatternHelper>(); }
PatternHelper* Element::getPatternHelperForWrite() { return getCellForWrite<PatternHelper>(); }

PatternHelper* Element::getOrCreatePatternHelper() {
  // The cell is added only when there is none, so repeated calls give the same helper.
  if (!getPatternHelper()) addCell(makeOwner<PatternHelper>());
  return getPatternHelperForWrite();
}

// Nothing is painted in this host.
void Element::getMaterials_(ElementIdSet& materials, bool painted) const {
  if (const PatternHelper* helper = getPatternHelper())
    helper->getMaterials(materials, painted);
  else if (!painted)
    addMaterialsOfBodies(this, materials);
}

double Element::getMaterialArea_(ElementId wanted, bool painted) const {
  double sum = 0;
  // Null makes the walk return at once, so the painted area is 0.
  forEachBody(painted ? nullptr : this, [&](const Geometry& body, ElementId material) {
    if (material == wanted) sum += computeSurfaceArea(body);
  });
  return sum;
}

double Element::getMaterialVolume_(ElementId material) const {
  const PatternHelper* helper = getPatternHelper();
  return helper ? helper->calculateMaterialVolume(material) : volumeOfBodies(this, material);
}
