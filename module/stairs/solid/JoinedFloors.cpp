/*
 * Finds the floors joined to a stairs, warns where the foot of the stairs does not meet the top of
 * such a floor, and lets a stairs take part in layer joins. The warning path collects the floors
 * first, then tests them one by one against the bottom run. The join path is separate: a helper
 * registered for the class of the stairs presents it as a structure of one layer, and the layer
 * and its line styles are tied by the same function index.
 */
#include "stairs/solid/JoinedFloors.h"

#include "Drumvel/Floor.h"
#include "Drumvel/ResolveJoinHelper.h"
#include "Orbisk/Edge.h"
#include "TolvaneDB/ADocument.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "stairs/component/AscendraBasicWarning.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/solid/JoinedGeometry.h"

// Adds to the set without clearing it. Partners that are not floors, have no compound structure or
// yield no top or bottom faces are passed over, so an empty result still returns ok.
Err getJoinedFloorIds(const StairsElement* stairs, ElementIdSet* floorIds) {
  if (!stairs || !floorIds) return warnAnd("Bad arguments.");
  for (ElementId id : getStairsCleanPairPartners(*stairs)) {
    const auto* floor = stairs->getOther<Floor>(id);
    if (floor && floor->getCompoundStructure_() && floor->getTopOrBottomFaces(true) == ErrCode::ok)
      floorIds->insert(id);
  }
  return ErrCode::ok;
}

// False means either that the run meets the floor or that the question does not apply: bad input,
// a floor on another level than the base of the stairs, or a bottom component that is not a run.
bool cannotExtendToFloor(const StairsElement* stairs, ElementId floorId) {
  if (!stairs) return warnAnd("invalid parameter", false);
  const auto* floor = stairs->getOther<Floor>(floorId);
  if (!floor) return warnAnd("invalid floor", false);
  if (floor->getAssocLevelId() != stairs->getBaseLevelId()) return false;
  ElementId top, bottom;
  double topElevation = 0, bottomElevation = 0;
  stairs->getTopAndBottomComponents(&top, &bottom, &topElevation, &bottomElevation);
  const auto* run = stairs->getOther<StairsRun>(bottom);
  if (!run) return false;
  // The extension is added with its sign. With a run bottom at 0.5 and an extension of -0.5 the
  // foot is at 0, so a floor top at 0 gives false and one at 0.2 gives true.
  const double extension = run->getBeginWithRiser() ? run->getExtendBelowRiserBase() : run->getExtendBelowTreadBase();
  return !doublesAlmostEqual(run->getBottomElevation() + extension, floor->getTopElevation());
}

void updateCannotExtendToFloorWarnings(const StairsElement* stairs) {
  if (!stairs) return warn("invalid parameter");
  ElementIdSet floors;
  if (getJoinedFloorIds(stairs, &floors) != ErrCode::ok || floors.empty() || !StairsUtils::isCastInPlaceStairs(stairs))
    return;
  // The result is handed on for each floor even when it is false, so the warning is updated in
  // both cases.
  for (ElementId floor : floors)
    AscendraBasicWarning({stairs->getId(), floor}, AscendraBasicWarning::CannotExtendToFloorStructureLayer)
        .updateWarning(stairs->getDocAccess(), cannotExtendToFloor(stairs, floor));
}

namespace {

ElementId getStairsRunMaterialId(const StairsElement& stairs) {
  const StairsType* type = stairs.getStairsType();
  if (!type) return warnAnd("stairs has no type?", invalidElementId);
  const auto* runType = stairs.getOther<StairsRunType>(type->getRunTypeId());
  return runType ? runType->getRunMaterialId() : invalidElementId;
}

// A stairs has no layers: it takes part in a join as one that bears the load, made of the material of its runs.
class StairsElementResolveJoinHelper : public ResolveJoinHelper {
 public:
  using ResolveJoinHelper::ResolveJoinHelper;

  void initGeomJoinDataImp(GeomJoinData* data, const CompoundStructure& structure, Geometry* geometry,
                           const Plane* plane, const GraphicOverrides* overrides, ElementId id) const override {
    Owner<HostLineStylesCache> styles = createHostLineStylesCache(overrides);
    if (!styles) return warn("Expect a valid pointer to HostLineStylesCache.");
    if (data) data->init(structure, geometry, plane, id, StairsCategory::supports.below, std::move(styles));
  }

  // The layer is as thick as the edge is long: an edge of length 0.3 gives one layer of 0.3. A
  // null edge leaves the curve null and ends in the bad argument return.
  Err makeCompoundStructureImp(CompoundStructure* structure, const GNode* item, const Edge* edge) const override {
    const Owner<GCurve> curve = edge ? edge->convertToCrv() : nullptr;
    if (!structure || !item || !curve) return warnAnd("Bad arguments.", ErrCode::badArgument);
    const auto* stairs = as<StairsElement>(getElement());
    if (!stairs) return warnAnd("Expect a valid pointer to StairsElement");
    if (item->getTag() < 0) return warnAnd("Expect a valid geomtry tag.");
    // A run type that is not found gives an invalid material id here, and the layer is still made.
    structure->setLayers({{curve->approxLength(), structuralFunction, getStairsRunMaterialId(*stairs)}});
    return ErrCode::ok;
  }

  void getJoinFlagsImp(bool* first, bool* second) const override {
    if (!first || !second) return;
    *first = true;
    *second = false;
  }

 private:
  static constexpr int structuralFunction = 1;

  // Missing overrides only cause a warning, and the style of the category then stands in. Null is
  // returned only when the element has no document.
  Owner<HostLineStylesCache> createHostLineStylesCache(const GraphicOverrides* overrides) const {
    if (!overrides)
      warn("StairsElementResolveJoinHelper::createHostLineStylesCache not provided GraphicOverrides for StairsElement");
    ADocument* document = getElement()->getDocument();
    if (!document) return nullptr;
    const ElementId style =
        document->getStyleSettings().getCategoryTable().getGStyleId(StairsCategory::supports.below, GStyleKind::Cut);
    const ElementId overridden =
        overrides ? overrides->lookupGStyle(StairsCategory::supports.below, GStyleKind::Cut) : invalidElementId;
    auto styles = makeOwner<HostLineStylesCache>();
    // The index must stay the function given to the layer in makeCompoundStructureImp. An override
    // changes only styleIds; the other entries keep the style of the category.
    styles->outerStyleId = styles->commonEdgeStyleId = styles->styleElementIds[structuralFunction] = style;
    styles->styleIds[structuralFunction] = overridden.isValid() ? overridden : style;
    return styles;
  }
};

// Constructing this object ties the helper to the runtime class of StairsElement; nothing else
// here refers to the helper.
const HelperImpl::HelperFactory<StairsElementResolveJoinHelper, ResolveJoinHelper::FactorySlot> resolveJoinFactory(
    StairsElement::s_GetARunTimeClass());

}  // namespace
