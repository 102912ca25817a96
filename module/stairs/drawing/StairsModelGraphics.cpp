// A stairs in a section, or in a 3D view that cuts it.
#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "frame/Categories.h"
#include "stairs/drawing/StairsGRepGenerator.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/solid/JoinedGeometry.h"

using namespace StairsGRepUtils;

namespace {

// The cut solids of one instance, by the element from which each comes.
struct CutSolids {
  // Both arrays run in step: the solid at an index comes from the id at the same index. The
  // geometries are only pointed to, not owned.
  Arr<ElementId> ids;
  Arr<Geometry*> geometries;
};

// Components that are cast in one piece show no joint.
void cleanJoinedComponentFaces(const StairsElement& stairs, const CutSolids& solids) {
  // The pairs hold positions in `ids`, not element ids, and the same positions select the
  // geometries. Each pair loses the faces in which its two solids touch.
  Arr<std::pair<int, int>> pairs;
  findCleanPairIndexPairs(&stairs, solids.ids, &pairs);
  for (const auto& [a, b] : pairs)
    convertCoincidentFaceSegmentsToEdges(nullptr, *solids.geometries[static_cast<std::size_t>(a)],
                                         *solids.geometries[static_cast<std::size_t>(b)]);
}

}  // namespace

// Repeats the layout of the stored model, but with real solids that the cutter has worked on.
// Stories come first, story i at i times the height with tag i, then the instances on levels with
// their own tags and offsets.
Owner<GRep> StairsGRepGenerator::generateModelGRep(const GenericCutterBase& cutter) const {
  Owner<GRep> root = makeElementGraphics(getCategoryGraphicsStyle(StairsCategory::stairs));
  for (int i = 0, count = m_stairs->getNumberOfStories(); i < count; ++i)
    root->attachSubNode(generateInstanceModelGraphics(cutter, i, i * m_stairs->getHeight()));
  for (const ElementId level : m_stairs->getLevelsOfInstances()) {
    double offset = 0;
    const int tag = m_stairs->getGTagOfInstanceOnLevel(level, &offset);
    root->attachSubNode(generateInstanceModelGraphics(cutter, tag, offset));
  }
  addNumberReferencesOfMember(*root);
  return root;
}

Owner<GGroup> StairsGRepGenerator::generateInstanceModelGraphics(const GenericCutterBase& cutter, int tag,
                                                                 double offset) const {
  Owner<GGroup> instance = makeGroup();
  // Without instances on levels the group keeps the tag -1 and is not marked as an instance.
  if (!m_stairs->getLevelsOfInstances().empty()) {
    instance->setTag(tag);
    instance->setFlag(GNodeFlag::instanceGroup, true);
  }

  CutSolids solids;
  const auto cutSolid = [&](Owner<Geometry> solid, ElementId id, bool isTagged, ElementId category) -> Owner<GGroup> {
    // The solid moves to its storey before the cut, because one cutter serves all instances at
    // their real heights. A missing solid or a failed move returns before anything is appended,
    // which keeps both arrays equally long.
    if (!solid || (offset != 0 && solid->move(zAxis * offset) != ErrCode::ok)) return nullptr;
    solids.ids.append(id);
    // The id is always recorded for the joints, but only a tagged solid passes it on for its
    // graphics; the others pass the invalid id.
    return cutGeometryForView(isTagged ? id : invalidElementId, solid.get(), cutter, category,
                              &solids.geometries.emplace_back());
  };
  const auto addComponent = [&](const StairsCompGeomInfo& component, ElementId category) {
    const ElementId id = component.getElementId();
    Owner<GGroup> group = makeGroup(m_stairs->getComponentGInstanceTag(tag, id));
    // Treads and risers are listed under the id of their symbol, the supporting body under the id
    // of the component. One component can therefore hold two entries in `solids`.
    group->attachSubNode(
        cutSolid(component.getTriserGeometry(), component.getTriserSymbolId(), true, StairsCategory::treadsAndRisers));
    group->attachSubNode(cutSolid(component.getSupportGeometry(), id, false, category));
    instance->attachSubNode(std::move(group));
  };
  for (const RunGeomInfo* run : m_stairs->getRunGeomInfos()) addComponent(*run, StairsCategory::stairs);
  for (const LandingGeomInfo* landing : m_stairs->getLandingGeomInfos()) addComponent(*landing, StairsCategory::stairs);
  for (const SupportGeomInfo* support : m_stairs->getSupportGeomInfos())
    addComponent(*support, StairsCategory::supports.below);
  // A joint may lie between any two components, so all of them must be cut first. The list covers
  // this instance alone, so solids of different storeys are never paired here.
  cleanJoinedComponentFaces(m_stairs->getStairsElement(), solids);
  return instance;
}
