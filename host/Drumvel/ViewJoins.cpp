/*
 * Finds coincident faces in what a view has drawn of two elements and hands them on to have their
 * overlapping edges converted. Both entry points run through mergeFacesInView, whose flag selects
 * either the faces in the cut plane or the others.
 */
#include "Drumvel/ViewJoins.h"

#include "Drumvel/CleanPairGStep.h"
#include "Lumora/GRep.h"
#include "Orbisk/CoincidentFaces.h"
#include "Velkin/DBView.h"

namespace {

// Plain pointers into the drawn graphics, valid while mergeFacesInView holds the shared pointers
// to them.
struct FaceInView {
  Geometry* geometry;
  const Face* face;
  Outline box;
};

// Goes down through the groups and stops at a geometry.
void collectFacesInView(GNode& node, const Plane& cutPlane, bool ofCut, std::vector<FaceInView>& faces) {
  auto* geometry = as<Geometry>(&node);
  for (int i = 0; !geometry && i < node.numSubNodes(); ++i)
    collectFacesInView(*node.getSubNode(i), cutPlane, ofCut, faces);
  if (!geometry) return;
  // The plane is wrapped in a face so that the same coincidence test serves for the cut.
  const Face sheet(cutPlane.copy());
  for (const Face* face : geometry->getFaces())
    if (facesAreCoincident(*face, sheet) == ofCut) faces.push_back({geometry, face, face->computeBBox()});
}

void mergeFacesInView(const DBView& view, ElementId a, ElementId b, bool ofCut) {
  const std::shared_ptr<GRep> first = view.getGRep_Impl(a), second = view.getGRep_Impl(b);
  if (!first || !second) return;
  std::vector<FaceInView> ofFirst, ofSecond;
  collectFacesInView(*first, view.getProjectionPlane(), ofCut, ofFirst);
  collectFacesInView(*second, view.getProjectionPlane(), ofCut, ofSecond);
  // The cheap tests of material and box come first. The coincidence test runs last and sets
  // sameSense for the call below.
  for (const FaceInView& one : ofFirst)
    for (const FaceInView& other : ofSecond)
      if (bool sameSense = false; one.face->getMaterialId() == other.face->getMaterialId() &&
                                  one.box.intersects(other.box, vertexTolerance) &&
                                  facesAreCoincident(*one.face, *other.face, &sameSense))
        convertOverlappingSegmentsToEdges(*one.geometry, *one.face, *other.geometry, *other.face, !sameSense);
}

}  // namespace

void cleanViewSpecific(const DBView& view, const Element& element) {
  Arr<const CleanPairGStep*> pairs;
  CleanPairGStep::getAllCleanPairSteps(&element, pairs);
  for (const CleanPairGStep* pair : pairs) mergeFacesInView(view, element.getId(), pair->getWithId(), false);
}

void resolveJoin(const DBView& view, const Element& a, const Element& b) {
  mergeFacesInView(view, a.getId(), b.getId(), true);
}
