// The numbered upgrades of railings, and the repairs that the host asks for while it upgrades the oldest documents.
#include "Drumvel/Floor.h"
#include "Drumvel/Mullion_OBSOLETE.h"
#include "Drumvel/VWall.h"
#include "Lumora/GRep.h"
#include "Sorvik/FamilyInstance.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Engine.h"
#include "Tarvek/Exceptions.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "TolvaneDB/Workset.h"
#include "Velkin/Dimension.h"
#include "Velkin/Level.h"
#include "Velkin/Sketch.h"
#include "Velkin/SketchPlane.h"
#include "frame/BuiltInParameters.h"
#include "frame/Categories.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "legacy/railing/LegacyRailing.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/FloorRailingAttr.h"
#include "railing/type/StairsRailingAttr.h"
#include "upgrade/Upgraders.h"

namespace {

// Turns railings of older documents into walls, gives the others levels and valid types, and moves
// their geometry into symbols. The upgraders run under the numbers given to the NumberedUpgrade
// constants, while the DLLAccess_AscendraDBImpl functions are separate repairs for a caller to
// order. Both the wall upgrade and remapObsoleteMullionIds take their new categories from one map.
// convertStairsRailingParamsToRailings reads values stored on the stairs itself, so values still
// on a type must first be copied by moveStairsTypeParamsToInstances.
constexpr ElementId obsoleteMullions(-2000176);
// The categories of the railings that were walls, and of their parts, with those that took their place.
const crs::Map<ElementId, ElementId> categoriesOfWallRailings{{ElementId(-2000175), RailingCategory::railings},
                                                              {obsoleteMullions, ElementId(-2000171)},
                                                              {ElementId(-2000177), ElementId(-2000172)}};

void remapIdsOf(Element& element, const crs::Map<ElementId, ElementId>& newIds) {
  element.preTouchElement();
  remapElementIds(element, newIds);
}

// Works in two passes: walls are made first and their ids noted, then the other elements are led
// from the old ids to the new ones. The railings are deleted last, once nothing outside them
// refers to them by a mapped id. A railing without a path throws before it is noted, so it enters
// neither newIds nor replaced.
class replaceOldRailingsWithVWalls : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override {
    // Starting from the category map lets a single pass over the document change railing ids and
    // category ids together.
    crs::Map<ElementId, ElementId> newIds = categoriesOfWallRailings;
    ElementIdSet replaced;
    upgradeEach<Railing>(document, [&](const Railing& railing) {
      if (!railing.getCurve()) throw CorruptDataException(FUNCTION_ID, "It has no path.");
      auto wall = makeOwner<VWall>(&document, railing.getAssocLevelId(), *railing.getCurve(), railing.getHeight(), 1.0);
      wall->setOffset(railing.getOffset());
      wall->setWallTypeId(railing.getTypeId());
      wall->setFlipped(railing.isFlipped_());
      wall->setCurtainWallGrid_Old_(railing.getCurtainWallGrid());
      if (const CompoundStructure* layers = railing.getCompoundStructure_()) wall->setCompoundStructure(*layers);
      newIds[railing.getId()] = document.addElement(std::move(wall));
      replaced.insert(railing.getId());
    });
    // Without a replaced railing the old category ids are not remapped here either.
    if (replaced.empty()) return;
    // The new walls are part of this pass too, so mapped ids that they took over from their
    // railings change with the rest.
    for (const auto& [id, element] : document.elements())
      if (!replaced.contains(id)) remapIdsOf(*document.getElement(id), newIds);
    for (ElementId id : replaced) document.addDetermStepsToRegen(document.getElement(newIds[id]));
    document.deleteElementsAndChildren(replaced);
  }
};

// Railings get a level and an offset from it.
class baseRailingsUpgrade : public UpgraderOfEach<BaseRailing> {
  // Without a host the railing must have a sketch with a plane, which upgradeOne checks
  // beforehand. A host that is neither an older stairs nor a floor gives 0.
  static double baseElevationOf(const BaseRailing& railing) {
    if (!railing.railingHasHost()) return railing.getSketch()->getSketchPlane()->getOrigin_().z;
    if (const auto* stairs = as<Stairs_Legacy>(railing.getHost())) return stairs->getMinHeight();
    const auto* floor = as<Floor>(railing.getHost());
    return floor ? floor->getTopElevation() : 0;
  }

  // The offset parameters are added before the sketch is checked, so a railing without a sketch
  // plane gets them but no level. Offset and level id are set together, because the offset is
  // counted from the level that was found.
  void upgradeOne(BaseRailing& railing) override {
    Owner<HeightHelper> heights = HeightHelper::createHelper(&railing);
    if (!heights) return;
    heights->addOffsetParams();
    if (!railing.getSketch() || !railing.getSketch()->getSketchPlane()) return;
    if (const auto level = findBestMatchingLevel(*railing.getDocument(), baseElevationOf(railing))) {
      heights->setOffset(true, level->offset);
      railing.setAssocLevelId_Internal(level->id);
    }
  }
};

