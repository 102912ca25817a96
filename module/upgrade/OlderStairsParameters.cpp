// The values of an older stairs and its type, handed to a stairs of components, to its parts or to their types.
#include "Tarvek/Checks.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/HeightHelper.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportType.h"
#include "upgrade/TypeValues.h"

namespace {

// Copies what an older stairs and its type describe into the elements and types of a stairs made
// of components. The two StairsUtils functions at the end check their arguments and hand the
// target to copyOlderValuesToOneOf, which finds its class and so picks the overload of
// copyOlderValues. Type values come from StairsAttributes, instance values from Stairs_Legacy,
// though runs and supports also read the attributes of the older stairs. Each call fills one
// target, so a caller makes one for every part and type.
void copyOlderValues(const StairsAttributes& older, StairsType& type) {
  type.setMaxRiserHeight(older.getMaxRiserHeight());
  type.setMinTreadDepth(older.getMinTreadDepth());
  Arr<ElementId> parameters{ElementId(ElementParameter::typeNote)};
  for (std::int64_t id : passiveTypeParameters) parameters.append(ElementId(id));
  copyParams(older, type, parameters);
}

template <class Type>
void copyOlderTread(const StairsAttributes& older, Type& type) {
  type.setTreadMaterialId(older.getTreadMaterialId());
  type.setTreadThickness(older.getTreadThickness());
  type.setNosingLength(older.getNosingLength());
  type.setNosingProfileTypeId(older.getTreadFrontProfileId());
  type.setNosingPlacement(StairsNosingPlacement::Enum(older.getNosingPlacement()));
}

void copyOlderValues(const StairsAttributes& older, StairsRunType& type) {
  type.setUndersideSurfaceType(StairsUndersideSurfaceType::Enum(older.getStairsBottomSurfaceType()));
  type.setHasMonolithicSupport(older.isMonolithicStairs());
  type.setStructuralDepth(older.getStringerCarriage());
  // The older type has no flag for treads, so a thickness of almost 0 stands for none.
  type.setHasTread(std::abs(older.getTreadThickness()) > almostZero);
  type.setRiserMaterialId(older.getRiserMaterialId());
  copyOlderTread(older, type);
  // Riser type 0 gives no riser, 2 a slanted one, and any other value a riser that is not slanted.
  type.setHasRiser(older.getRiserType() != 0);
  type.setRiserIsSlanted(older.getRiserType() == 2);
  type.setRiserThickness(older.getRiserThickness());
  type.setRiserTreadConnection(StairsRiserToTreadConnection::Enum(older.getRiserTreadConnectionType()));
}

void copyOlderValues(const StairsAttributes& older, StairsLandingType& type) {
  type.setHasMonolithicSupport(older.isMonolithicStairs());
  type.setUseSameTriserAsRun(true);
  // The older type keeps the landing's structure and its tread apart, and the new thickness holds
  // both: 0.5 and 0.1 give 0.6.
  type.setThickness(older.getLandingCarriage() + older.getTreadThickness());
  copyOlderTread(older, type);
}

void copyOlderValues(const StairsAttributes& older, StairsSupportType& type) {
  type.setMaterialId(older.getStringerMaterialId());
  type.setWidth(older.getStringerThickness());
  type.setTotalDepth(older.getStringerHeight());
  type.setStructuralDepthOnRun(older.getStringerCarriage());
  type.setStructuralDepthOnLanding(older.getLandingCarriage());
}

// True asks the height helper for the base offset and false for the top one. The numbers of the
// older stairs are taken over as they are and not computed again from the new levels.
void copyOlderValues(const Stairs_Legacy& older, StairsElement& stairs) {
  const Owner<HeightHelper> heights = HeightHelper::createHelper(const_cast<Stairs_Legacy*>(&older));  // only read
  stairs.setBaseLevelId_(older.getBottomId());
  stairs.setMultistoryUpToLevelId_(older.getMultistoryTopId());
  stairs.setBaseLevelOffset(heights->getOffset(true));
  stairs.setTopLevelId_(older.getTopId());
  stairs.setTopLevelOffset(heights->getOffset(false));
  // The desired number is passed on just when it is stored as an integer; otherwise the new stairs
  // keeps the one it has.
  if (const auto desired = older.getParameterValue(ElementId(LegacyStairsParameter::desiredNumberOfRisers));
      desired && desired->isInteger())
    stairs.setDesiredNumberOfRisers(desired->asInteger());
  stairs.setActualNumberOfRisers(older.getNumRisers());
  stairs.setActualRiserHeight(older.getRiserHeight());
  stairs.setActualTreadDepth(older.getTreadDepth());
  copyParams(older, stairs,
             {ElementId(-1010106), ElementId(ElementParameter::mark), ElementId(ElementParameter::phaseCreated),
              ElementId(ElementParameter::phaseDemolished)});
}

// The attributes of the older stairs must exist, which copyStairsInstanceParams checks before it
// comes here.
void copyOlderValues(const Stairs_Legacy& older, StairsRun& run) {
  run.setActualRunWidth(older.getWidth());
  run.setExtendBelowBase(older.getStairsAttributes()->getBottomCutPlaneOffset());
}

// A landing takes nothing from the older stairs. The empty overload is still needed: the fold in
// copyOlderValuesToOneOf calls it, and a landing then counts as a known target instead of causing
// a warning.
void copyOlderValues(const Stairs_Legacy&, StairsLanding&) {}

void copyOlderValues(const Stairs_Legacy& older, StairsSupport& support) {
  const StairsAttributes& olderType = *older.getStairsAttributes();
  support.setTrimSupportAtUpper(StairsSupportTrim::Enum(olderType.getTrimAtTop()));
  // A support that is not at a side gets a null type here and so keeps its horizontal offset, as
  // does a side support whose top is not open.
  const StairsSupportType* type = support.isSideSupport() ? support.getStairsSupportType() : nullptr;
  if (type && type->getTopsideSurfaceType() == StairsSupportTopsideSurfaceType::Open)
    support.setHorizontalOffset(olderType.getStringerOffset());
}

// False when the target is of none of the classes.
template <class... Target, class Source>
bool copyOlderValuesToOneOf(const Source& older, Element* target) {
  // The comma turns the void copy into true, and || stops at the first class that fits. At most
  // one overload therefore runs, and a target that fits several classes is treated as the first
  // one listed.
  return ((as<Target>(target) && (copyOlderValues(older, *as<Target>(target)), true)) || ...);
}

}  // namespace

