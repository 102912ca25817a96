// What the host asks a stairs when it draws.
#include "Drumvel/Floor.h"
#include "Drumvel/ViewJoins.h"
#include "Lumora/Annotations.h"
#include "Lumora/GInstance.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Geometry.h"
#include "Velkin/DBView.h"
#include "Velkin/Level.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "stairs/drawing/PlanCut.h"
#include "stairs/drawing/StairsCutMarkInfoCache.h"
#include "stairs/drawing/StairsGRepGenerator.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/run/StairsRun.h"
#include "stairs/solid/JoinedFloors.h"
#include "stairs/solid/JoinedGeometry.h"

using namespace StairsGRepUtils;

// -- For a view

static const CurveLoop* findPathAtTop(const Element* top) {
  // A landing answers with its own path. Without one the search moves on to its joined component
  // 0, which counts only when it is a run, so a landing joined to another landing gives null and
  // no arrow is drawn.
  if (const auto* landing = as<StairsLanding>(top)) {
    if (landing->getLandingPath()) return landing->getLandingPath();
    top = landing->getJoinedStairsComponent(0);
  }
  const auto* run = as<StairsRun>(top);
  return run ? run->getRunPath2D() : nullptr;
}

// The control that turns the stairs upside down, beyond its upper end.
static void addFlipArrow(const StairsElement& stairs, const DBView& view, GRep& graphics) {
  constexpr int flipCommand = 33137;
  constexpr double distanceInPixels = 8, sizeInPixels = 16;
  ElementId topId;
  double elevation = 0;
  stairs.getTopAndBottomComp(&topId, nullptr, &elevation, nullptr);
  const CurveLoop* path = findPathAtTop(stairs.getOtherElement(topId));
  if (!path || !path->last()) return;

  // The arrow points along the tangent at the end of the path and is shifted the same way by 8
  // pixels. The view converts these into a length in the model, so the gap looks alike at
  // different scales.
  const XYZ direction = path->last()->unitTangent(1, true);
  auto arrow = makeOwner<GFlipControl>(direction * view.convertPixelSizeIntoPhisical(distanceInPixels), direction,
                                       getStyleOfCategory(stairs, SketchCategory::arrowControls), flipCommand, 0,
                                       sizeInPixels, 0);
  arrow->setTag(std::numeric_limits<int>::max());
  auto placer = makeOwner<GScreenPlacer>();
  // The path is flat, so its own height says nothing about the top; the elevation of the top
  // component replaces it. The visible type is set on the placer and so governs the arrow inside
  // it.
  placer->position = atHeight(path->last()->getEnd(1), elevation);
  placer->setVisibleType(whileSelected);
  placer->attachSubNode(std::move(arrow));
  graphics.attachSubNode(std::move(placer));
}

// Tries a drawing made for the view first and falls back to the stored model. `shown` is written
// only once a generator exists; until then the caller's value stands, and the fallback below reads
// it.
Owner<GRep> StairsElement::generateGRep(const DBView& view, bool* shown) const {
  if (!shown) return warnAnd("invalid parameter", nullptr);
  const bool is3D = view.getKind() == DBViewKind::ThreeD;
  if (DebugModes::Stairs_SuppressDocumentation.isOn() || !m_baseLevelId.isValid() ||
      isStairsInEditing(getDocument(), getId()) || (is3D && DebugModes::Stairs_StairsUseModelIn3D.isOn()))
    return nullptr;

  if (const Owner<StairsGRepGenerator> generator = StairsGRepGenerator::createForStairs(*this, view)) {
    *shown = generator->isVisible();
    // Stored before the graphics are made, so the view has its cut mark info even if the generator
    // then answers null. It replaces the entry of an earlier drawing.
    m_cutMarkInfos[view.getId()] = std::make_shared<StairsCutMarkInfoCache>(*generator);
    if (Owner<GRep> graphics = generator->generateGRep()) {
      // Only a view that is not 3D and belongs to a level gets the flip arrow; a section without
      // an associated level has none.
      if (!is3D && view.getAssocLevelId().isValid()) addFlipArrow(*this, view, *graphics);
      return graphics;
    }
  }
  // A member of a multistory stairs that is not shown draws nothing. Any other stairs falls back
  // to its model graphics, cloned because the caller becomes the owner while the element keeps its
  // own.
  const bool showsModel = *shown || !MultistoryStairsMembership::isAMember(this);
  return showsModel && getGRep() ? cloneAs<GRep>(*getGRep()) : nullptr;
}

// The map keeps ownership. The pointer holds only until the view is drawn again, the entry is
// rebuilt or the map is cleared, so callers should not store it.
const StairsCutMarkInfoCache* StairsElement::getOrCreateCachedCutMarkInfo(const DBView& view) const {
  // An entry counts only while it still fits the view and the stairs. A stale one is treated like
  // a missing one and is overwritten below.
  if (const auto kept = m_cutMarkInfos.find(view.getId());
      kept != m_cutMarkInfos.end() && kept->second->fits(view, *this))
    return kept->second.get();
  warn("Cannot find the cache in the map?", 5);
  const Owner<StairsGRepGenerator> generator = StairsGRepGenerator::createForStairs(*this, view);
  if (!generator) return warnAnd("Cannot create StairsCutMarkInfoCache", nullptr);
  return (m_cutMarkInfos[view.getId()] = std::make_shared<StairsCutMarkInfoCache>(*generator)).get();
}

void StairsElement::fieldsReplaced() {
  Element::fieldsReplaced();
  // These infos were computed from the old field values. Each view gets a new one when it is next
  // drawn or asked for.
  m_cutMarkInfos.clear();
  m_isToBeFitted = false;
}