// Documents name it, but floor railings have no default type.
struct addDefaultFloorRailingTypeUpgrade : DocumentUpgrader {};

// A workset is renamed while it still bears the old stock name, so a name chosen by a user stays.
// When several types share the workset, the first renames it and the comparison fails for the
// others.
class renameStairsRailingPartition : public UpgraderOfEach<StairsRailingAttr> {
  void upgradeOne(StairsRailingAttr& type) override {
    Workset* workset = Workset::findWorksetOf(type);
    if (workset && workset->getName() == AString::formatRes({"String_Ascendra_StairRailingTypesWsnameOld", 6078}))
      workset->setName(AString::formatRes({"IDS_STAIR_RAILING_TYPES_WSNAME", 39285}));
  }
};

// Two upgrades share number 129, and the second argument tells them apart.
const NumberedUpgrade<addDefaultFloorRailingTypeUpgrade> defaultFloorRailingType(129, 1);
const NumberedUpgrade<replaceOldRailingsWithVWalls> railingsThatWereWalls(129, 2);
const NumberedUpgrade<baseRailingsUpgrade> railingLevels(647);
const NumberedUpgrade<renameStairsRailingPartition> railingWorkset(895);

// Values that the stairs lacks become 0. The document owns the new type, and the returned pointer
// only refers to it.
StairsRailingAttr* makeRailingTypeFromValuesOf(const Stairs_Legacy& stairs) {
  using namespace OlderRailingValues;
  // The count goes on from one document to the next: after three types in one, the first in
  // another gets number 4.
  static int numMade = 0;  // over all documents
  ADocument* document = stairs.getDocument();
  auto type = makeOwner<StairsRailingAttr>(document, storedDouble(stairs, height).value_or(0),
                                           storedInteger(stairs, balusterSpacingType).value_or(0),
                                           storedDouble(stairs, balusterSpacing).value_or(0),
                                           storedInteger(stairs, balustersPerTread).value_or(0), 0.0, false);
  type->setAttrVersion(0);
  type->setName(AString::formatRes({"String_Ascendra_CommonRailingXxx", 6039}, ++numMade));
  return document->get<StairsRailingAttr>(document->addElement(std::move(type)));
}

}  // namespace

// The caller passes the same map for all stairs of a document, so that stairs of one type share
// one railing type. The first stairs with a railing supplies its values: if it stores height 3 and
// a later one of the same type 2.5, both get railings of height 3.
void DLLAccess_AscendraDBImpl::convertStairsRailingParamsToRailings(
    ADocument* document, ElementId stairsId, crs::Map<ElementId, StairsRailingAttr*>& byStairsType) {
  auto* stairs = document->get<Stairs_Legacy>(stairsId);
  if (!stairs) return;
  const bool hasLeft = storedInteger(*stairs, OlderRailingValues::hasLeft).value_or(0) != 0;
  const bool hasRight = storedInteger(*stairs, OlderRailingValues::hasRight).value_or(0) != 0;
  // This is a reference into the map. A new stairs type gets a null entry, which makeType then
  // fills for the stairs that follow.
  StairsRailingAttr*& type = byStairsType[stairs->getTypeId()];
  const auto makeType = [&] { type = makeRailingTypeFromValuesOf(*stairs); };
  // A failure must leave before the parameters are removed below, since they are the only source
  // for another attempt.
  if (!type && (hasLeft || hasRight) && !upgradeGuarded(*stairs, makeType)) return;  // it keeps its values
  for (std::int64_t parameter : OlderRailingValues::all) stairs->removeParam(ElementId(parameter));
  if (!hasLeft && !hasRight) return stairs->setRailingsCreated(true);
  // False is the left side and is passed on with 1, true is the right side with 0. A stairs with
  // only a left railing thus makes one call, with false and 1.
  for (const bool side : {false, true}) {
    if (!type || !(side ? hasRight : hasLeft)) continue;
    const ElementId railing = BaseRailing::createDefaultRailingFromStairs(
        document, stairsId, type->getId(), side, side ? 0 : 1, RailingPlacementPosition::Undefined);
    // Sides are noted just for railings that were made.
    // upgradeMoveRailingRegistrationToRailingsElement pairs them by index with the registered
    // railings, and an entry without a railing would shift those after it.
    if (railing.isValid()) stairs->getRegisteredRailingsLocForWriteForUpgradeOnly().append(side);
  }
}

// Returns true when a railing needs another type but there is no default one. The default is
// looked up once, so in that case no railing has been changed.
bool DLLAccess_AscendraDBImpl::fixRailingTypesForHosts(ADocument* document) {
  const ElementId defaultType = getSymbolIdMgr(document)->getDefaultElementTypeId(TypeKinds::railing.group);
  for (BaseRailing* railing : document->all<BaseRailing>()) {
    const BaseRailingAttr* type = railing->getBaseRailingAttr();
    // A railing on an older stairs needs a StairsRailingAttr, and one with another host or none
    // needs a FloorRailingAttr. A missing type fails either test.
    if (as<Stairs_Legacy>(railing->getHost()) ? !!as<StairsRailingAttr>(type) : !!as<FloorRailingAttr>(type)) continue;
    if (!defaultType.isValid()) return true;
    railing->changeTypeId(defaultType);
  }
  return false;
}

