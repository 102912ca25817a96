// The values with which the element of a new sketch starts.
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "Velkin/Level.h"
#include "Velkin/Sketch.h"
#include "Velkin/SketchPlane.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "stairs/landing/StairsLanding.h"

namespace {

void setAllParameters(const ParamSet& values, Element& target) {
  for (ElementId id : values.getIds()) target.setParameterValue(id, *values.get(id));
}

// Number and height of the risers follow from the height of each stairs.
void removeRiserParameters(ParamSet& values) {
  values.remove(ElementId(LegacyStairsParameter::desiredNumberOfRisers));
  values.remove(ElementId(StairsParameter::actualRiserHeight));
}

// From the level of its sketch to the one at which it has the height that it had.
void standOnLevelOfSketch(Stairs_Legacy& stairs, const Sketch& sketch) {
  const auto* base = sketch.getSketchPlane() ? as<Level>(sketch.getSketchPlane()->getRefElem_()) : nullptr;
  if (!base) return;
  stairs.warnIfOutOfDesignOption(*base);
  const double height = stairs.getHeight();
  const Level* top = Level::nextLevel(*base, height, &stairs);
  stairs.setBottomId(base->getId());
  stairs.setTopId(top ? top->getId() : invalidElementId);
  if (stairs.isARamp()) return;
  const bool isAsHigh = std::abs(stairs.getHeight() - height) <= almostZero;
  stairs.setActualRiserHeightAndTreadDepth(isAsHigh ? stairs.getRiserHeight() : stairs.getMaxRiserHeight(), true);
}

}  // namespace

Err DLLAccess_AscendraDBImpl::applyParamSetToSketchUser(ADocument* document, Element* sketchUser, Sketch* sketch) {
  if (!document || !sketchUser) return ErrCode::badArgument;
  constexpr int ofCategory = 4;
  auto* stairs = as<Stairs_Legacy>(sketchUser);
  if (const ParamSet* stored = getSymbolIdMgr(document)->getParamSet({ofCategory, sketchUser->getCategoryId()})) {
    ParamSet values = *stored;
    if (stairs || as<StairsLanding>(sketchUser)) values.remove(ElementId(LandingParameter::baseElevation));
    if (stairs) removeRiserParameters(values), values.remove(ElementId(StairsParameter::baseLevel));
    setAllParameters(values, *sketchUser);
  }
  if (stairs && sketch) standOnLevelOfSketch(*stairs, *sketch);
  return ErrCode::ok;
}

void DLLAccess_AscendraDBImpl::copyChangedSketchUserParams(ADocument*, const Element* sketchUser, Element* target, int,
                                                           const ParamSet& source, const ParamSet& other) {
  if (!sketchUser || !target || source.isEqual(other)) return;
  ParamSet values = source;
  if (as<Stairs_Legacy>(sketchUser)) {
    removeRiserParameters(values);
  } else {
    constexpr ElementId definesSlope{-1006006}, slopeOffset{-1006002};
    if (const ParameterValue* value = values.get(definesSlope); value && value->isInteger())
      values.set(definesSlope, IntegerParameterValue(0));
    if (const auto value = sketchUser->getParameterValue(slopeOffset); value && value->isDouble())
      values.add(slopeOffset, *value);
  }
  setAllParameters(values, *target);
}