// False comes with a warning, either because the older stairs has no attributes or because the
// target is none of the four type classes. Null arguments are handled by the checks before that.
bool StairsUtils::copyStairsTypeParams(const Stairs_Legacy* oldStairs, ElementType* newStairsTypeElem) {
  checks(FUNCTION_ID).notNull(oldStairs, "oldStairs").notNull(newStairsTypeElem, "newStairsTypeElem");
  const StairsAttributes* older = oldStairs->getStairsAttributes();
  if (!older) return warnAnd("No attribute found!", false);
  return copyOlderValuesToOneOf<StairsType, StairsRunType, StairsLandingType, StairsSupportType>(*older,
                                                                                                 newStairsTypeElem) ||
         warnAnd("None parameter will be copied to specified target element type!", false);
}

bool StairsUtils::copyStairsInstanceParams(const Stairs_Legacy* oldStairs, Element* newStairsElem) {
  checks(FUNCTION_ID).notNull(oldStairs, "oldStairs").notNull(newStairsElem, "newStairsElem");
  // The attributes are tested here for all targets, since the overloads for runs and supports
  // dereference them without a test of their own.
  if (!oldStairs->getStairsAttributes()) return warnAnd("No attribute found!", false);
  return copyOlderValuesToOneOf<StairsElement, StairsRun, StairsLanding, StairsSupport>(*oldStairs, newStairsElem) ||
         warnAnd("None parameter will be copied to specified target element!", false);
}