void DLLAccess_AscendraDBImpl::fixRailingSketchPlaneSketchIds(ADocument* document) {
  for (const BaseRailing* railing : document->all<BaseRailing>())
    if (const Sketch* sketch = railing->getSketch())
      if (SketchPlane* plane = sketch->getSketchPlane()) plane->setOwnerElemId(sketch->getId());
}

void DLLAccess_AscendraDBImpl::fixRailingTypeMinimumDimensions(ADocument* document) {
  using namespace RailingTypeParameter;
  for (BaseRailingAttr* type : document->all<BaseRailingAttr>()) {
    // The shape must go before the sizes are raised. A baluster of width 0 and length 0.1 is
    // recognized by its zero, which raising would hide.
    if (std::abs(type->getBalusterWidth()) <= almostZero || std::abs(type->getBalusterLength()) <= almostZero)
      if (type->getBalusterShape() != BaseRailingAttr::NoShape) type->setBalusterShape(BaseRailingAttr::NoShape);
    for (std::int64_t size : {railingWidth, railingThickness, balusterWidth, balusterLength})
      raiseToShortestCurve(*type, size);
  }
}

// The lookup cannot miss, as obsoleteMullions is a key of the constant map.
void DLLAccess_AscendraDBImpl::remapObsoleteMullionIds(ADocument* document) {
  const ElementId newCategory = *categoriesOfWallRailings.lookup(obsoleteMullions);
  for (Element* mullion : document->all<Mullion_OBSOLETE>()) {
    remapIdsOf(*mullion, {{obsoleteMullions, newCategory}});
    // The graphics hold a style id of their own, which is compared first so that they are opened
    // for writing only when it has to change.
    if (mullion->getGRep() && mullion->getGRep()->getGStyleId() == obsoleteMullions)
      mullion->getGRepForWrite()->setGStyleId(newCategory);
  }
}

// Dimensions come first, because lacksSymbol picks the references to move and stops being true for
// a railing once its symbol exists.
void DLLAccess_AscendraDBImpl::moveRailingGeometryToRailingSymbols(ADocument* document) {
  const auto lacksSymbol = [](const Element* element) {
    return as<BaseRailing>(element) && !as<BaseRailing>(element)->hasValidRailingSym();
  };
  for (Dimension* dimension : document->all<Dimension>()) leadReferencesIntoSymbols(*dimension, lacksSymbol);
  upgradeEach<BaseRailing>(*document, [&](BaseRailing& railing) {
    if (!lacksSymbol(&railing)) return;
    auto* symbol = document->get<BaseRailingSym>(
        createBaseRailingSymbol(document, railing.getId(), railing.wasFlippedWithoutSymbol()));
    // Without a symbol the railing keeps its geometry step.
    if (!symbol) return;
    handOverGeometryStep(railing, railing.getGeomSteps().firstBRepGStep(), symbol->getBaseGStep());
    symbol->markAtomTouched(AtomKind::redoGeometry);
  });
}

// The ids are gathered first and deleted together after the loop. If there are none, the symbols
// are not touched; otherwise every railing symbol forgets its balusters and is rebuilt.
void DLLAccess_AscendraDBImpl::deleteUnusedBalusterInstances(ADocument* document) {
  ElementIdSet balusters;
  for (const FamilyInstance* instance : document->all<FamilyInstance>())
    if (const FamilySymbol* symbol = instance->getComputedSymbol();
        symbol && symbol->getCategoryId() == FamilySymbol::balusterCategory)
      balusters.insert(instance->getId());
  if (balusters.empty()) return;
  document->deleteElementsAndChildren(balusters);
  for (BaseRailingSym* symbol : document->all<BaseRailingSym>()) {
    symbol->getUsedBalusterInstIdsForWrite().clear();
    symbol->getBalusterParamsAndIdsForWrite().clear();  // or later generators would leave these balusters out
    symbol->markAtomTouched(AtomKind::redoGeometry);
  }
}

static bool isRailingOrOlderStairs(const Element* element) {
  return as<BaseRailing>(element) || as<Stairs_Legacy>(element);
}

// References are led into the symbols before the geometry tables are compressed. The debug mode
// for corrupt files leaves the tables as they are.
void DLLAccess_AscendraDBImpl::upgradeSketchPlaneRefsOfRailingsAndStairs(ADocument* document) {
  for (SketchPlane* plane : document->all<SketchPlane>()) leadReferencesIntoSymbols(*plane, isRailingOrOlderStairs);
  if (!DebugModes::LoadCorruptFiles.isOn()) compressRailingAndStairsGeomTables(document);
}

void DLLAccess_AscendraDBImpl::compressRailingAndStairsGeomTables(ADocument* document) {
  for (const auto& [id, element] : document->elements())
    if (isRailingOrOlderStairs(element.get()))
      for (const Owner<GeomStep>& step : element->getGeomSteps().all()) step->getGeomTable().compress();
}