// Each level is the bottom of one storey, and the height is tested relative to it. With a stairs
// height of 3 and levels at 0 and 3, a height of 4 is tested as 4, then as 1. If the second
// passes, 3 - 0 equals the stairs height and `continuesBelow` becomes true; with levels at 0 and 5
// it would stay false for a height of 6.
bool StairsElement::isCuttedAtCurtainHeight(double height, bool* continuesBelow) const {
  assignOutput(continuesBelow, false);
  if (!MultistoryStairsMembership::isAMember(this)) return false;
  std::optional<double> below;
  for (const ElementId id : getSortedLevelsOfInstances(true)) {
    const auto* level = getOther<Level>(id);
    if (!level) continue;
    const double bottom = level->getElevation();
    if (passesThroughStorey(height - bottom, getStairsHeight())) {
      if (continuesBelow && below) *continuesBelow = doublesAlmostEqual(bottom - *below, getStairsHeight());
      return true;
    }
    // Reached only for a level that exists and did not match, so a missing level leaves the
    // previous one as the neighbour below. On the first level there is none, and `continuesBelow`
    // stays false.
    below = bottom;
  }
  return false;
}

// -- The model

void StairsElement::createModelGRep() {
  // The cut marks depend on the components that are about to be placed anew, so none may survive a
  // rebuild of the model.
  m_cutMarkInfos.clear();
  // Its own solid only serves to cut floors.
  if (Geometry* own = hasStairsCopyGeomGStep(this) ? getGeometryForWrite() : nullptr)
    own->setVisibleType(VisibleType::Hidden);
  ElementIdSet content;
  getStairsContentIds(&content);
  GRep& model = *getOrCreateAndAddBaseGRep();

  // Places the whole content once, shifted upwards by the offset. A component enters as an
  // instance naming its element id, not as a copy of its geometry. Without instances on levels
  // there is no group, and the components hang directly on the model.
  const auto addInstance = [&](int tag, double offset) {
    Owner<GGroup> group = getNumberOfInstances() > 0 ? makeGroup(tag) : nullptr;
    for (const ElementId id : content) {
      auto component = makeOwner<GInstance>(InstanceInfo{getDocument(), {.origin = zAxis * offset}, id});
      component->setTag(getComponentGInstanceTag(tag, id));
      (group ? *group : model).attachSubNode(std::move(component));
    }
    if (group) group->setFlag(GNodeFlag::instanceGroup, true);
    model.attachSubNode(std::move(group));
  };
  // Stories are stacked from the base: with a height of 3 and three stories, tags 0, 1 and 2 get
  // the offsets 0, 3 and 6. Instances on levels come in addition, with the tag and offset that
  // belong to their level. The warning about using both does not stop either.
  const int numStories = getNumberOfStories();
  for (int i = 0; i < numStories; ++i) addInstance(i, i * getStairsHeight());
  if (numStories != 1 && getNumberOfInstances() > 0)
    warn("You have already set multi-top level parameter, it's not recommended to set this parameter again.");
  for (const ElementId level : getLevelsOfInstances()) {
    double offset = 0;
    const int tag = getGTagOfInstanceOnLevel(level, &offset);
    addInstance(tag, offset);
  }
  // The box is taken from the nodes attached so far, so this must follow the last instance.
  GOutliner::computeAndSetBBox(model);
  model.setVisibleType(isInEditMode() ? whileSelected : VisibleType::Shown);
}

// Gathers the tags of the visible faces of runs and landings. A tag that occurs on several
// components is kept once, and a component without geometry adds nothing.
crs::Set<int> StairsElement::getTagsForCoverFaces() const {
  crs::Set<int> tags;
  for (const StairsRunAndLanding* component : runsAndLandings())
    if (const Geometry* body = component->getGeometry())
      for (const Face* face : body->getFaces())
        if (face->isFaceVisible()) tags.insert(face->getTag());
  return tags;
}

// -- Joins with floors in a section

void StairsElement::addParentsToTweak(const DBView& view, Arr<ElementId>& parents) const {
  // The set starts with the stairs itself and drops duplicates, so the list comes back in the
  // order of the set, not in that of the caller. The base class then works on the completed list.
  ElementIdSet ids{getId()};
  for (const ElementId id : parents) ids.insert(id);
  getJoinedFloorIds(this, &ids);
  parents.assign(ids.begin(), ids.end());
  Element::addParentsToTweak(view, parents);
}

Err StairsElement::tweakGRepsInView(const DBView& view, const Arr<ElementId>& ids) const {
  if (view.getKind() != DBViewKind::Section) return ErrCode::ok;
  // Comes before the early exits below, so that what an earlier join left in this view goes away
  // even when no join is resolved this time.
  if (std::ranges::find(ids, getId()) != ids.end()) cleanViewSpecific(view, *this);
  // A phase that brings its own cut pattern or material makes the stairs look different from the
  // floor. The join is then left unresolved, as it is in a coarse view or without an own solid.
  const OverrideGraphicSettings ofPhase = view.getPhaseOverrides(getElementPhaseStatus(view.getViewPhaseId()));
  const bool looksDifferent = ofPhase.cutPatternId.isValid() || ofPhase.materialId.isValid();
  if (view.getViewDetailLevel(getCategoryId()) == DetailLevel::Coarse || looksDifferent ||
      !hasStairsCopyGeomGStep(this))
    return ErrCode::ok;
  ElementIdSet floors;
  getJoinedFloorIds(this, &floors);
  for (const ElementId id : floors)
    if (const auto* floor = getOther<Floor>(id))
      resolveJoin(view, *this, *floor);
    else
      warn("Expect a valid pointer to Floor.");
  return ErrCode::ok;
}
